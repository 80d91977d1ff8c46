/**
 * An error that nobody caught must not end the sessions that run here: it is written down, and
 * the application goes on.
 */
export function surviveStrays(): void {
  process.on('uncaughtException', error => console.error('Uncaught error', error))
  process.on('unhandledRejection', reason => console.error('Unhandled rejection', reason))
}
