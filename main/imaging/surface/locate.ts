import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { dataOf, Refusal, safeResolve, t } from '../../app'
import { convertFile } from '../../convert'
import { ARQUIVO_MALHA, lerManifesto, type SurfaceManifest } from './manifest'

export interface MeshLocation {
  /** Where the blocks are. */
  folder: string
  /** What was asked for. */
  path: string
  /** The file that was converted, when there is one. */
  source?: string
  manifest: SurfaceManifest
}

/** Finds a mesh in our own form, converting files of other formats into it. */
export async function localizarMalha(
  filePath: unknown,
  readerOptions: Record<string, unknown> = {},
): Promise<MeshLocation> {
  const path = safeResolve(filePath)
  if (!path) throw new Refusal('caminho-invalido', t('erro.superficie.caminho_invalido'))
  const direct = await manifestoDireto(path)
  if (direct) return { folder: dirname(direct), path, manifest: await lerManifesto(direct) }

  const hasOptions = Object.keys(readerOptions).length > 0
  const converted = await (hasOptions
    ? convertFile(path, { opcoes: readerOptions, superficie: true })
    : convertFile(path))
  const { kind, path: principal } = dataOf(converted)
  if (kind !== 'surface') {
    const detalhes = { arquivo: basename(path), tipo: kind }
    throw new Refusal('tipo-inesperado', t('erro.superficie.tipo_inesperado', detalhes))
  }
  return { folder: dirname(principal), path, source: path, manifest: await lerManifesto(principal) }
}

async function manifestoDireto(path: string): Promise<string | null> {
  const isFile = async (candidate: string) => (await stat(candidate).catch(() => null))?.isFile() === true
  if (basename(path).toLowerCase() === ARQUIVO_MALHA && (await isFile(path))) return path
  const inside = join(path, ARQUIVO_MALHA)
  return (await isFile(inside)) ? inside : null
}
