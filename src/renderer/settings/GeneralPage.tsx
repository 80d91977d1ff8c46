import { useEffect, useState } from 'react'
import { type Locale, t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { TRASH_RETENTIONS, type TrashRetention } from '../../shared/trash'
import { useDispatch, useStore } from '../store/use-store'
import { Switch } from '../switch/Switch'
import { useToast } from '../toast/Toasts'
import { PurgeDialog } from '../trash/PurgeDialog'
import { type Asked, wordsOf } from '../trash/trash-words'
import { Segments } from './Segments'
import { SettingRow } from './SettingRow'

export function GeneralPage() {
  // Whether there is a row about the lid: it would push those below it away from the pointer.
  const isKnown = useStore(state => state.clamshell !== undefined)
  if (!isKnown) return null
  return (
    <div data-general="section">
      <GithubRow />
      <LidRow />
      <TrashRow />
      <LanguageRow />
    </div>
  )
}

/** Counts from the next pressed link on. */
function GithubRow() {
  const on = useStore(state => state.githubViewer)
  const dispatch = useDispatch()
  const { githubViewer, githubViewerNote } = t.settings.general
  return (
    <SettingRow
      id="github-viewer"
      name={githubViewer}
      note={githubViewerNote}
      control={
        <Switch
          name={githubViewer}
          bare
          on={on}
          onChange={enabled => {
            dispatch({ type: 'githubViewer', enabled })
            window.quorl.setGithubViewer(enabled).catch(() => {})
          }}
          data-general="github-viewer"
        />
      }
    />
  )
}

/** The switch moves when the guard says how it stands, and not before. */
function LidRow() {
  const status = useStore(state => state.clamshell)
  const texts = t.settings.general
  if (!status) return null
  return (
    <SettingRow
      id="clamshell"
      name={texts.clamshell}
      note={texts.clamshellNote}
      control={
        <Switch
          name={texts.clamshell}
          bare
          on={status.enabled}
          onChange={enabled => {
            window.quorl.setClamshell(enabled).catch(() => {})
          }}
          data-general="clamshell"
        />
      }
    >
      {status.enabled && !status.ready && (
        <p className="note tone-waiting" data-general="clamshell-unready">
          {texts.clamshellUnready}
        </p>
      )}
    </SettingRow>
  )
}

const SPANS = [null, ...TRASH_RETENTIONS]

function TrashRow() {
  const trash = useStore(state => state.trash)
  const dispatch = useDispatch()
  const notify = useToast()
  /** The choice would delete something at once. */
  const [asked, setAsked] = useState<Extract<Asked, { kind: 'expire' }> | null>(null)
  const { name, note, off } = t.trash.setting
  const set = (retention: TrashRetention) => {
    // At once, in the trash too. What is pushed next tells what was really stored.
    if (trash) dispatch({ type: 'trash', trash: { ...trash, retention } })
    window.quorl.setTrashRetention(retention).catch(error => {
      notify('error', t.trash.requestFailed(messageOf(error)))
    })
  }
  const pick = (retention: TrashRetention) => {
    if (retention === trash?.retention) return
    const expire = { kind: 'expire', retention } as const
    if (trash && wordsOf(expire, trash.items)) setAsked(expire)
    else set(retention)
  }
  return (
    <SettingRow
      id="trash"
      name={name}
      note={note}
      control={
        // Only what lies there tells whether a choice deletes something.
        trash && (
          <Segments<TrashRetention>
            label={name}
            value={trash.retention}
            onPick={pick}
            choices={SPANS.map(days => ({
              value: days,
              text: days === null ? off : t.trash.span(days),
              handle: { 'data-general-trash': `${days ?? 'off'}` },
            }))}
            handle={{ 'data-general': 'trash' }}
          />
        )
      }
    >
      {asked && (
        <PurgeDialog
          asked={asked}
          onRun={() => {
            setAsked(null)
            set(asked.retention)
          }}
          onClose={() => setAsked(null)}
        />
      )}
    </SettingRow>
  )
}

function LanguageRow() {
  const { stored, choose } = useLanguage()
  const { language, languageNote, followSystem } = t.settings.general
  return (
    <SettingRow
      id="language"
      name={language}
      note={languageNote}
      control={
        stored !== undefined && (
          <Segments<Locale | null>
            label={language}
            value={stored}
            onPick={choose}
            choices={[
              { value: null, text: followSystem, handle: { 'data-general-language': 'system' } },
              // In their own words: whoever can't read the language in force finds the way back.
              { value: 'ja', text: '日本語', handle: { 'data-general-language': 'ja' } },
              { value: 'en', text: 'English', handle: { 'data-general-language': 'en' } },
            ]}
            handle={{ 'data-general': 'language' }}
          />
        )
      }
    />
  )
}

/** Undefined until it is known; null follows the system. */
function useLanguage() {
  const [stored, setStored] = useState<Locale | null>()
  useEffect(() => {
    window.quorl.getLocalePreference().then(setStored, () => setStored(null))
  }, [])
  const choose = (locale: Locale | null) => {
    // The call is answered also when nothing could be written, so only asking again tells.
    window.quorl
      .setLocalePreference(locale)
      .then(() => window.quorl.getLocalePreference())
      .then(setStored, () => {})
  }
  return { stored, choose }
}
