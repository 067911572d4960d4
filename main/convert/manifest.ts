import { readFile, stat } from 'node:fs/promises'
import { isAbsolute, join, resolve } from 'node:path'
import type { ConversionResult, ConvertedKind } from '../../shared/convert'
import { messageOf } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import { isPathInside, Refusal } from '../app'

export const MANIFEST_FILE = 'conversao.json'
const MAX_MANIFEST_BYTES = 8 * 1024 * 1024
const MAX_NOTES = 200
export const MAX_TEXT = 2000
const KINDS: ConvertedKind[] = ['nifti', 'signal', 'surface', 'raster', 'table']

const invalid = (sentence: string) => new Refusal('manifesto-invalido', sentence)

/** What a reader left in its output folder. */
export async function lerResultado(folder: string, cached: boolean): Promise<ConversionResult> {
  const manifest = await lerManifesto(join(folder, MANIFEST_FILE))
  const kind = KINDS.find((known) => known === manifest.kind)
  if (!kind) {
    throw invalid(
      `O manifesto da conversão declara um tipo inválido ("${manifest.kind}"). Tipos aceitos: nifti, signal, surface, raster e table.`,
    )
  }
  const arquivos = relativeFiles(manifest.files)
  const principal = arquivos.principal
  if (!principal) throw invalid('O manifesto da conversão não indica o arquivo principal (files.principal).')
  const path = resolve(folder, principal)
  if (!isPathInside(path, folder)) {
    throw invalid('O manifesto da conversão aponta para fora da pasta de saída.')
  }
  if (!(await stat(path).catch(() => null))?.isFile()) {
    throw new Refusal(
      'conversao-incompleta',
      `O arquivo principal da conversão ("${principal}") não foi gerado.`,
    )
  }
  return {
    path,
    kind,
    sourceFormat: textOf(manifest.sourceFormat) || 'formato não informado',
    reader: textOf(manifest.reader) || 'leitor não informado',
    notes: notesOf(manifest.notes),
    cached,
    meta: { ...(isRecord(manifest.meta) ? manifest.meta : {}), saidaDir: folder, arquivos },
  }
}

async function lerManifesto(path: string): Promise<Record<string, unknown>> {
  const missing = () => {
    throw new Refusal('manifesto-ausente', 'A conversão ainda não foi gerada para este arquivo.')
  }
  const file = await stat(path).catch(missing)
  if (!file.isFile()) throw invalid('O manifesto da conversão não é um arquivo.')
  if (file.size > MAX_MANIFEST_BYTES) throw invalid('O manifesto da conversão é grande demais.')
  const text = await readFile(path, 'utf8').catch(missing)
  let parsed: unknown
  try {
    parsed = JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch (error) {
    throw invalid(`O manifesto da conversão está ilegível: ${messageOf(error)}`)
  }
  if (!isRecord(parsed)) throw invalid('O manifesto da conversão não é um objeto JSON.')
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
