import '../call'

/** What a call's microphone and camera gave. */
export interface Captured {
  stream: MediaStream
  /** Why a video call goes on without our camera. */
  camLost: unknown
  routes: Map<string, string> | null
  route: string
}

/** What one person tells another over the realtime link. Exactly one of them. */
export interface CallSignal {
  sdp?: RTCSessionDescriptionInit
  candidate?: RTCIceCandidateInit
  videoUpgrade?: boolean
}

// What the media of a call does for its life and its screen.
declare module '../call' {
  interface CallSteps {
    // our microphone and camera
    /** Opens them, before the first wait of a tap: an iPhone refuses later. Fails without a microphone. */
    getLocalMedia(video: boolean, options?: { voiceWithoutCam?: boolean }): Promise<Captured>
    useLocalMedia(captured: Captured): void
    mediaError(reason: unknown): string
    addCameraTrack(): Promise<void>
    upgradeToVideo(): Promise<void>
    camOffNow(): Promise<void>
    camError(reason: unknown): string
    // where the sound goes
    /** More than one way is known. */
    routeChoice(): boolean
    /** Without a kind: from the loudspeaker to the best other way, or back to it. */
    switchRoute(kind?: string): Promise<void>
    /** A camera is on: away from the ear. */
    routeForVideo(): void
    askBluetooth(): void
    /** Tells the Android shell how the call stands. */
    syncNativeCall(): void
    // links to the others
    /** Reads the relays' passwords anew; they run out. */
    refreshIce(): Promise<void>
    callPeer(
      info: Pick<CallPeer['info'], 'id' | 'name'> & Partial<CallPeer['info']>,
      options?: { modern?: boolean },
    ): CallPeer
    ensurePc(peer: CallPeer): RTCPeerConnection
    sendOffer(peer: CallPeer, options?: { iceRestart?: boolean }): Promise<void>
    /** Gets a link moving after a gap. */
    kickPeer(peer: CallPeer): void
    dropPeer(peer: CallPeer): void
    /** Offers a camera's slot that was added while the call ran. */
    renegotiate(peer: CallPeer): void
    renegoNow(peer: CallPeer): Promise<void>
    scheduleIceRestart(peer: CallPeer): void
    onPeerState(peer: CallPeer): void
    onCallSignal(from: number, data?: CallSignal | null): void
    // the others' cameras
    onCallState(state: { from: number; muted?: boolean; cam?: boolean; video?: boolean }): void
    peerCamStarted(peer: CallPeer): void
    /** Back to a voice call when the last camera is off; true when it was. */
    maybeVoiceAgain(who?: CallPeer): boolean
    // quality
    setIntlCap(intl: boolean, vkbps?: number): void
    applyBitrates(): void
    startStatsMonitor(): void
    stopStatsMonitor(): void
    startSpeakerWatch(): void
    stopSpeakerWatch(): void
  }
}
