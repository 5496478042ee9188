import '../call'

// Called already. Whoever joins one takes its line away here; the last one takes the file.
declare module '../call' {
  interface CallSteps {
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
    attachPeerMedia(peer: CallPeer): void
    renderPip(): void
    swapSelfView(): void
    updateCamBtn(): void
    updateSpeakerBtn(): void
  }
}
