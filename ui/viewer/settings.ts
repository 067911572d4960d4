import type { AppSettings } from '../../shared/app'
import { useStore } from '../shell'

type Settings = AppSettings['viewer']

/**
 * Tells of the viewers' settings that change while a file is open, until the answered function is called. The others
 * are left as they are in the file's viewer, where the person may have chosen otherwise.
 */
export function followSettings(take: (changed: Partial<Settings>) => void): () => void {
  return useStore.subscribe(({ settings }, before) => {
    if (!settings || !before.settings || settings.viewer === before.settings.viewer) return
    const last = before.settings.viewer
    const changed = Object.entries(settings.viewer).filter(
      ([name, value]) => value !== last[name as keyof Settings],
    )
    if (changed.length > 0) take(Object.fromEntries(changed))
  })
}
