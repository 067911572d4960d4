/*
 * Merges a patch of unknown shape into the settings, one member at a time. A table gives each
 * member a rule, which answers the cleaned value or undefined, and undefined keeps what the base
 * has. The viewer and editor groups have tables of their own, so one bad member doesn't cost its
 * neighbours. The settings module passes both the stored record and later changes through here.
 */
import { statSync } from 'node:fs'
import { isAbsolute, resolve } from 'node:path'
import type { AppSettings } from '../../shared/app'
import { COLORMAPS } from '../../shared/constants'
import { IDIOMAS } from '../../shared/i18n'
import { hasScheme, normalizePortalUrl } from '../../shared/portal-address'
import { isSilent } from './mounts'

/** Answers the value to keep, or undefined for one that isn't valid. */
type Rule<T> = (value: unknown) => T | undefined
type Rules<R> = { [K in keyof R]: Rule<R[K]> }

const RULES: Rules<Omit<AppSettings, 'viewer' | 'editor'>> = {
  portalUrl: webAddress,
  workspacePath: folderPath,
  // Null is a value to keep, unlike undefined, which would leave the old path in place. Trimming
  // comes first, so a line break at the end is dropped while one inside is refused.
  rscriptPath: (value) =>
    value === null ? null : absolutePath(typeof value === 'string' ? value.trim() : value, /[\0\r\n]/),
  offlineGraceDays: integer(0, 30),
  language,
  assistantContextLevel: (value) => oneOf(['estrutura', 'completo'], lowerCase(value)),
  telemetry: (value) => (value === false ? false : undefined),
  syncHistoryWithPortal: boolean,
}

const VIEWER_RULES: Rules<AppSettings['viewer']> = {
  defaultColormap: (value) =>
    oneOf(
      COLORMAPS.map((map) => map.value),
      typeof value === 'string' ? value.trim() : value,
    ),
  interpolate: boolean,
  showCrosshair: boolean,
  syncSlices: boolean,
}

const EDITOR_RULES: Rules<AppSettings['editor']> = {
  fontSize: integer(10, 24),
  tabSize: integer(2, 8),
  wordWrap: boolean,
  minimap: boolean,
}

/** The base with what is valid in the patch; the rest of the patch is left out without a word. */
export function mergeSettings(base: AppSettings, patch: unknown): AppSettings {
  const { viewer, editor } = (patch ?? {}) as Record<string, unknown>
  return {
    ...merge(base, patch, RULES),
    viewer: merge(base.viewer, viewer, VIEWER_RULES),
    editor: merge(base.editor, editor, EDITOR_RULES),
  }
}

function merge<R extends object, K extends keyof R>(
  base: R,
  patch: unknown,
  rules: { [P in K]: Rule<R[P]> },
): R {
  // A copy, because `updateSettings` compares the result with the base to see whether anything
  // changed.
  const next = { ...base }
  if (typeof patch !== 'object' || patch === null) return next
  for (const member of Object.keys(rules) as K[]) {
    const value = rules[member]((patch as R)[member])
    if (value !== undefined) next[member] = value
  }
  return next
}

/** Nobody's password goes to an address whose scheme we had to guess. */
function webAddress(value: unknown): string | undefined {
  const typed = typeof value === 'string' && hasScheme(value.trim())
  return (typed && normalizePortalUrl(value)) || undefined
}

function folderPath(value: unknown): string | undefined {
  const path = absolutePath(value, /\0/)
  return path && mayBeFolder(path) ? path : undefined
}

/**
 * Refuses only what is found to be something other than a folder: a missing path or an error
 * counts as true. `isSilent` is asked first because `statSync` would block on a share that doesn't
 * answer.
 */
function mayBeFolder(path: string): boolean {
  try {
    // A drive out of reach today keeps its place in the settings.
    return isSilent(path) || (statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? true)
  } catch {
    return true
  }
}

function absolutePath(value: unknown, forbidden: RegExp): string | undefined {
  if (typeof value !== 'string' || forbidden.test(value)) return undefined
  // A folder's name may end in a blank.
  const path = value.trimStart()
  // The check comes before `resolve`, which would turn a relative path into one under the current
  // folder.
  return isAbsolute(path) ? resolve(path) : undefined
}

/** "PT_br" is "pt". */
function language(value: unknown): AppSettings['language'] | undefined {
  return oneOf(['auto', ...IDIOMAS], lowerCase(value)?.replace('_', '-').split('-')[0])
}

function integer(least: number, most: number): Rule<number> {
  return (value) => {
    if (typeof value !== 'number') return undefined
    // Rounded before the range is checked: for 10 to 24, 9.5 becomes 10 and passes, while 24.5
    // becomes 25 and fails. NaN fails the comparison.
    const rounded = Math.round(value)
    return rounded >= least && rounded <= most ? rounded : undefined
  }
}

function boolean(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined
}

function lowerCase(value: unknown): string | undefined {
  return typeof value === 'string' ? value.trim().toLowerCase() : undefined
}

function oneOf<const T>(allowed: readonly T[], value: unknown): T | undefined {
  return allowed.find((one) => one === value)
}
