import { expect, test } from 'vitest'
import { gistOf } from './todo'

test.each([
  ['<details><summary>Walkthrough</summary>', 'Walkthrough'],
  ['\n```js\nconst a = 1\n```', 'const a = 1'],
  ['## **Summary** by `bot`', 'Summary by `bot`'],
  ['**Actionable  comments: 2**', 'Actionable comments: 2'],
  ['[![badge](https://x/a.svg)](https://x) and [docs](https://y)', '!badge and docs'],
  ['[a [b] c](https://x) [open', '[a [b] c](https://x) [open'],
  ['> \n- ', ''],
])('the gist of %j', (body, gist) => {
  expect(gistOf(body)).toBe(gist)
})
