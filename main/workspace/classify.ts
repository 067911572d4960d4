import { type Stats, stat } from 'node:fs'
import { open, readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { detectExt, ENDINGS, EXT_KIND, type ImageKind, isNamedText } from '../../shared/files'
import type { FileEntry } from '../../shared/workspace'
import { needsConversion } from '../convert'
import { parseBidsEntities } from './bids-entities'

/** System files and folders that nobody wants to see. */
export const IGNORED_NAMES: ReadonlySet<string> = new Set([
  '.ds_store',
  'thumbs.db',
  'desktop.ini',
  '.git',
  '__macosx',
  '.svn',
])

const NIFTI_HEADS = new Set(ENDINGS.volumeInside)
const CTF_MAX_ENTRIES = 500
const DICM_PREAMBLE_BYTES = 132

/** Name order: case and accents don't matter, and run-2 comes before run-10. */
export const byName = new Intl.Collator('pt-BR', { sensitivity: 'base', numeric: true })

export function kindForExt(extension: string): ImageKind {
  const known = EXT_KIND.get(extension)
  if (known) return known
  const [first, second] = extension.split('.')
  if (!second) return 'unknown'
  return NIFTI_HEADS.has(first!) ? 'nifti' : 'archive'
}

export async function classifyFile(path: string, size: number, modifiedAt: Date): Promise<FileEntry> {
  const name = basename(path)
  const ext = detectExt(name)
  const kind = kindForExt(ext)
  return {
    path,
    name,
    ext,
    size: Number.isFinite(size) && size >= 0 ? size : 0,
    modifiedAt: timeOf(modifiedAt),
    kind: kind === 'unknown' ? await kindOfUnknown(path, name, ext, size) : kind,
    bids: parseBidsEntities(path),
    needsConversion: needsConversion(path),
  }
}

async function kindOfUnknown(path: string, name: string, ext: string, size: number): Promise<ImageKind> {
  if (name.toUpperCase() === 'DICOMDIR') return 'dicom'
  if (isNamedText(name)) return 'text'
  if (/^[lr]h\.[a-z0-9]/i.test(name)) return 'surface'
  if (name === 'c,rfDC') return 'meg'
  const folder = basename(dirname(path)).toLowerCase()
  if (!ext && (folder.includes('dicom') || folder === 'dcm')) return 'dicom'
  return (await hasDicmPreamble(path, size)) ? 'dicom' : 'unknown'
}

async function hasDicmPreamble(path: string, size: number): Promise<boolean> {
  if (size < DICM_PREAMBLE_BYTES) return false
  try {
    const file = await open(path, 'r')
    try {
      const { bytesRead, buffer } = await file.read(
        Buffer.alloc(DICM_PREAMBLE_BYTES),
        0,
        DICM_PREAMBLE_BYTES,
        0,
      )
      return bytesRead === DICM_PREAMBLE_BYTES && buffer.toString('latin1', 128) === 'DICM'
    } finally {
      await file.close()
    }
  } catch {
    return false
  }
}

export async function directoryEntry(path: string, modifiedAt: Date): Promise<FileEntry> {
  const name = basename(path)
  const isCtf = name.toLowerCase().endsWith('.ds')
  return {
    path,
    name,
    ext: isCtf ? 'ds' : 'dir',
    size: isCtf ? await shallowDirSize(path) : 0,
    modifiedAt: timeOf(modifiedAt),
    kind: isCtf ? 'meg' : 'unknown',
    bids: parseBidsEntities(path),
    needsConversion: isCtf,
  }
}

async function shallowDirSize(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const files = entries.slice(0, CTF_MAX_ENTRIES).filter((entry) => entry.isFile())
  const sizes = await mapInGroups(
    files,
    async (entry) => (await statOrNull(join(folder, entry.name)))?.size ?? 0,
  )
  return sizes.reduce((sum, size) => sum + size, 0)
}

function timeOf(date: Date): string {
  return (Number.isFinite(date.getTime()) ? date : new Date(0)).toISOString()
}

/** The callback form: the promise form takes twice as long, which shows in a folder of 50,000 files. */
export function statOrNull(path: string): Promise<Stats | null> {
  return new Promise((resolve) => stat(path, (error, status) => resolve(error ? null : status)))
}

/** Asks the disk 128 questions at a time and keeps the answers in order. */
export async function mapInGroups<T, R>(items: T[], work: (item: T) => Promise<R>): Promise<R[]> {
  const results: R[] = []
  for (let i = 0; i < items.length; i += 128) {
    results.push(...(await Promise.all(items.slice(i, i + 128).map(work))))
  }
  return results
}
