import { useCallback, useEffect, useMemo, useState } from 'react'
import { errorMessage } from './api'

export type Reading<T> =
  { state: 'reading' } | { state: 'read'; data: T } | { state: 'failed'; reason: string }

const READING = { state: 'reading' } as const

/**
 * Reads something, and again when the key changes or when asked to. What was read is kept for as long as it is needed.
 * @param key Names all that is read, such as a path; nothing is read while it is null.
 * @param read Is told by `ended` when nobody waits for its answer any more, or has no more use for it.
 */
export function useReading<T>(
  key: string | null,
  read: (key: string, ended: AbortSignal) => Promise<T>,
): [reading: Reading<T>, again: () => void] {
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt is another question
  const question = useMemo(() => ({ key }), [key, attempt])
  const [answer, setAnswer] = useState<{ to: typeof question; reading: Reading<T> }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names all that is read
  useEffect(() => {
    if (question.key === null) return
    const ended = new AbortController()
    const keep = (reading: Reading<T>) => ended.signal.aborted || setAnswer({ to: question, reading })
    read(question.key, ended.signal).then(
      (data) => keep({ state: 'read', data }),
      (error) => keep({ state: 'failed', reason: errorMessage(error) }),
    )
    return () => {
      ended.abort()
      setAnswer(undefined)
    }
  }, [question])
  return [
    answer?.to === question ? answer.reading : READING,
    useCallback(() => setAttempt((count) => count + 1), []),
  ]
}
