/** Loaded first, it runs the application as Electron would. An address: NODE_OPTIONS ends a path at its first blank. */
export const ELECTRON_START = new URL('../../tools/stand-ins/electron/start.mjs', import.meta.url)
  .href
