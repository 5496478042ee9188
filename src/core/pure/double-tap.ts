/** Two taps within this time are one double tap. */
export const DOUBLE_TAP_MS = 350
