import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useSession } from 'src/components/contexts'
import text from 'src/components/UI/theme/text.module.css'
import { buildLastEvent } from 'src/storage/last-event'
import type { PrivateSQL } from 'src/storage/private-sql'
import { LastEventType } from 'src/core/records/message-enums'

/** The beginning of a message and the names of its files. */
async function summarize({ Message, File }: Pick<PrivateSQL, 'Message' | 'File'>, id: string): Promise<string> {
  const [message, files] = await Promise.all([Message.read.single(id), File.read.byMessageId(id)])
  const event = message && buildLastEvent(message)
  const words = event?.type === LastEventType.Text ? event.data.text.trim() : ''
  return [words, ...files.map(({ name }) => name)].filter(Boolean).join(' · ')
}

/** What a job brings, on one line; nothing for news of contacts and marks. */
export const JobAbout = observer(function JobAbout({ messageId }: { messageId: string }) {
  const { db } = useSession()
  const [summary, setSummary] = useState('')
  useEffect(() => {
    let isShown = true
    summarize(db, messageId).then(
      found => isShown && setSummary(found),
      () => undefined, // the database layer has told of it
    )
    return () => void (isShown = false)
  }, [db, messageId])
  return summary && <div className={text.cut}>{summary}</div>
})
