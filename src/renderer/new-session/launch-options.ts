import type { BaseOptions, LaunchOptions, TeamLaunchOptions } from '../../shared/session/launch'

interface LaunchForm {
  title: string
  base: BaseOptions
  accountId: string | null
  groupId: string | null
  pending: boolean
  concierge: boolean
}

/** What carries nothing is left out. */
export function launchOptions(form: LaunchForm): LaunchOptions {
  const { groupId, pending, concierge } = form
  return {
    ...teamLaunchOptions(form),
    ...(groupId !== null && { groupId }),
    ...(pending && { pending }),
    ...(concierge && { concierge }),
  }
}

export function teamLaunchOptions(form: LaunchForm): TeamLaunchOptions {
  const title = form.title.trim()
  return {
    ...(title && { title }),
    ...form.base,
    ...(form.accountId !== null && { accountId: form.accountId }),
  }
}
