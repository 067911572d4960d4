import { useCallback, useEffect, useState } from 'react'
import { errorMessage } from '../../shell'

export type Reading<T> =
  { state: 'reading' } | { state: 'read'; data: T } | { state: 'failed'; reason: string }

/** Reads a file, and again when asked to. An answer that nobody waits for any more is dropped. */
export function useReading<T>(
  path: string,
  read: (path: string) => Promise<T>,
): [reading: Reading<T>, again: () => void] {
  const [reading, setReading] = useState<Reading<T>>({ state: 'reading' })
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads again
  useEffect(() => {
    let wanted = true
    const keep = (next: Reading<T>) => wanted && setReading(next)
    setReading({ state: 'reading' })
    read(path).then(
      (data) => keep({ state: 'read', data }),
      (error) => keep({ state: 'failed', reason: errorMessage(error) }),
    )
    return () => {
      wanted = false
    }
  }, [path, read, attempt])
  return [reading, useCallback(() => setAttempt((count) => count + 1), [])]
}
