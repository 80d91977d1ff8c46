import { autoUpdater } from 'electron'
import type { UpdateClient, UpdateOptions } from '../port'

/** The system's own updater: it downloads by itself what a check finds, and stages it. */
export function createUpdateClient({ feed, headers }: UpdateOptions): UpdateClient {
  // By default every answer but an empty one counts as a newer version. So it compares them itself.
  autoUpdater.setFeedURL({ url: feed, headers, serverType: 'json' })
  return {
    check: () =>
      new Promise((resolve, reject) => {
        const settle = () => {
          autoUpdater.off('update-available', available)
          autoUpdater.off('update-not-available', current)
          autoUpdater.off('error', failed)
        }
        const available = () => {
          settle()
          resolve({ download: downloaded() })
        }
        const current = () => {
          settle()
          resolve({ download: null })
        }
        const failed = (error: Error) => {
          settle()
          reject(error)
        }
        autoUpdater.on('update-available', available)
        autoUpdater.on('update-not-available', current)
        autoUpdater.on('error', failed)
        autoUpdater.checkForUpdates()
      }),
    onError: run => void autoUpdater.on('error', run),
    onDownloaded: run => {
      autoUpdater.on('update-downloaded', (_event, _notes, version) => run(version))
    },
    // The system says that an update is downloaded only once it is staged.
    onStaged: run => void autoUpdater.on('update-downloaded', () => run()),
    quitAndInstall: () => autoUpdater.quitAndInstall(),
  }
}

function downloaded(): Promise<void> {
  return new Promise((resolve, reject) => {
    const done = () => {
      autoUpdater.off('error', failed)
      resolve()
    }
    const failed = (error: Error) => {
      autoUpdater.off('update-downloaded', done)
      reject(error)
    }
    autoUpdater.once('update-downloaded', done)
    autoUpdater.once('error', failed)
  })
}
