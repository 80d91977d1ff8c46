// The forms in which streamed runs have to answer.

export const TEXT = { type: 'string' }
export const FLAG = { type: 'boolean' }

export function oneOf(values: readonly string[]) {
  return { ...TEXT, enum: values }
}

export function list(items: object) {
  return { type: 'array', items }
}

/** Every field is required, and there are no others. */
export function object(properties: Record<string, object>) {
  const required = Object.keys(properties)
  return { type: 'object', properties, required, additionalProperties: false }
}
