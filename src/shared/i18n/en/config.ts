import type { Dictionary } from '../ja'

export const config: Dictionary['config'] = {
  corrupt: configPath =>
    `${configPath} is not valid JSON, so settings were not saved. It will not be overwritten until it is fixed`,
  saveFailed: reason => `Could not save settings (${reason})`,
}
