/*
 * Asks for folders, files and a place to save through the current host's dialogs. Each exported
 * function takes the parent window, cleans what the caller gave, opens the dialog and hands back
 * the choice. Cleaning refuses nothing: what can't be used gives way to a default. A dialog that
 * throws is logged and then answered like a cancelled one, so callers can't tell the two apart.
 */
import { isAbsolute, normalize } from 'node:path'
import type { Win } from '../../host/host'
import { ENDINGS, type FileFilter } from '../../shared/files'
import { log } from './logger'
import { getMainWindow } from './main-window'
import { currentHost } from './platform'
import { t } from './translation'

const MAX_TITLE = 300
const MAX_FILTER_NAME = 120
const DEFAULT_SAVE_NAME = 'resultado'

/** The chosen folder; null when cancelled. */
export async function chooseFolder(title?: string | null): Promise<string | null> {
  try {
    const [folder] = await currentHost().openDialog(parentWindow(), {
      kind: 'folder',
      title: sanitizeText(title, t('dialogo.titulo.pasta')),
      buttonLabel: t('dialogo.botao.selecionar_pasta'),
      createFolder: true,
    })
    return folder || null
  } catch (error) {
    log.error('[diálogos] falha ao abrir o seletor de pastas:', error)
    return null
  }
}

/** The chosen file; null when cancelled. */
export async function chooseFile(filters?: FileFilter[] | null): Promise<string | null> {
  try {
    const [file] = await currentHost().openDialog(parentWindow(), {
      kind: 'file',
      title: t('dialogo.titulo.arquivo'),
      buttonLabel: t('dialogo.botao.abrir'),
      filters: sanitizeFilters(filters) ?? filtersAll(),
    })
    return file || null
  } catch (error) {
    log.error('[diálogos] falha ao abrir o seletor de arquivo:', error)
    return null
  }
}

/** The chosen files; none when cancelled. */
export async function pickFiles(filters?: FileFilter[] | null): Promise<string[]> {
  try {
    // Awaited inside the try: a promise returned as it is would reject past the catch, and the
    // caller would get the error instead of an empty list.
    return await currentHost().openDialog(parentWindow(), {
      kind: 'file',
      multiple: true,
      title: t('dialogo.titulo.arquivos'),
      buttonLabel: t('dialogo.botao.abrir'),
      filters: sanitizeFilters(filters) ?? filtersImaging(),
    })
  } catch (error) {
    log.error('[diálogos] falha ao abrir o seletor de arquivos:', error)
    return []
  }
}

/** Where to save, an existing file only after the dialog has asked; null when cancelled. */
export async function saveFile(defaultName: string, filters?: FileFilter[] | null): Promise<string | null> {
  try {
    const path = await currentHost().saveDialog(parentWindow(), {
      title: t('dialogo.titulo.salvar'),
      buttonLabel: t('dialogo.botao.salvar'),
      filters: sanitizeFilters(filters) ?? filtersAll(),
      defaultPath: sanitizeDefaultPath(defaultName),
      confirmOverwrite: true,
    })
    return path || null
  } catch (error) {
    log.error('[diálogos] falha ao abrir o diálogo de salvamento:', error)
    return null
  }
}

/**
 * The main window is preferred, then the focused one, then any other. Destroyed windows are passed
 * over, and null is left when there is none.
 */
function parentWindow(): Win | null {
  const host = currentHost()
  const candidates = [getMainWindow(), host.focused(), ...host.windows()]
  return candidates.find((window) => window && !window.destroyed()) ?? null
}

function filtersAll(): FileFilter[] {
  return [{ name: t('dialogo.filtro.todos'), extensions: ['*'] }]
}

function filtersImaging(): FileFilter[] {
  const groups = Object.entries(ENDINGS.dialog).map(([group, extensions]) => ({
    name: t(`dialogo.filtro.${group as keyof typeof ENDINGS.dialog}`),
    extensions,
  }))
  const supported = groups.flatMap((group) => group.extensions)
  // The system's dialogs can't be told to show names without an ending, which scanners write.
  return [{ name: t('dialogo.filtro.suportados'), extensions: supported }, ...filtersAll(), ...groups]
}

/** One line without control characters, else the fallback. */
function sanitizeText(value: unknown, fallback: string): string {
  if (typeof value !== 'string') return fallback
  // Each run of control characters and blanks becomes one blank. The cut comes after trimming, so
  // a text of nothing but blanks ends up empty and yields the fallback.
  const line = value.replace(/[\0-\x1f\x7f\s]+/g, ' ').trim()
  return line.slice(0, MAX_TITLE) || fallback
}

/** Null when no filter is left. */
function sanitizeFilters(value: unknown): FileFilter[] | null {
  const filters: FileFilter[] = []
  for (const filter of Array.isArray(value) ? value : []) {
    // A null entry becomes an empty object, whose missing name drops it below instead of throwing.
    const { name, extensions } = (filter ?? {}) as Record<string, unknown>
    if (typeof name !== 'string' || !name.trim() || !Array.isArray(extensions)) continue
    // Leading dots go and the case stays: ".NII" becomes "NII". "n i i" and "a/b" fail the
    // pattern, and "*" needs its own exception to pass.
    const usable = extensions
      .filter((extension) => typeof extension === 'string')
      .map((extension) => extension.trim().replace(/^\.+/, ''))
      .filter((extension) => extension === '*' || /^[\w.-]+$/.test(extension))
    if (usable.length === 0) continue
    // Duplicates are dropped only now, since "..gz" and "gz" are the same only without the dots.
    filters.push({ name: name.trim().slice(0, MAX_FILTER_NAME), extensions: [...new Set(usable)] })
  }
  return filters.length > 0 ? filters : null
}

/** An absolute path, or a bare name that can't point into another folder. */
function sanitizeDefaultPath(value: unknown): string {
  const text = typeof value === 'string' ? value.replace(/[\0-\x1f\x7f]/g, '').trim() : ''
  if (isAbsolute(text)) return normalize(text)
  // Both separators count on every system, so a\b\c.csv gives c.csv. Splitting yields at least one
  // piece, so there is a last one.
  const name = text.split(/[/\\]/).at(-1)!
  // An empty name, "." and ".." stand for no file; "a/.." therefore becomes the default name.
  return /^\.{0,2}$/.test(name) ? DEFAULT_SAVE_NAME : name
}
