import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { pace } from '../lib/pace.mjs'

/** Work that runs beside the turns of a conversation. */
export class Tasks {
  /** @param {import('./conversation.mjs').Conversation} conversation */
  constructor(conversation) {
    this.conversation = conversation
    /** @type {Map<string, any>} */
    this.running = new Map()
  }

  start(task) {
    const type = task.agent ? 'local_agent' : 'local_bash'
    const facts = { task_id: task.id, task_type: type, description: task.description }
    mkdirSync(dirname(task.file), { recursive: true })
    writeFileSync(task.file, '')
    const entry = { ...task, facts }
    this.running.set(task.id, entry)
    this.conversation.write({
      type: 'system',
      subtype: 'task_started',
      tool_use_id: task.toolUseId,
      is_backgrounded: true,
      ...facts,
    })
    this.tell()
    const ms = task.ms ?? Math.max(12_000 * pace, 300)
    entry.beat = setInterval(() => this.beat(entry), Math.max(ms / 6, 50))
    const { turn } = this.conversation
    const finish = () => {
      // Without a time of its own it outlasts the turn that started it, whatever the pace.
      if (task.ms === undefined && this.conversation.turn === turn) {
        entry.timer = setTimeout(finish, 20)
      } else this.settle(task.id, task.outcome ?? 'completed')
    }
    entry.timer = setTimeout(finish, ms)
  }

  beat(entry) {
    appendFileSync(entry.file, `${new Date().toISOString()} still working\n`)
    this.conversation.write({
      type: 'system',
      subtype: 'task_progress',
      task_id: entry.id,
      last_tool_name: entry.agent ? 'Read' : 'Bash',
    })
  }

  /** @param {string} id @param {string} outcome "completed", "failed" or "stopped" */
  settle(id, outcome) {
    const entry = this.running.get(id)
    if (!entry) return
    this.running.delete(id)
    clearInterval(entry.beat)
    clearTimeout(entry.timer)
    appendFileSync(entry.file, `${entry.output ?? 'Done.'}\n`)
    this.conversation.write({
      type: 'system',
      subtype: 'task_updated',
      task_id: id,
      patch: { status: outcome === 'stopped' ? 'killed' : outcome },
    })
    const summary = entry.summary ?? `"${entry.description}" ${outcome}`
    this.conversation.write({
      type: 'system',
      subtype: 'task_notification',
      task_id: id,
      status: outcome,
      summary,
      output_file: entry.file,
    })
    this.tell()
    if (outcome !== 'stopped') this.conversation.wake(summary)
  }

  tell() {
    this.conversation.write({
      type: 'system',
      subtype: 'background_tasks_changed',
      tasks: [...this.running.values()].map(entry => entry.facts),
    })
  }
}
