import type { QuorlApi } from '../shared/api-spec'

declare global {
  interface Window {
    quorl: QuorlApi
  }
}
