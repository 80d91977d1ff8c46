import { expect, test } from 'vitest'
import * as lines from './stream-writer'

test('half a character, as a cut output begins with, never reaches claude', () => {
  const cut = '🚀🚀'.slice(1)
  const written = JSON.parse(lines.userMessageLine(`${cut}!`))
  expect(written.message.content).toBe('\ufffd🚀!')
})

test.each([
  [lines.userMessageLine('a\nb'), '{"type":"user","message":{"role":"user","content":"a\\nb"}}\n'],
  [
    lines.userMessageLine('a', 'u1'),
    '{"type":"user","message":{"role":"user","content":"a"},"uuid":"u1"}\n',
  ],
  [
    lines.permissionAllowLine('r'),
    '{"type":"control_response","response":{"subtype":"success","request_id":"r","response":{"behavior":"allow"}}}\n',
  ],
  [
    lines.permissionAllowLine('r', { answers: {} }),
    '{"type":"control_response","response":{"subtype":"success","request_id":"r","response":{"behavior":"allow","updatedInput":{"answers":{}}}}}\n',
  ],
  [
    lines.permissionDenyLine('r', 'no'),
    '{"type":"control_response","response":{"subtype":"success","request_id":"r","response":{"behavior":"deny","message":"no"}}}\n',
  ],
  [
    lines.controlAckLine('r'),
    '{"type":"control_response","response":{"subtype":"success","request_id":"r","response":{}}}\n',
  ],
  [
    lines.controlRequestLine('r', { subtype: 'stop_task', task_id: 't' }),
    '{"type":"control_request","request_id":"r","request":{"subtype":"stop_task","task_id":"t"}}\n',
  ],
  [
    lines.interruptLine('r'),
    '{"type":"control_request","request_id":"r","request":{"subtype":"interrupt"}}\n',
  ],
  [
    lines.setPermissionModeLine('r', 'plan'),
    '{"type":"control_request","request_id":"r","request":{"subtype":"set_permission_mode","mode":"plan"}}\n',
  ],
])('writes %s', (line, expected) => {
  expect(line).toBe(expected)
})
