import { useEffect, useLayoutEffect, useRef } from 'react'
import { api } from '../../shell'

/**
 * Files that lie over the opened one are read again as that one is: when somebody comes back to a viewer, and they were
 * written anew meanwhile.
 */
export function useRereading(displayed: boolean, paths: readonly string[], reread: (path: string) => void) {
  const latest = useRef(reread)
  useLayoutEffect(() => {
    latest.current = reread
  })
  const stamps = useRef(new Map<string, string>())
  const all = paths.join('\n')
  useEffect(() => {
    const listed = all ? all.split('\n') : []
    for (const path of stamps.current.keys()) if (!listed.includes(path)) stamps.current.delete(path)
    if (!displayed) return
    const ended = new AbortController()
    for (const path of listed) {
      stampOf(path).then((stamp) => {
        const known = stamps.current.get(path)
        // Of a file that is gone, what was read stays.
        if (ended.signal.aborted || stamp === null || stamp === known) return
        stamps.current.set(path, stamp)
        if (known !== undefined) latest.current(path)
      })
    }
    return () => ended.abort()
  }, [displayed, all])
}

async function stampOf(path: string): Promise<string | null> {
  const answer = await api.fs.stat(path).catch(() => null)
  return answer?.ok ? `${answer.data.modifiedAt} ${answer.data.size}` : null
}
