import type { Dirent } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { isAbsolute, join, resolve } from 'node:path'
import { type IpcResult, messageOf } from '../../shared/result'
import { lista, trimmed } from '../../shared/values'
import type { BidsDataset, BidsSession, BidsSubject, FileEntry, TableData } from '../../shared/workspace'
import { codeOf, envelope, log, Refusal, readRegularFile, t } from '../app'
import { MODALITY_DIRS } from './bids-entities'
import { byName, classifyFile, IGNORED_NAMES, mapInGroups, statOrNull } from './classify'
import { readTable } from './table'
import { decodeText } from './text'

/** What a screen shows at once. */
const LIMITS: Limits = { files: 50_000, participants: 5000 }
const MAX_DEPTH = 8
/** Subjects, whose many small folders each take the disk's time to answer: 6,000 need a third of the time. */
const AT_ONCE = 8
const SUBJECT_RE = /^sub-[A-Za-z0-9]+$/
const SESSION_RE = /^ses-[A-Za-z0-9]+$/

interface Limits {
  files: number
  /** Rows of the participants table. */
  participants: number
}

interface Scan {
  maxFiles: number
  count: number
  /** The scan reached the most files and stopped there. */
  cut: boolean
  tooDeep: boolean
  /** There are files or folders that could not be read, or links that lead to folders or nowhere. */
  unread: boolean
  modalities: Set<string>
}

/** The participants, sessions and files of a BIDS folder, within limits. */
export function scanBids(path: string, limits = LIMITS): Promise<IpcResult<BidsDataset>> {
  return envelope(async () => scanFolder(await requireFolder(path), limits))
}

async function requireFolder(path: string): Promise<string> {
  const invalid = (sentence: string) => new Refusal('EINVAL', sentence)
  if (typeof path !== 'string' || !path.trim()) throw invalid(t('erro.bids.pasta_ausente'))
  if (path.includes('\0')) throw invalid(t('erro.bids.caminho_caracteres'))
  if (!isAbsolute(path)) throw invalid(t('erro.bids.caminho_relativo'))
  const root = resolve(path)
  const found = await stat(root).catch((error) => {
    throw new Refusal('ENOENT', t('erro.bids.abrir_pasta_falhou', { detalhe: reasonOf(error) }))
  })
  if (!found.isDirectory()) throw new Refusal('ENOTDIR', t('erro.bids.nao_e_pasta'))
  return root
}

async function scanFolder(root: string, limits: Limits): Promise<BidsDataset> {
  const started = performance.now()
  const entries = await visibleEntries(root).catch((error) => {
    throw new Refusal('EREAD', t('erro.bids.ler_pasta_falhou', { detalhe: reasonOf(error) }))
  })
  const subjects = foldersLike(entries, SUBJECT_RE)
  if (!(await isBidsRoot(root))) {
    if (subjects.length === 0) throw new Refusal('ENOTBIDS', t('erro.bids.nao_e_dataset'))
    log.warn('[bids] dataset sem dataset_description.json, varrendo mesmo assim:', root)
  }
  const scan: Scan = {
    maxFiles: limits.files,
    count: entries.filter((entry) => entry.isFile()).length,
    cut: false,
    tooDeep: false,
    unread: entries.some((entry) => entry.isSymbolicLink() && SUBJECT_RE.test(entry.name)),
    modalities: new Set(),
  }
  const dataset: BidsDataset = {
    rootPath: root,
    ...(await readDescription(root)),
    participantsTsv: await readParticipants(root, limits.participants),
    subjects: await scanSubjects(root, subjects, scan),
    modalities: [...scan.modalities].sort(byName.compare),
    fileCount: scan.count,
    ...(scan.cut || scan.tooDeep || scan.unread ? { truncated: true } : {}),
    ...(scan.cut ? { cut: true } : {}),
  }
  if (scan.cut) {
    log.warn(
      `[bids] varredura interrompida: limite de ${scan.maxFiles} arquivos atingido em ${root} — resultado parcial com ${scan.count} arquivos.`,
    )
  }
  if (scan.tooDeep) {
    log.warn(`[bids] pastas além da profundidade máxima de ${MAX_DEPTH} níveis foram ignoradas em ${root}`)
  }
  const modalities = dataset.modalities.join(', ') || 'nenhuma'
  const ms = Math.round(performance.now() - started)
  log.info(
    `[bids] varredura concluída ${root} sujeitos: ${subjects.length} arquivos: ${scan.count} modalidades: ${modalities} ${ms} ms`,
  )
  return dataset
}

function reasonOf(error: unknown): string {
  const code = codeOf(error)
  if (code === 'ENOENT') return t('erro.bids.motivo_pasta_ausente')
  if (code === 'EACCES' || code === 'EPERM') return t('erro.bids.motivo_sem_permissao')
  if (code === 'ENOTDIR') return t('erro.bids.nao_e_pasta')
  return messageOf(error)
}

async function visibleEntries(folder: string): Promise<Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  return entries.filter((entry) => !IGNORED_NAMES.has(entry.name.toLowerCase()))
}

function foldersLike(entries: Dirent[], pattern: RegExp): string[] {
  return entries
    .filter((entry) => entry.isDirectory() && pattern.test(entry.name))
    .map((entry) => entry.name)
    .sort(byName.compare)
}

async function isBidsRoot(folder: string): Promise<boolean> {
  return (await statOrNull(join(folder, 'dataset_description.json')))?.isFile() ?? false
}

async function readDescription(root: string): Promise<Pick<BidsDataset, 'name' | 'bidsVersion' | 'authors'>> {
  try {
    const text = decodeText(await readRegularFile(join(root, 'dataset_description.json')))
    const parsed = JSON.parse(text) as Record<string, unknown> | null
    if (typeof parsed !== 'object' || parsed === null) return {}
    const name = trimmed(parsed.Name)
    const version =
      typeof parsed.BIDSVersion === 'number' ? String(parsed.BIDSVersion) : trimmed(parsed.BIDSVersion)
    const authors = lista(parsed.Authors).map(trimmed).filter(Boolean)
    return {
      ...(name ? { name } : {}),
      ...(version ? { bidsVersion: version } : {}),
      ...(authors.length ? { authors } : {}),
    }
  } catch (error) {
    log.warn('[bids] dataset_description.json ausente ou inválido em', root, reasonOf(error))
    return {}
  }
}

async function readParticipants(root: string, maxRows: number): Promise<TableData | null> {
  for (const name of ['participants.tsv', 'participants.csv']) {
    const path = join(root, name)
    if (!(await statOrNull(path))?.isFile()) continue
    const table = await readTable(path, maxRows, true)
    if (table.ok) return table.data
    log.warn('[bids] falha ao ler', name, table.error)
  }
  return null
}

async function scanSubjects(root: string, names: string[], scan: Scan): Promise<BidsSubject[]> {
  const subjects: BidsSubject[] = []
  for (let i = 0; i < names.length && !scan.cut; i += AT_ONCE) {
    const group = names.slice(i, i + AT_ONCE)
    subjects.push(...(await Promise.all(group.map((name) => scanSubject(join(root, name), name, scan)))))
  }
  return subjects
}

async function scanSubject(folder: string, id: string, scan: Scan): Promise<BidsSubject> {
  const sessions: BidsSession[] = []
  const names = foldersLike(await visibleEntries(folder).catch(() => []), SESSION_RE)
  for (const name of names) {
    if (scan.cut) break
    sessions.push({ id: name, files: await collect(join(folder, name), 2, scan) })
  }
  const files = await collect(folder, 1, scan, SESSION_RE)
  if (files.length > 0 || sessions.length === 0) sessions.push({ id: null, files })
  return { id, sessions }
}

async function collect(folder: string, level: number, scan: Scan, skip?: RegExp): Promise<FileEntry[]> {
  const files: FileEntry[] = []
  await walk(folder, level, scan, files, skip)
  return files.sort((a, b) => byName.compare(a.name, b.name))
}

async function walk(
  folder: string,
  level: number,
  scan: Scan,
  files: FileEntry[],
  skip?: RegExp,
): Promise<void> {
  if (scan.cut) return
  if (level > MAX_DEPTH) {
    scan.tooDeep = true
    return
  }
  let entries: Dirent[]
  try {
    entries = await visibleEntries(folder)
  } catch (error) {
    log.warn('[bids] não foi possível ler a pasta', folder, reasonOf(error))
    scan.unread = true
    return
  }

  const candidates = entries.filter((entry) => entry.isFile() || entry.isSymbolicLink())
  const found = await mapInGroups(candidates, (entry) => fileAt(join(folder, entry.name)))
  for (const file of found) {
    if (!file) {
      scan.unread = true
      continue
    }
    if (scan.count >= scan.maxFiles) {
      scan.cut = true
      return
    }
    scan.count++
    files.push(file)
  }

  const folders = entries
    .filter((entry) => entry.isDirectory() && !skip?.test(entry.name))
    .map((entry) => entry.name)
  for (const name of folders.sort(byName.compare)) {
    if (scan.cut) return
    if (MODALITY_DIRS.has(name.toLowerCase())) scan.modalities.add(name.toLowerCase())
    await walk(join(folder, name), level + 1, scan, files, skip)
  }
}

/** Links to files count, links to folders don't: a loop of them can't trap the scan. */
async function fileAt(path: string): Promise<FileEntry | null> {
  const status = await statOrNull(path)
  return status?.isFile() ? classifyFile(path, status.size, status.mtime) : null
}
