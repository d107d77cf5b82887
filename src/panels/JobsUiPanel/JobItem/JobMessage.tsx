import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useSession } from 'src/components/contexts'
import { getSearchText } from 'src/storage/search-text'
import styles from './JobItem.module.css'

/** The beginning of a message and the names of its files, to tell it from others. */
export const JobMessage = observer(function JobMessage({ messageId }: { messageId: string }) {
  const { db } = useSession()
  const [lines, setLines] = useState<string[]>([])
  useEffect(() => {
    let isShown = true
    const read = async () => {
      const [message, files] = await Promise.all([
        db.Message.read.single(messageId),
        db.File.read.byMessageId(messageId),
      ])
      const text = getSearchText(message?.eHtml ?? '', '').replaceAll(' | ', ' ')
      if (isShown) setLines([text, files.map(({ name }) => name).join(', ')].filter(Boolean))
    }
    read().catch(() => undefined)
    return () => void (isShown = false)
  }, [db, messageId])
  if (!lines.length) return null
  return (
    <div className={styles.message}>
      {lines.map((line, index) => (
        <p key={index}>{line}</p>
      ))}
    </div>
  )
})
