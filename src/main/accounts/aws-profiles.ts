import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { AwsProfile, AwsProfileList } from '../../shared/accounts/accounts'
import { messageOf } from '../../shared/result'
import { isMissing } from '../stores/json-file'

type AwsFile = 'config' | 'credentials'

/** The user's AWS profiles by name. A file that can't be read is said, not shown as an empty list. */
export async function listAwsProfiles(): Promise<AwsProfileList> {
  const { AWS_CONFIG_FILE, AWS_SHARED_CREDENTIALS_FILE } = process.env
  const folder = join(homedir(), '.aws')
  const [config, credentials] = await Promise.all([
    readProfiles(AWS_CONFIG_FILE || join(folder, 'config'), 'config'),
    readProfiles(AWS_SHARED_CREDENTIALS_FILE || join(folder, 'credentials'), 'credentials'),
  ])
  // The region of the config file wins, so it comes last.
  const regions = new Map<string, string>()
  for (const { name, region } of [...credentials.profiles, ...config.profiles]) {
    regions.set(name, region || (regions.get(name) ?? ''))
  }
  const profiles = [...regions]
    .map(([name, region]) => ({ name, region }))
    .sort((a, b) => a.name.localeCompare(b.name))
  const errors = [config.error, credentials.error].filter(error => error !== null)
  return { profiles, error: errors.length > 0 ? errors.join(' / ') : null }
}

async function readProfiles(path: string, kind: AwsFile): Promise<AwsProfileList> {
  try {
    return { profiles: parseIni(await readFile(path, 'utf8'), kind), error: null }
  } catch (error) {
    return { profiles: [], error: isMissing(error) ? null : `${path}: ${messageOf(error)}` }
  }
}

export function parseIni(text: string, kind: AwsFile): AwsProfile[] {
  const profiles: AwsProfile[] = []
  let open: AwsProfile | null = null
  for (const line of text.split('\n')) {
    if (line.trimStart().startsWith('[')) {
      const name = profileName(/\[([^\]]*)\]/.exec(line)?.[1]?.trim() ?? '', kind)
      open = name === '' ? null : { name, region: '' }
      if (open) profiles.push(open)
      continue
    }
    // An indented line belongs to a service's own settings, not to the profile.
    const region = /^region\s*=([^#;]*)/.exec(line)?.[1]
    if (open && region !== undefined) open.region = region.trim()
  }
  return profiles
}

/** Empty for a section that is no profile, such as a single sign-on session. */
function profileName(section: string, kind: AwsFile): string {
  if (kind === 'credentials' || section === 'default') return section
  return section.startsWith('profile ') ? section.slice('profile '.length).trim() : ''
}
