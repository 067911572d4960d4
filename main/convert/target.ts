import { createHash } from 'node:crypto'
import type { Stats } from 'node:fs'
import { open, readdir, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { ENDINGS } from '../../shared/files'
import { Refusal, readAt, safeResolve, t } from '../app'

const SIGNATURE_BYTES = 1024
/** As much as the reader looks through for the end of an NRRD header. */
const NRRD_HEADER_BYTES = 2 ** 20
const STATUS_AT_ONCE = 256

/** What is to be converted: a file, or the folder of a CTF recording. */
export interface Target {
  caminho: string
  nome: string
  /** Lower case, without the point. */
  ext: string
  diretorio: boolean
  tamanho: number
  mtimeMs: number
  assinatura: Signature | ''
  /** State of other files that hold part of the data; a change of them makes old results stale. */
  companions?: string
}

export async function resolverAlvo(path: unknown): Promise<Target> {
  const caminho = safeResolve(path)
  if (!caminho) throw new Refusal('caminho-invalido', t('erro.conversao.caminho'))
  const nome = basename(caminho)
  let status: Stats
  try {
    status = await stat(caminho)
  } catch {
    throw new Refusal('arquivo-inexistente', t('erro.conversao.ausente', { caminho }))
  }
  const ext = extensionOf(nome)
  if (status.isDirectory()) {
    const files = await filesDirectlyIn(caminho)
    return {
      caminho,
      nome,
      ext,
      diretorio: true,
      tamanho: files.reduce((sum, file) => sum + file.size, 0),
      mtimeMs: files.reduce((latest, file) => Math.max(latest, file.mtimeMs), status.mtimeMs),
      assinatura: '',
    }
  }
  if (!status.isFile()) {
    throw new Refusal('arquivo-invalido', t('erro.conversao.nao_e_arquivo', { nome }))
  }
  if (status.size === 0) throw new Refusal('arquivo-vazio', t('erro.conversao.vazio', { nome }))
  return {
    caminho,
    nome,
    ext,
    diretorio: false,
    tamanho: status.size,
    mtimeMs: status.mtimeMs,
    assinatura: await lerAssinatura(caminho),
    companions: await companionState(caminho, ext),
  }
}

export function extensionOf(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
}

async function filesDirectlyIn(folder: string): Promise<Stats[]> {
  const names = await readdir(folder).catch(() => [])
  const all = await Promise.all(names.map((name) => stat(join(folder, name)).catch(() => null)))
  return all.filter((file) => file?.isFile() === true) as Stats[]
}

/** Changes when a file in the same folder does. */
export async function stateBeside(path: string): Promise<string> {
  const names = await readdir(dirname(path)).catch(() => [])
  return stateOf(names.sort().map((name) => join(dirname(path), name)))
}

/** Changes when one of the files does. */
export async function stateOf(files: string[]): Promise<string> {
  const hash = createHash('sha256')
  for (let i = 0; i < files.length; i += STATUS_AT_ONCE) {
    const group = files.slice(i, i + STATUS_AT_ONCE)
    // A file that is gone meanwhile is the reader's to name.
    const states = await Promise.all(group.map((file) => stat(file).catch(() => null)))
    for (const state of states) if (!state?.isDirectory()) hash.update(`${state?.size}:${state?.mtimeMs}\n`)
  }
  return hash.digest('hex')
}

async function companionState(path: string, ext: string): Promise<string | undefined> {
  const companion = await companionOf(path, ext)
  const file = companion && (await stat(companion).catch(() => null))
  return file ? `${Math.round(file.mtimeMs)}:${file.size}` : undefined
}

const OTHER_HALF = new Map(Object.entries(ENDINGS.otherHalf))

async function companionOf(path: string, ext: string): Promise<string | undefined> {
  const partner = OTHER_HALF.get(ext)
  if (partner) return path.slice(0, -ext.length) + partner
  if (ext !== 'nhdr') return undefined
  const header = (await readHead(path, NRRD_HEADER_BYTES)).toString('latin1')
  const name = /^data ?file:(.*)$/im.exec(header)?.[1]?.trim()
  return name && resolve(dirname(path), name)
}

export type Signature =
  | 'hdf5'
  | 'gzip'
  | 'tiff'
  | 'netcdf'
  | 'matlab5'
  | 'nrrd'
  | 'ctf-res4'
  | 'gifti'
  | 'freesurfer-malha'
  | 'freesurfer-curv'
  | 'dicom'
  | 'mgh'
  | 'fiff'

async function lerAssinatura(path: string): Promise<Signature | ''> {
  return reconhecerAssinatura(await readHead(path, SIGNATURE_BYTES))
}

/** Empty when the file can't be read. */
async function readHead(path: string, length: number): Promise<Buffer> {
  try {
    const file = await open(path, 'r')
    try {
      return await readAt(file, 0, Buffer.alloc(length))
    } finally {
      await file.close()
    }
  } catch {
    return Buffer.alloc(0)
  }
}

export function reconhecerAssinatura(bytes: Buffer): Signature | '' {
  if (bytes.length < 8) return ''
  const start = bytes.toString('latin1', 0, 512)
  const tests: [Signature, boolean][] = [
    // The 128 bytes before its mark are free: some scanners put a TIFF header there.
    ['dicom', bytes.length >= 132 && bytes.toString('latin1', 128, 132) === 'DICM'],
    ['hdf5', start.startsWith('\x89HDF\r\n\x1a\n')],
    ['gzip', start.startsWith('\x1f\x8b')],
    ['tiff', /^(II[*+]\0|MM\0[*+])/.test(start)],
    ['netcdf', /^CDF[\x01\x02]/.test(start)],
    ['matlab5', start.startsWith('MATLAB 5.0 MAT-file')],
    ['nrrd', start.startsWith('NRRD000')],
    ['ctf-res4', start.startsWith('MEG4')],
    ['gifti', /<GIFTI/i.test(start)],
    ['freesurfer-malha', /^#!ascii/i.test(start)],
    ['freesurfer-malha', start.startsWith('\xff\xff\xfe')],
    ['freesurfer-curv', start.startsWith('\xff\xff\xff')],
    ['mgh', bytes.length >= 28 && bytes.readInt32BE(0) === 1],
    ['fiff', bytes.length >= 12 && bytes.readInt32BE(0) === 100 && bytes.readInt32BE(8) === 20],
  ]
  return tests.find(([, holds]) => holds)?.[0] ?? ''
}
