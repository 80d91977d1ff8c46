/** `Object.assign` for a state: it takes only fields and values that the state can have. */
export function change<T extends object>(target: T, fields: Partial<NoInfer<T>>): void {
  Object.assign(target, fields)
}
