/**
 * Whether a rule under `permissions.deny` of `--settings` refuses the call, in every permission mode.
 * @param {Record<string, string | true>} flags @param {string} tool @param {any} input
 */
export function isDenied(flags, tool, input) {
  const rules = JSON.parse(String(flags.settings ?? '{}')).permissions?.deny ?? []
  return rules.some(rule => {
    const [, name, pattern] = /^(\w+)(?:\((.*)\))?$/s.exec(rule) ?? []
    if (name !== tool) return false
    if (pattern === undefined) return true
    return tool === 'Bash' && partsOf(String(input.command)).some(part => fits(part, pattern))
  })
}

/** "*" stands for any text, and one behind a blank also for no argument at all. */
function fits(command, pattern) {
  const escaped = pattern.replace(/:\*$/, ' *').replace(/[.+?^${}()|[\]\\]/g, '\\$&')
  const text = escaped.replace(/ \*$/, '( .*)?').replaceAll(/(?<!\.)\*/g, '.*')
  return new RegExp(`^${text}$`, 's').test(command)
}

/** The commands in a line, without the variables and programs that only lead them in. */
function partsOf(line) {
  const parts = ['']
  const pieces = /'[^']*'|"(?:\\.|[^"\\])*"|\\.|\d*[<>]&\d?|&?>|[;&|()\n]+|[\s\S]/g
  for (const piece of line.match(pieces) ?? []) {
    if (/^[;&|()\n]+$/.test(piece)) parts.push('')
    else parts[parts.length - 1] += piece
  }
  const lead = /^\s*(?:\w+=(?:'[^']*'|"[^"]*"|\S*)|time|nice|nohup|command|timeout\s+\S+)\s+/
  return parts.map(part => {
    let rest = part
    while (lead.test(rest)) rest = rest.replace(lead, '')
    return rest.replace(/\s*\d*[<>].*$/s, '').trim()
  })
}
