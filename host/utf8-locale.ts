import { spawnSync } from 'node:child_process'

const known = new Map<string, boolean>()

/**
 * The environment, with a UTF-8 locale if it gives none: R and others could open no accented path, and not read
 * their own scripts. Desktops don't always hand one on, and a remote login brings the names of some that are not
 * installed here.
 */
export function withUtf8Locale(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (process.platform === 'win32') return env
  const locale = env.LC_ALL || env.LC_CTYPE || env.LANG || 'C'
  if (!known.has(locale)) known.set(locale, isUtf8(locale))
  if (known.get(locale)) return env
  return { ...env, LC_ALL: process.platform === 'darwin' ? 'en_US.UTF-8' : 'C.UTF-8' }
}

/** What programs make of the name; the name itself must do where nothing tells. */
function isUtf8(locale: string): boolean {
  const { stdout } = spawnSync('/usr/bin/locale', ['charmap'], { env: { LC_ALL: locale }, encoding: 'utf8' })
  return /utf-?8/i.test(stdout || locale)
}
