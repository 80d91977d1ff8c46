const FULL = { default: 'opus-5', opus: 'opus-5', sonnet: 'sonnet-5', haiku: 'haiku-5' }
const TEXTS = {
  default: ['Default', 'What the plan recommends'],
  opus: ['Opus', 'For the hard parts'],
  sonnet: ['Sonnet', 'For everyday work'],
  haiku: ['Haiku', 'For quick answers'],
}

/** The full name behind a model's short one. @param {string} model */
export function modelId(model) {
  const [, name = '', suffix = ''] = /^(default|opus|sonnet|haiku)(\[\w+\])?$/.exec(model) ?? []
  return name ? `claude-${FULL[name]}${suffix}` : model
}

/** The rows of the model list. */
export const models = () =>
  Object.entries(TEXTS).map(([value, [displayName, description]]) => ({
    value,
    resolvedModel: modelId(value),
    displayName,
    description,
    supportedEffortLevels: ['low', 'medium', 'high', 'xhigh', 'max'],
  }))
