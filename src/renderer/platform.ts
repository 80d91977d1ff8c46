/** Some sentences differ with the system that the window runs on. */
export const SYSTEM = navigator.platform.startsWith('Mac') ? 'mac' : 'elsewhere'
