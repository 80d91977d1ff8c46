import type { IpcHandlers } from '../../shared/api-spec'
import type { AppReaderBook } from './app-reader-book'
import type { ReaderHost } from './app-reader-host'

/** The page's calls about reading conversations. */
export function readerHandlers(book: AppReaderBook, host: ReaderHost) {
  return {
    getReaderStatus: () => book.status(),
    askReaderPermission: () => host.askPermission(),
    forgetReaderWorkspace: (reader, where) => book.forget(reader, where),
  } satisfies Partial<IpcHandlers>
}
