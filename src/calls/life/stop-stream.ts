/** Releases a microphone and camera whose call is over. */
export function stopStream(stream: MediaStream | null): void {
  stream?.getTracks().forEach(track => track.stop())
}
