export interface KnownBrowser {
  /** The bundle id. */
  id: string
  label: string
  app: string
  /** Where its profiles are listed, from the home folder; null for a browser without profiles. */
  profiles: { localState: string } | null
}

/** Where the links of a repository open. No profile: the browser takes its last one. */
export interface BrowserAccount {
  browser: string
  profile: string | null
}

export interface BrowserProfile {
  /** The folder's name, which the browser takes as the profile's key. */
  dir: string
  name: string
  account: string | null
}

export interface RepoBrowserStatus {
  key: string | null
  account: BrowserAccount | null
  /** Says why there is no key. */
  reason: string | null
  browsers: KnownBrowser[]
  profiles: Record<string, BrowserProfile[]>
  defaultBrowser: string | null
}
