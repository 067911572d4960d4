import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { ENDINGS } from '../../../shared/files'
import { log } from '../../app'
import { statusOf } from './files'
import { MIN_FILE_BYTES } from './header'
import { sortInTurns } from './sort-in-turns'

/** A file that may be DICOM. */
export interface DicomCandidate {
  filePath: string
  size: number
  mtimeMs: number
}

export interface ScanLimits {
  maxFiles: number
  /** The chosen folder is the first level. */
  maxDepth: number
}

const LIMITS: ScanLimits = { maxFiles: 5000, maxDepth: 4 }
const STATUS_CONCURRENCY = 64

const IGNORED_EXTENSIONS = new Set(ENDINGS.neverDicom.map((ending) => `.${ending}`))

const byName = new Intl.Collator('pt-BR', { numeric: true, sensitivity: 'base' })

/** Files in the order in which they are read, as many as one scan takes. */
export interface Candidates {
  files: DicomCandidate[]
  truncated: boolean
}

/** The files of a folder, and then those of the folders in it. Links are left alone. */
export async function collectFromDir(folder: string, limits = LIMITS): Promise<Candidates> {
  const files: DicomCandidate[] = []
  await walk(folder, 1, files, limits)
  return upToLimit(files, limits)
}

/** A file, and then those beside it, linked ones too. */
export async function collectBeside(filePath: string): Promise<Candidates> {
  const chosen = basename(filePath)
  const folder = dirname(filePath)
  const others = (await readDirSafe(folder)).map((entry) => entry.name).filter((name) => name !== chosen)
  const files: DicomCandidate[] = []
  await describeAll(folder, [chosen, ...others], files, LIMITS)
  return upToLimit(files, LIMITS)
}

function upToLimit(files: DicomCandidate[], { maxFiles }: ScanLimits): Candidates {
  return { files: files.slice(0, maxFiles), truncated: files.length > maxFiles }
}

async function walk(
  folder: string,
  level: number,
  files: DicomCandidate[],
  limits: ScanLimits,
): Promise<void> {
  const entries = await readDirSafe(folder)
  const names = entries.filter((entry) => entry.isFile()).map((entry) => entry.name)
  await describeAll(folder, names, files, limits)
  if (level === limits.maxDepth) return
  for (const entry of entries) {
    if (files.length > limits.maxFiles) return
    if (entry.isDirectory()) await walk(join(folder, entry.name), level + 1, files, limits)
  }
}

/** Without hidden entries. A folder that can't be read counts as empty. */
async function readDirSafe(folder: string): Promise<Dirent[]> {
  try {
    const entries = await readdir(folder, { withFileTypes: true })
    const visible = entries.filter(({ name }) => !name.startsWith('.'))
    return await sortInTurns(visible, (a, b) => byName.compare(a.name, b.name))
  } catch (error) {
    log.warn('[dicom] pasta não pôde ser lida:', folder, error)
    return []
  }
}

/** Adds what may be DICOM, in the order of the names, until there is one more than a scan takes. */
async function describeAll(
  folder: string,
  names: string[],
  files: DicomCandidate[],
  { maxFiles }: ScanLimits,
): Promise<void> {
  const possible = names.filter((name) => !IGNORED_EXTENSIONS.has(extname(name).toLowerCase()))
  for (let i = 0; i < possible.length && files.length <= maxFiles; i += STATUS_CONCURRENCY) {
    const group = possible.slice(i, i + STATUS_CONCURRENCY)
    const described = await Promise.all(group.map((name) => describeCandidate(join(folder, name))))
    files.push(...described.filter((candidate) => candidate !== null))
  }
}

async function describeCandidate(filePath: string): Promise<DicomCandidate | null> {
  const status = await statusOf(filePath).catch(() => null)
  if (!status?.isFile() || status.size < MIN_FILE_BYTES) return null
  return { filePath, size: status.size, mtimeMs: status.mtimeMs }
}
