import { useEffect, useRef, useState } from 'react'
import type { AwsProfile, AwsProfileList } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { handsFree } from '../keys/hands-free'
import { Spinner } from '../motion/marks'

interface BedrockAddFormProps {
  onAdd(profile: AwsProfile): void
  /** Profiles that have an account already. */
  taken: string[]
}

/** Always from this list: an application started from the Dock inherits no profile from a shell. */
export function BedrockAddForm({ onAdd, taken }: BedrockAddFormProps) {
  const [list, setList] = useState<AwsProfileList | 'loading' | null>(null)
  const form = useRef<HTMLDivElement>(null)
  const texts = t.accountUi.bedrock

  const open = () => {
    setList('loading')
    window.quorl
      .listAwsProfiles()
      .catch((error: unknown): AwsProfileList => ({ profiles: [], error: messageOf(error) }))
      // Unless it was left meanwhile.
      .then(answer => setList(now => now && answer))
  }

  const before = useRef(list)
  useEffect(() => {
    if (before.current !== list && handsFree()) form.current?.querySelector('button')?.focus()
    before.current = list
  }, [list])

  return (
    <div ref={form} className={list ? 'bedrock' : undefined}>
      {list === null ? (
        <button type="button" className="btn" data-accounts-add="bedrock" onClick={open}>
          {texts.add}
        </button>
      ) : (
        <>
          {list === 'loading' ? (
            <p className="muted" role="status">
              <Spinner /> {texts.searching}
            </p>
          ) : (
            <Profiles
              list={list}
              taken={taken}
              onPick={profile => {
                setList(null)
                onAdd(profile)
              }}
            />
          )}
          <button type="button" className="btn" onClick={() => setList(null)}>
            {t.accountUi.cancel}
          </button>
        </>
      )}
    </div>
  )
}

interface ProfilesProps {
  list: AwsProfileList
  taken: string[]
  onPick(profile: AwsProfile): void
}

function Profiles({ list: { profiles, error }, taken, onPick }: ProfilesProps) {
  const texts = t.accountUi.bedrock
  return (
    <>
      {error !== null && (
        <p className="failure" role="alert" data-accounts-error="aws">
          {texts.readFailed(error)}
        </p>
      )}
      {error === null && profiles.length === 0 && <p className="muted">{texts.none}</p>}
      {profiles.length > 0 && (
        <>
          <p>{texts.pick}</p>
          {/* biome-ignore lint/a11y/useSemanticElements: these aren't fields */}
          <div className="menu" role="group" aria-label={texts.profiles}>
            {profiles.map(profile => (
              <button
                key={profile.name}
                type="button"
                className="menu-item"
                data-aws-profile={profile.name}
                disabled={taken.includes(profile.name)}
                title={taken.includes(profile.name) ? texts.used : undefined}
                onClick={() => onPick(profile)}
              >
                <span className="clip">{profile.name}</span>
                {profile.region && <span className="muted">{profile.region}</span>}
              </button>
            ))}
          </div>
        </>
      )}
    </>
  )
}
