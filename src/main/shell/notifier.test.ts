import { beforeEach, expect, test, vi } from 'vitest'
import { setLocale, t } from '../../shared/i18n'
import { DEFAULT_SOUNDS } from '../../shared/shell/config'
import type { DesktopNotice } from '../../shared/shell/notification'
import type { NotificationContent, NotificationEvents } from '../frame/port'
import { collectToasts } from '../session/test-kit'
import { Notifier } from './notifier'

beforeEach(() => setLocale('en'))
vi.spyOn(console, 'error').mockImplementation(() => {})

function notifier({ enabled = true } = {}) {
  const shown: (NotificationContent & NotificationEvents)[] = []
  const badges: string[] = []
  const opened: string[] = []
  const it = new Notifier({
    frame: {
      notificationsSupported: () => true,
      createNotification: (content, events) => ({
        show: () => shown.push({ ...content, ...events }),
      }),
      setBadge: text => badges.push(text),
    },
    enabled,
    sounds: { ...DEFAULT_SOUNDS, done: 'Glass' },
    onClick: id => opened.push(id),
  })
  const notify = (more: Partial<DesktopNotice> = {}) =>
    it.notify({ sessionId: 's', title: 'shop', body: 'Replied', sound: 'done', ...more })
  return { it, notify, shown, badges, opened }
}

test('a notification sounds by its role and opens its session, once', () => {
  const { it, notify, shown, opened } = notifier()
  notify()
  notify({ sound: null, sessionId: null })
  expect(shown.map(({ sound }) => sound)).toEqual(['Glass.aiff', null])
  for (const { click } of [...shown, ...shown]) click()
  expect([opened, it.liveCount]).toEqual([['s'], 0])
})

test('the oldest of more than a thousand gives its click up', () => {
  const { it, notify, shown, opened } = notifier()
  for (let i = 0; i < 1001; i++) notify({ sessionId: `s${i}` })
  expect(it.liveCount).toBe(1000)
  shown[0]?.click()
  shown[1]?.click()
  shown[2]?.close()
  expect([opened, it.liveCount]).toEqual([['s1'], 998])
})

test('the system’s refusal is told once', () => {
  const toasts = collectToasts()
  const { notify, shown } = notifier()
  for (let i = 0; i < 4; i++) notify()
  for (const [i, error] of ['denied', 'denied', 'full'].entries()) shown[i]?.failed(error)
  expect(toasts).toEqual([t.notify.failed, t.notify.failed])
})

test('the Dock is touched for a new number only, and not at all when the user wants no calls', () => {
  const { it, badges } = notifier()
  for (const count of [3, 3, 0, 0]) it.setBadge(count)
  expect(badges).toEqual(['3', ''])
  const off = notifier({ enabled: false })
  off.notify()
  off.it.setBadge(1)
  expect([off.shown, off.badges]).toEqual([[], []])
})
