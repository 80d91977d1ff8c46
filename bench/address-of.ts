import type { ChildProcess } from 'node:child_process'

/** Where a started application shows its window. */
export function addressOf(app: ChildProcess): Promise<string> {
  return new Promise((found, failed) => {
    let printed = ''
    app.stdout?.on('data', data => {
      printed += data
      const address = /^Window: (\S+)\n/m.exec(printed)?.[1]
      if (address) found(address)
    })
    app.on('exit', () => failed(new Error(`The application ended:\n${printed}`)))
  })
}
