// The application in a throwaway world, with stand-ins for the programs that need an account.

import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { makeSample } from '../sample/make-sample.mjs'
import { launch } from './launch.mjs'
// In place of the person's own Slack.
import '../stand-ins/slack/start.mjs'

const root = mkdtempSync(join(tmpdir(), 'vantrel-sample-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true, maxRetries: 3 }))

await launch(() => makeSample(root))
