import '../call'

/** What a call's microphone and camera gave. */
interface Captured { stream: MediaStream; camLost: unknown; routes: Map<string, string> | null; route: string }

// Called already. Whoever joins one takes its line away here; the last one takes the file.
declare module '../call' {
  interface CallSteps {
    // media
    getLocalMedia(video: boolean, options: { voiceWithoutCam?: boolean }): Promise<Captured>
    useLocalMedia(captured: Captured): void
    mediaError(reason: unknown): string
    routeChoice(): boolean
    routeForVideo(): unknown
    askBluetooth(): void
    syncNativeCall(): void
    refreshIce(): Promise<void>
    callPeer(info: Person, options?: { modern?: boolean }): CallPeer
    ensurePc(peer: CallPeer): unknown
    sendOffer(peer: CallPeer, options?: { iceRestart?: boolean }): Promise<void>
    kickPeer(peer: CallPeer): unknown
    dropPeer(peer: CallPeer): void
    onCallSignal(from: number, data: unknown): void
    onCallState(state: { from: number; muted?: boolean; cam?: boolean; video?: boolean }): void
    maybeVoiceAgain(who?: CallPeer): boolean
    setIntlCap(intl: boolean, vkbps?: number): void
    applyBitrates(): unknown
    startStatsMonitor(): void
    stopStatsMonitor(): void
    stopSpeakerWatch(): void
    // the screen
    renderCallUI(status: CallStatus): void
    setCallStatus(text: string): void
    setCallNote(text: string, onTap?: () => void): void
    callFlash(text: string): void
    callMediaAlert(reason: unknown): void
    callFront(): boolean
    syncCallFront(): void
    syncPeerView(): void
    updateTile(peer: CallPeer): void
    minimizeCall(): void
    restoreCall(): void
    setCallBarH(on: boolean): void
  }
}
