import { expect, test, vi } from 'vitest'
import { program, withStandIns } from '../driver/test-kit'
import { borrowLoginPath, parseShellPath } from './shell-path'

test('the PATH of the login shell goes before the own one, whatever the start-up files print', async () => {
  const its = withStandIns()
  // What a start-up file leaves running holds the output open.
  const shell = program(
    its.folder,
    'echo "Welcome!"; sleep 20 &\n[ "$1" = -ilc ] && PATH="/opt/tools:$PATH" /bin/sh -c "$2"; echo bye',
  )
  const env = { ...its.env, SHELL: ` ${shell} `, PATH: '/usr/bin:/bin' }
  await borrowLoginPath(env)
  expect(env.PATH).toBe('/opt/tools:/usr/bin:/bin:/usr/bin:/bin')
})

test('a shell that never answers leaves the PATH alone', async () => {
  const its = withStandIns()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const env = { SHELL: program(its.folder, 'printf __QUORL_PATH__/half; sleep 60'), PATH: '/bin' }
  const started = Date.now()
  await borrowLoginPath(env)
  expect(env.PATH).toBe('/bin')
  expect(warn).toHaveBeenCalledOnce()
  expect(Date.now() - started).toBeLessThan(5000)
  warn.mockRestore()
})

test.each([
  ['__QUORL_PATH__ \n__QUORL_PATH__', null],
  ['hello __QUORL_PATH__/a:/b\n__QUORL_PATH__ bye __QUORL_PATH__', '/a:/b'],
])('reads %j', (stdout, path) => {
  expect(parseShellPath(stdout)).toBe(path)
})
