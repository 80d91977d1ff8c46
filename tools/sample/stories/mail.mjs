import { existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { startGoogle } from '../../stand-ins/google/google.mjs'
import { patiently } from '../patience.mjs'

const PERSON = 'sample@example.com'

/** A draft and its card; the command answers with the draft's id. */
const write = (to, subject, ...lines) => {
  const mail = [`To: ${to}`, `Subject: ${subject}`, '', ...lines].join('\n')
  return {
    run: `vantrel mail send $(vantrel mail draft <<'MAIL' | grep -o 'r-[0-9a-f]*' | head -1\n${mail}\nMAIL\n)`,
  }
}

/** @type {Record<'en' | 'ja', import('../stories.mjs').Story[]>} */
export const STORIES = {
  en: [
    {
      title: 'Mail from guests',
      repo: 'teahouse',
      ask: 'Two guests wrote about the opening hours. Answer them.',
      ends: 'waiting_input',
      steps: [
        { run: 'vantrel mail search "subject:open"' },
        write(
          'Mei Lin <mei@guests.example>',
          'Re: Are you open on Sunday?',
          'Dear Mei,\n\nyes, from 10 to 18. We are closed on Mondays only.\n\nYour teahouse',
        ),
        write(
          'Jonas <jonas@guests.example>',
          'Re: Open on holidays?',
          'Dear Jonas,\n\nwe are open on holidays too, from 10 to 18.\nFor more than six guests, please reserve a table.\n\nYour teahouse',
        ),
        { say: 'Both answers are ready. They go out when you press "Send".' },
      ],
    },
  ],
  ja: [
    {
      title: 'お客さまからのメール',
      repo: 'teahouse',
      ask: '営業時間の問い合わせが二件来ています。返事を書いて。',
      ends: 'waiting_input',
      steps: [
        { run: 'vantrel mail search "subject:open"' },
        write(
          '林 芽衣 <mei@guests.example>',
          'Re: 日曜日は開いていますか',
          '林さま\n\nはい、10時から18時まで開いています。お休みは月曜日だけです。\n\n茶屋',
        ),
        write(
          'ヨナス <jonas@guests.example>',
          'Re: 祝日の営業について',
          'ヨナスさま\n\n祝日も10時から18時まで開いています。\n7名さま以上のときは、席をご予約ください。\n\n茶屋',
        ),
        { say: '返事を二通用意しました。「送る」を押すと送られます。' },
      ],
    },
  ],
}

/** A pretended Google that lives with the application, and the person signed in to it. */
export async function before(calls) {
  const google = await startGoogle()
  const box = google.person(PERSON)
  box.receive('From: Mei Lin <mei@guests.example>\r\nSubject: Are you open on Sunday?\r\n\r\nMei')
  box.receive('From: Jonas <jonas@guests.example>\r\nSubject: Open on holidays?\r\n\r\nJonas')
  process.env.VANTREL_GOOGLE_ENDPOINT = google.base

  // The stand-in for the browser only notes which page it was to open.
  const { STANDIN_RECORD: former } = process.env
  const notes = former ?? join(homedir(), 'opened.jsonl')
  process.env.STANDIN_RECORD = notes
  const login = calls.loginMail({ clientJson: google.clientFile(), level: 'organize' })
  login.finally(() => {
    if (former === undefined) delete process.env.STANDIN_RECORD
  })
  const page = new RegExp(`${google.base}/auth[^"]*`)
  const found = await patiently(() => existsSync(notes) && readFileSync(notes, 'utf8').match(page))
  if (!found) return calls.cancelMailLogin()
  await google.consent(found[0], PERSON)
  return login
}

/** The first answer went out; the other one waits for whoever looks at the sample. */
export async function after(calls, idOf) {
  const id = idOf(STORIES[await calls.getLocale()][0].title)
  const events = (await calls.historyEvents(id)).map(({ event }) => event)
  const first = events.find(({ kind }) => kind === 'mail_send_asked')
  if (first) await calls.answerMailSend(id, first, true)
}
