import type { UsageWindow } from '../accounts/usage'
import { asList, asName, asNumber, asRecord, asText } from '../read'
import type { AppliedSettings, ModelChoice } from './models'

// Readers of what `claude` answers to control requests. A shape that isn't expected reads as
// nothing; none of them throws.

/** The name that people use: every model id starts with the same word. */
export function shortModel(model: string): string {
  return model.replace(/^claude-/, '')
}

export function parseModels(result: unknown): ModelChoice[] {
  return asList(asRecord(result).models)
    .map(asRecord)
    .filter(model => asText(model.value) !== '')
    .map(model => ({
      value: asText(model.value),
      resolved: shortModel(asText(model.resolvedModel)),
      label: typeof model.displayName === 'string' ? model.displayName : asText(model.value),
      description: asText(model.description),
      disabled: asText(asRecord(model.picker).disabled_reason) !== '',
      effortLevels: texts(model.supportedEffortLevels),
    }))
}

function texts(value: unknown): string[] {
  return asList(value).filter(item => typeof item === 'string')
}

interface ContextUsage {
  totalTokens: number
  maxTokens: number
}

/** Null when nothing was measured: then the numbers mean nothing either. */
export function parseContextUsage(result: unknown): ContextUsage | null {
  const { categories, totalTokens, maxTokens } = asRecord(result)
  const measured = asList(categories).some(category => asText(asRecord(category).name) !== '')
  if (!measured) return null
  return { totalTokens: asNumber(totalTokens) ?? 0, maxTokens: asNumber(maxTokens) ?? 0 }
}

const FIXED_WINDOWS = ['five_hour', 'seven_day'] as const

/** Windows of any other kind carry code names that mean nothing to a person. */
export function parseUsage(result: unknown): { windows: UsageWindow[] } | null {
  const { session, rate_limits_available: available, rate_limits } = asRecord(result)
  if (available !== true) return Object.keys(asRecord(session)).length > 0 ? { windows: [] } : null
  const limits = asRecord(rate_limits)
  const fixed = FIXED_WINDOWS.flatMap(key => toWindow(key, '', asRecord(limits[key])))
  const perModel = asList(limits.model_scoped).map(asRecord)
  const named = perModel.flatMap(model => {
    const name = asName(model.display_name)
    return name === null ? [] : toWindow('model', name, model)
  })
  return { windows: [...fixed, ...named] }
}

function toWindow(
  key: UsageWindow['key'],
  name: string,
  limit: Record<string, unknown>,
): UsageWindow[] {
  const utilization = asNumber(limit.utilization)
  const resetsAt = typeof limit.resets_at === 'string' ? limit.resets_at : null
  return utilization === null ? [] : [{ key, name, utilization, resetsAt }]
}

/** Named like the commands that change them. */
export function parseApplied(result: unknown): AppliedSettings {
  const { model, effort, advisor } = asRecord(asRecord(result).applied)
  return {
    ...(typeof model === 'string' && { model }),
    ...(typeof effort === 'string' && { effort }),
    ...(typeof advisor === 'string' && { advisor }),
    // One that was never set and one that is switched off look the same.
    ...(advisor === null && { advisor: 'off' }),
  }
}
