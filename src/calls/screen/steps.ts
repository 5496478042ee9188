import '../call'

// What the screen of a call does for its life and its media.
declare module '../call' {
  interface CallSteps {
    /** Draws the call as it stands; what plays goes on playing. */
    renderCallUI(status: CallStatus): void
    /** Gives somebody's sound and picture to their place on the screen. */
    attachPeerMedia(peer: CallPeer): void
    updateTile(peer: CallPeer): void
    syncPeerView(): void
    /** Their picture and ours change places. */
    swapSelfView(): void
    // words
    /** What stands in the timer's place until it starts. */
    setCallStatus(text: string): void
    /** The line that stays; with `onTap` it is a button, and without words it goes. */
    setCallNote(text: string, onTap?: () => void): void
    /** A line that passes; a toast when the call screen isn't in front. */
    callFlash(text: string): void
    /** Why an answer found no microphone. */
    callMediaAlert(reason: unknown): void
    callFront(): boolean
    syncCallFront(): void
    // minimised
    minimizeCall(): void
    restoreCall(): void
    /** The small window or the bar, while the screen is hidden. */
    renderPip(): void
    /** Makes room for the bar above the app. */
    setCallBarH(on: boolean): void
    // buttons
    toggleMute(): void
    updateMuteBtn(): void
    toggleCam(): Promise<void>
    updateCamBtn(): void
    flipCamera(): Promise<void>
    onSpeakerTap(): void
    updateSpeakerBtn(): void
  }
}
