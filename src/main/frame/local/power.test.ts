import { ChildProcess } from 'node:child_process'
import { expect, onTestFinished, test, vi } from 'vitest'
import { PowerBlockers } from './power'

test('work that ends as it begins ends nobody, where the system has no program to stay awake', () => {
  onTestFinished(() => {
    vi.restoreAllMocks()
    vi.unstubAllEnvs()
  })
  vi.spyOn(process, 'platform', 'get').mockReturnValue('linux')
  vi.stubEnv('PATH', '/nowhere')
  const kill = vi.spyOn(ChildProcess.prototype, 'kill').mockReturnValue(true)
  const power = new PowerBlockers()
  power.stop(power.start())
  expect(kill).not.toHaveBeenCalled()
})
