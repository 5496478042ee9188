import '../call'

declare module '../call' {
  interface CallPeer {
    /** By candidate pair, the bytes of this link that have been counted. */
    _pb?: Map<string, number>
  }
  interface CallSteps {
    // placing, ringing, answering
    startCall(peerId: number, peerInfo: { name: string; avatar?: string | null }, video: boolean): Promise<void>
    acceptCall(): Promise<void>
    declineCall(): void
    /** Opens the sheet with ready answers over the ringing screen. */
    declineWithMessage(): void
    /** The first link of the call is up: its clock starts. */
    markConnected(): void
    startCallTimer(): void
    armRingTimer(): void
    armConnectTimer(): void
    // ending
    /** Ends the call from this side; `how` finds the closing words and the chat's line in `ENDINGS`. */
    endCall(how?: How): void
    /** Releases all that the call held, and shows the note. Safe in any state. */
    cleanupCall(note?: string): void
    // volume
    linkUsage(peer: CallPeer, stats: RTCStatsReport): void
    reportUsage(force?: boolean): void
    /** Tells the server that sound flows. */
    reportMedia(): void
    // gaps
    resumeCall(): Promise<void>
    reviveCall(): Promise<void>
    reacquireLocal(): Promise<void>
    // more people
    openAddToCall(): void
    addToCall(user: Person): Promise<void>
  }
}
