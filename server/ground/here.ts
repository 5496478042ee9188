/** Where this server runs: set once at the start, read by everybody. */
export const here = {
  port: 3000,
  /** Folder of the saved state and the uploaded files. */
  data: '.data',
  /** Folder of the built page. */
  out: 'dist',
  /** Trials and tests may steer the server through its control routes. */
  trial: false,
}
