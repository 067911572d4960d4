import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where the system keeps an application's data for this user. */
export function applicationDataFolder(application: string): string {
  const { platform, env } = process
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', application)
  if (platform === 'win32') return join(env.APPDATA || join(homedir(), 'AppData', 'Roaming'), application)
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), application)
}

export function documentsFolder(): string {
  return namedFolder('DOCUMENTS') ?? join(homedir(), 'Documents')
}

/** Linux desktops name the folder in the user's language and write it down like XDG_DOCUMENTS_DIR="$HOME/Documentos". */
function namedFolder(name: string): string | null {
  if (process.platform !== 'linux') return null
  try {
    const file = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'user-dirs.dirs')
    const line = new RegExp(`^XDG_${name}_DIR="(.+)"`, 'm').exec(readFileSync(file, 'utf8'))
    return line ? line[1]!.replace('$HOME', homedir()) : null
  } catch {
    return null
  }
}

/** The system's language, like "pt-BR". */
export function systemLocale(): string {
  const { LC_ALL, LC_MESSAGES, LANG } = process.env
  const [name = ''] = (LC_ALL || LC_MESSAGES || LANG || '').split(/[.@]/)
  if (process.platform === 'linux' && /^[a-z]{2,3}(_[A-Z]{2})?$/.test(name)) return name.replace('_', '-')
  // Others of Intl tell the same, and read the system's calendars and time zones first.
  return new Intl.PluralRules().resolvedOptions().locale
}
