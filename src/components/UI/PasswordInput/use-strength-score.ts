import { useDeferredValue, useEffect, useRef, useState } from 'react'
import { nextChance } from 'src/core/loading/program-parts'

/** The score of the latest password; without a password to score, the last one stays. */
export function useStrengthScore(password: string | null): number {
  const latest = useDeferredValue(password)
  const [score, setScore] = useState(0)
  const wanted = useRef<string | null>(null)
  const busy = useRef(false)

  useEffect(() => {
    wanted.current = latest
    // One question at a time: what was typed meanwhile is asked for as a whole afterwards.
    const ask = async () => {
      busy.current = true
      try {
        const { getPasswordStrengthScore } = await import('../../forms/password-strength')
        let asked: string | null = null
        while (wanted.current !== null && wanted.current !== asked) {
          asked = wanted.current
          const answer = await getPasswordStrengthScore(asked)
          if (wanted.current === asked) setScore(answer)
        }
      } finally {
        busy.current = false
      }
    }
    const start = () => {
      if (busy.current || wanted.current === null) return
      ask().catch(async error => {
        console.warn(error)
        await nextChance()
        start()
      })
    }
    start()
  }, [latest])
  useEffect(
    () => () => {
      wanted.current = null
    },
    [],
  )

  return score
}
