import {
  type BrowserAccount,
  browserOf,
  defaultBrowserName,
  type RepoBrowserStatus,
} from '../../../shared/browser'
import { t } from '../../../shared/i18n'
import { ChoiceList, ChoiceRow } from './ChoiceRow'

interface BrowserChoicesProps {
  status: RepoBrowserStatus
  /** Null: as the system opens them. */
  onPick(account: BrowserAccount | null): void
  disabled?: boolean
}

/** Where links open. A profile can only be chosen for a browser that is here and has some. */
export function BrowserChoices({ status, onPick, disabled }: BrowserChoicesProps) {
  const { key, reason, account, browsers, defaultBrowser } = status
  const texts = t.accountUi.browser
  if (key === null) {
    return (
      <p className="note" data-repo-browser="blocked">
        {reason}
      </p>
    )
  }
  const chosen = account && browserOf(account.browser)
  const installed = browsers.some(({ id }) => id === account?.browser)
  const named = defaultBrowserName(defaultBrowser)
  const row = (id: string) => ({ 'data-repo-browser': 'browser', 'data-browser-id': id })
  return (
    <>
      <ChoiceList label={texts.label}>
        <ChoiceRow
          {...row('')}
          label={texts.unlinked}
          detail={named ? texts.osDefaultNamed(named) : texts.osDefault}
          monogram="↗"
          checked={account === null}
          disabled={disabled}
          onPress={() => onPick(null)}
        />
        {account && !installed && (
          <GoneRow
            {...row(account.browser)}
            label={chosen?.label ?? account.browser}
            detail={texts.notInstalled}
          />
        )}
        {browsers.map(({ id, label, profiles }) => (
          <ChoiceRow
            key={id}
            {...row(id)}
            label={label}
            detail={profiles ? texts.hasProfiles : texts.noProfiles}
            checked={id === account?.browser}
            disabled={disabled}
            onPress={() => {
              // The chosen one, pressed again, keeps its profile.
              if (id !== account?.browser) onPick({ browser: id, profile: null })
            }}
          />
        ))}
      </ChoiceList>
      {account && installed && chosen?.profiles && (
        <ProfileChoices
          browser={chosen.label}
          profiles={status.profiles[account.browser] ?? []}
          selected={account.profile}
          disabled={disabled}
          onPick={profile => onPick({ browser: account.browser, profile })}
        />
      )}
    </>
  )
}

interface ProfileChoicesProps {
  browser: string
  profiles: RepoBrowserStatus['profiles'][string]
  selected: string | null
  disabled?: boolean
  onPick(profile: string | null): void
}

function ProfileChoices(props: ProfileChoicesProps) {
  const { browser, profiles, selected, disabled, onPick } = props
  const texts = t.accountUi.browser
  const row = (dir: string) => ({ 'data-repo-browser': 'profile', 'data-profile-dir': dir })
  const isGone = selected !== null && !profiles.some(({ dir }) => dir === selected)
  return (
    <div className="repo-choices-within">
      <p className="note">{texts.pickProfile}</p>
      <ChoiceList label={texts.profiles}>
        <ChoiceRow
          {...row('')}
          label={texts.lastUsed}
          detail={texts.lastUsedDetail}
          monogram="↗"
          checked={selected === null}
          disabled={disabled}
          onPress={() => onPick(null)}
        />
        {isGone && (
          <GoneRow {...row(selected)} label={selected} detail={texts.profileGone(browser)} />
        )}
        {profiles.map(({ dir, name, account }) => (
          <ChoiceRow
            key={dir}
            {...row(dir)}
            label={name}
            // People name their profiles as they like; the address tells whose one is.
            detail={account ?? texts.directory(dir)}
            checked={dir === selected}
            disabled={disabled}
            onPress={() => onPick(dir)}
          />
        ))}
      </ChoiceList>
    </div>
  )
}

/** What is stored but no longer there: it stays in sight until something else is chosen. */
function GoneRow(props: { label: string; detail: string; [handle: `data-${string}`]: string }) {
  return (
    <ChoiceRow
      {...props}
      checked
      disabled
      warning={<span className="badge">{t.accountUi.browser.pickAgain}</span>}
      onPress={() => {}}
    />
  )
}
