/** How many answers of the server somebody waits for. */
export const awaited = { answers: 0 }
