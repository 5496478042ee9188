/** A room's second copy, in files of its own; vite.config.ts makes it. */
declare module '*?spare'
