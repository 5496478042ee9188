import '../call'

// What the life of a call does for its media and its screen.
declare module '../call' {
  interface CallSteps {
    // placing, ringing, answering
    startCall(
      peerId: number,
      peerInfo: { id?: number; name: string; avatar?: string | null },
      video: boolean,
    ): Promise<void>
    acceptCall(): Promise<void>
    declineCall(): void
    /** Declines, and asks whether this person is to be blocked. */
    blockCaller(): Promise<void>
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
    reviveCall(): Promise<void>
    reacquireLocal(): Promise<void>
    /** Notices a microphone or camera that has gone while the call is on screen. */
    watchOwnMedia(): void
    // more people
    openAddToCall(): void
    addToCall(user: Person): Promise<void>
  }
}
