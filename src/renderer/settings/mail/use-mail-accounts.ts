import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import type { MailAccountView, MailLoginRequest } from '../../../shared/mail/mail-accounts'
import type { Refusal } from '../../../shared/result'
import { inOrder } from '../../bridge/in-order'
import { useToast } from '../../toast/Toasts'

interface MailNotice {
  text: string
  /** What the user can send to the administrator. */
  adminText?: string
}

/** The mail accounts and what can be done to them. Whatever was done, they are read again after it. */
export function useMailAccounts() {
  const notify = useToast()
  const texts = t.mail.page
  const [accounts, setAccounts] = useState<MailAccountView[] | null>(null)
  const [busy, setBusy] = useState(false)
  const [notice, setNotice] = useState<MailNotice | null>(null)
  const shown = useRef(false)

  const read = () => {
    if (!shown.current) return
    inOrder('mailAccounts', window.quorl.mailAccounts(), {
      answered: setAccounts,
      failed: () => notify('error', texts.loadFailed),
    })
  }
  const open = useEffectEvent(read)
  useEffect(() => {
    shown.current = true
    open()
    // A login that began before the page was opened ends in the browser.
    const onFocus = () => open()
    window.addEventListener('focus', onFocus)
    return () => {
      shown.current = false
      window.removeEventListener('focus', onFocus)
    }
  }, [])

  /** Null: it failed, and the user knows. */
  const act = async <Done extends { ok: true }>(
    work: Promise<Done | Refusal>,
  ): Promise<Done | null> => {
    const result = await work.catch(() => ({ ok: false, reason: texts.actionFailed }) as const)
    read()
    if (result.ok) return result
    notify('error', result.reason)
    return null
  }

  return {
    accounts,
    busy,
    notice,
    dismiss: () => setNotice(null),
    setDefault: (id: string) => act(window.quorl.setDefaultMail(id)),
    async logout(id: string) {
      const done = await act(window.quorl.logoutMail(id))
      if (done && !done.revoked) setNotice({ text: texts.revokeFailed })
    },
    /** True when the account was signed in. It goes on without the page, which can't be told of it. */
    async login(request: MailLoginRequest): Promise<boolean> {
      setBusy(true)
      setNotice(null)
      const result = await window.quorl.loginMail(request).catch(() => null)
      setBusy(false)
      read()
      if (result?.ok) return true
      if (!result) notify('error', texts.actionFailed)
      else if (result.outcome === 'admin') {
        setNotice({ text: result.reason, adminText: result.adminText })
      } else if (result.outcome !== 'cancelled') notify('error', result.reason)
      return false
    },
    cancel() {
      window.quorl.cancelMailLogin().catch(() => {})
    },
    async copy(text: string | Promise<string>) {
      try {
        await navigator.clipboard.writeText(await text)
        notify('success', texts.copied)
      } catch {
        notify('error', texts.copyFailed)
      }
    },
  }
}

export type MailAccountsControl = ReturnType<typeof useMailAccounts>
