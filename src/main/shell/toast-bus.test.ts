import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ToastBus } from './toast-bus'

let shown: string[]
let bus: ToastBus
const log = vi.spyOn(console, 'error').mockImplementation(() => {})

beforeEach(() => {
  shown = []
  bus = new ToastBus()
  bus.connect(text => shown.push(text))
})
afterEach(() => log.mockClear())

test('the page gets the last five failures of the start, each once, and not again', () => {
  for (const text of ['1', '2', '3', '4', '5', '6', '4', ' ']) bus.show(text)
  expect(shown).toEqual([])
  bus.ready()
  expect(shown).toEqual(['2', '3', '5', '6', '4'])
  bus.ready()
  bus.show(' late ')
  bus.show('late')
  expect(shown.slice(5)).toEqual(['late', 'late'])
})

test('the cause goes to the log and a broken window harms nobody', () => {
  const cause = new Error('disk full')
  bus.ready()
  bus.connect(() => {
    throw new Error('destroyed')
  })
  bus.show('Could not save', cause)
  expect(log).toHaveBeenCalledWith('Could not save', cause)
})
