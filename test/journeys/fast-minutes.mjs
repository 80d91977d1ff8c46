// Loaded before the application: what it does every minute it does ten times a second.
const { setInterval } = globalThis
globalThis.setInterval = (tick, ms, ...more) => setInterval(tick, ms === 60_000 ? 100 : ms, ...more)
