import { readFile, stat } from 'node:fs/promises'
import { isAbsolute, join, resolve } from 'node:path'
import type { ConversionResult, ConvertedKind } from '../../shared/convert'
import { isRecord, trimmed } from '../../shared/values'
import { fileReasonOf, isPathInside, Refusal, t } from '../app'
import { type Reader, readerName } from './readers'

export const MANIFEST_FILE = 'conversao.json'
const MAX_MANIFEST_BYTES = 8 * 1024 * 1024
const MAX_NOTES = 200
export const MAX_TEXT = 2000
const KINDS: ConvertedKind[] = ['nifti', 'signal', 'surface', 'raster', 'table']

const invalid = (sentence: string) => new Refusal('manifesto-invalido', sentence)

/** What a reader left in its output folder. */
export async function lerResultado(
  folder: string,
  reader: Reader,
  cached: boolean,
): Promise<ConversionResult> {
  const manifest = await lerManifesto(join(folder, MANIFEST_FILE))
  const kind = KINDS.find((known) => known === manifest.kind)
  if (!kind) {
    throw invalid(t('erro.conversao.manifesto_tipo', { tipo: String(manifest.kind) }))
  }
  const arquivos = relativeFiles(manifest.files)
  const principal = arquivos.principal
  if (!principal) throw invalid(t('erro.conversao.manifesto_sem_principal'))
  const path = resolve(folder, principal)
  if (!isPathInside(path, folder)) {
    throw invalid(t('erro.conversao.manifesto_fora'))
  }
  if (!(await stat(path).catch(() => null))?.isFile()) {
    throw new Refusal('conversao-incompleta', t('erro.conversao.incompleta', { nome: principal }))
  }
  return {
    path,
    kind,
    sourceFormat: textOf(manifest.sourceFormat) || t('conversao.sem_formato'),
    reader: readerName(reader),
    notes: [...shownOn(manifest.meta), ...notesOf(manifest.notes)],
    cached,
    meta: { ...(isRecord(manifest.meta) ? manifest.meta : {}), saidaDir: folder, arquivos },
  }
}

/** A map alone has no shape, and is shown on a surface from its own folder. */
function shownOn(meta: unknown): string[] {
  if (!isRecord(meta) || !textOf(meta.superficie)) return []
  return [t('conversao.mapa_sobre', { mapa: textOf(meta.mapa), superficie: textOf(meta.superficie) })]
}

async function lerManifesto(path: string): Promise<Record<string, unknown>> {
  const missing = () => {
    throw new Refusal('manifesto-ausente', t('erro.conversao.nao_gerada'))
  }
  const file = await stat(path).catch(missing)
  if (!file.isFile()) throw invalid(t('erro.conversao.manifesto_nao_e_arquivo'))
  if (file.size > MAX_MANIFEST_BYTES) throw invalid(t('erro.conversao.manifesto_grande'))
  const text = await readFile(path, 'utf8').catch(missing)
  let parsed: unknown
  try {
    parsed = JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch (error) {
    throw invalid(t('erro.conversao.manifesto_ilegivel', { detalhe: fileReasonOf(error) }))
  }
  if (!isRecord(parsed)) throw invalid(t('erro.conversao.manifesto_nao_e_objeto'))
  return parsed
}

/** Roles and their files; a path that could leave the output folder is dropped. */
function relativeFiles(files: unknown): Record<string, string> {
  const entries = Object.entries(isRecord(files) ? files : {})
    .map(([role, path]): [string, string] => [role, trimmed(path)])
    .filter(([, path]) => path && !isAbsolute(path) && !path.split(/[/\\]/).includes('..'))
  return Object.fromEntries(entries)
}

export function textOf(value: unknown): string {
  return trimmed(value).slice(0, MAX_TEXT)
}

function notesOf(notes: unknown): string[] {
  const list = Array.isArray(notes) ? notes : [notes]
  return list.map(textOf).filter(Boolean).slice(0, MAX_NOTES)
}
