import { useCallback, useEffect, useMemo, useState } from 'react'
import { errorMessage } from './api'

export type Reading<T> =
  { state: 'reading' } | { state: 'read'; data: T } | { state: 'failed'; reason: string }

const READING = { state: 'reading' } as const

/**
 * Reads something, and again when the key changes or when asked to. An answer that nobody waits for any more is
 * dropped.
 * @param key Names all that is read, such as a path; nothing is read while it is null.
 */
export function useReading<T>(
  key: string | null,
  read: (key: string) => Promise<T>,
): [reading: Reading<T>, again: () => void] {
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt is another question
  const question = useMemo(() => ({ key }), [key, attempt])
  const [answer, setAnswer] = useState<{ to: typeof question; reading: Reading<T> }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names all that is read
  useEffect(() => {
    if (question.key === null) return
    let wanted = true
    const keep = (reading: Reading<T>) => wanted && setAnswer({ to: question, reading })
    read(question.key).then(
      (data) => keep({ state: 'read', data }),
      (error) => keep({ state: 'failed', reason: errorMessage(error) }),
    )
    return () => {
      wanted = false
    }
  }, [question])
  return [
    answer?.to === question ? answer.reading : READING,
    useCallback(() => setAttempt((count) => count + 1), []),
  ]
}
