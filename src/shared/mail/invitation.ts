import { t } from '../i18n'
import { fmtMinute } from '../numbers'
import { onOneLine } from '../outside-text'

interface Property {
  /** In capitals. */
  name: string
  parameters: string
  value: string
}

/** What a calendar would show of an invitation, a line each. Empty when it names no event. */
export function invitationText(calendar: string): string {
  const event = propertiesOf(calendar)
  const of = (name: string) => event.find(one => one.name === name)
  const texts = t.mail.invitation
  const lines: [string, string][] = [
    [texts.title, plain(of('SUMMARY'))],
    [texts.begins, timeOf(of('DTSTART'))],
    [texts.ends, timeOf(of('DTEND'))],
    [texts.place, plain(of('LOCATION'))],
    [texts.organizer, personOf(of('ORGANIZER'))],
  ]
  return lines
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name}: ${value}`)
    .join('\n')
}

/** Of the first event itself, not of the time zones and reminders beside and in it. */
function propertiesOf(calendar: string): Property[] {
  const properties: Property[] = []
  const within: string[] = []
  // A long line goes on behind a line break and a blank.
  for (const line of calendar.replace(/\r?\n[ \t]/g, '').split(/\r?\n/)) {
    const [, name = '', parameters = '', value = ''] =
      /^([\w-]+)((?:;[^:;"]*(?:"[^"]*"[^:;"]*)*)*):(.*)$/.exec(line) ?? []
    const upper = name.toUpperCase()
    if (upper === 'BEGIN') within.push(value.trim().toUpperCase())
    else if (upper === 'END') {
      if (within.pop() === 'VEVENT') break
    } else if (within.at(-1) === 'VEVENT') properties.push({ name: upper, parameters, value })
  }
  return properties
}

function plain(property: Property | undefined): string {
  const text = (property?.value ?? '').replace(/\\(.)/g, (_, sign) =>
    /n/i.test(sign) ? ' ' : sign,
  )
  return onOneLine(text).trim()
}

/** In the time of this Mac where it can be told, else with the zone that it is meant in. */
function timeOf(property: Property | undefined): string {
  const value = plain(property)
  const [, day, hour, minute, utc] =
    /^(\d{8})(?:T(\d\d)(\d\d)\d\d(Z?))?$/.exec(value)?.map(part => part ?? '') ?? []
  const date = (day ?? '').replace(/^(....)(..)(..)$/, '$1-$2-$3')
  const at = new Date(`${date}T${hour || '00'}:${minute || '00'}:00Z`)
  if (Number.isNaN(at.getTime())) return value
  if (utc) return fmtMinute(at)
  if (!hour) {
    // Whole days end as the next one begins.
    if (property?.name === 'DTEND') at.setUTCDate(at.getUTCDate() - 1)
    return at.toISOString().slice(0, 10)
  }
  const zone = /;TZID=(?:"([^"]*)"|([^;:]*))/i.exec(property?.parameters ?? '')
  const named = onOneLine(zone?.[1] ?? zone?.[2] ?? '')
  return `${date} ${hour}:${minute}${named && ` (${named})`}`
}

function personOf(property: Property | undefined): string {
  const address = plain(property).replace(/^mailto:/i, '')
  const name = /;CN=(?:"([^"]*)"|([^;:]*))/i.exec(property?.parameters ?? '')
  const named = onOneLine(name?.[1] ?? name?.[2] ?? '').trim()
  return named !== '' && named !== address ? `${named} <${address}>` : address
}
