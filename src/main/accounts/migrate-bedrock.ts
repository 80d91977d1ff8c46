import type { LegacyBedrock } from '../../shared/shell/config'
import type { AccountStore } from './account-store'

interface BedrockMigration {
  legacy: LegacyBedrock
  accounts: AccountStore
  /** Switches the old setting off. */
  clear(): void
}

/**
 * Turns the former switch for the whole application into an account, with all its variables.
 * Answers its id. Which repositories run on it is for the user to say.
 */
export async function migrateLegacyBedrock({
  legacy,
  accounts,
  clear,
}: BedrockMigration): Promise<string | null> {
  const profile = legacy.profile.trim()
  if (!legacy.enabled || profile === '') return null
  const known = accounts.list().some(it => it.kind === 'bedrock' && it.profile === profile)
  if (known) {
    clear()
    return null
  }
  const id = `bedrock-${profile.replaceAll(/[^A-Za-z0-9_-]/g, '-')}`
  const { region, env } = legacy
  try {
    await accounts.add({ id, kind: 'bedrock', profile, region: region.trim(), env })
  } catch (error) {
    // The setting stays on, so that the next start tries again.
    console.warn('The former Bedrock setting could not be saved as an AI account', error)
    return null
  }
  clear()
  console.log(`The former Bedrock setting is now the AI account ${id}`)
  return id
}
