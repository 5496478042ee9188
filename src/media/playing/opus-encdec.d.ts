declare module 'opus-encdec/dist/libopus-decoder.min.js' {
  /** The codec's own functions; addresses are bytes in its memory. */
  const opus: {
    isReady: boolean
    onready: () => void
    HEAPU8: Uint8Array
    HEAPF32: Float32Array
    _malloc(bytes: number): number
    _free(address: number): void
    _opus_decoder_create(rate: number, channels: number, error: number): number
    _opus_decoder_destroy(decoder: number): void
    /** Gives the number of samples, or one below 0 for a packet that it can't read. */
    _opus_decode_float(decoder: number, packet: number, bytes: number, samples: number, most: number, fec: 0): number
  }
  export default opus
}
declare module '*.mem?url' {
  const address: string
  export default address
}
