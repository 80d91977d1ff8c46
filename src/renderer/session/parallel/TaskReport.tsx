import { useEffect, useState } from 'react'
import { t } from '../../../shared/i18n'
import { markUnseen } from '../../../shared/outside-text'
import { messageOf } from '../../../shared/result'
import type { TaskOutput } from '../../../shared/session/parallel-tasks'
import type { SettledTask } from '../../../shared/session/snapshot'
import { Markdown } from '../../markdown/Markdown'
import type { SessionActions } from '../session-actions'

interface TaskReportProps {
  row: SettledTask
  loadOutput: SessionActions['loadTaskOutput']
}

/** What a finished task left behind. What it printed is read only now. */
export function TaskReport({ row: { task, summary, outputSeq }, loadOutput }: TaskReportProps) {
  const { clipped, noBody } = t.focus.parallel
  const [output, setOutput] = useState<TaskOutput | null>(null)
  const [failure, setFailure] = useState('')
  const [reading, setReading] = useState(true)
  useEffect(() => {
    if (outputSeq === null) return setReading(false)
    let shown = true
    setReading(true)
    loadOutput(task.id, outputSeq)
      .then(
        found => shown && setOutput(found),
        error => shown && setFailure(messageOf(error)),
      )
      .finally(() => shown && setReading(false))
    return () => {
      shown = false
    }
  }, [task.id, outputSeq, loadOutput])

  if (summary === '' && !output) {
    return (
      <p className="empty" data-parallel="no-body">
        {reading ? '' : failure || noBody}
      </p>
    )
  }
  return (
    <article>
      {summary !== '' && <Markdown text={summary} />}
      {output?.truncated && (
        <p className="note" data-parallel="truncated">
          {clipped}
        </p>
      )}
      {output && <pre>{markUnseen(output.text)}</pre>}
    </article>
  )
}
