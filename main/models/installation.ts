/*
 * Installs a model from files that the user already has. Each file is first checked for name,
 * presence and size, then copied into the folder beside the model's and hashed on the way; terms
 * and records follow, and the swap comes last. A failure before the swap thus leaves the present
 * installation untouched, and the source is only read until then.
 */
import { createReadStream } from 'node:fs'
import { mkdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ModelStatus, ModelWeightFile } from '../../shared/models'
import { diskReason, isPathInside, log, Refusal, t } from '../app'
import { type ModelDefinition, nomeDoArquivo } from './definition'
import { besideDir, insideModels, modelDir, removeFolder, swapIn } from './folders'
import { textoDaLicenca } from './hub'
import { type ProvenWeight, writeRecords } from './provenance'
import { emitir, estadoDe, readyStatus } from './status'
import { writeHashed } from './write-hashed'

/**
 * Larger reads than the stream's default of 64 KiB mean fewer rounds over big weights.
 */
const PIECE_BYTES = 1024 * 1024

/**
 * Takes a model's weights from a folder of the user's, which may be the model's own. What is installed stays in use
 * until every file has been copied and proven.
 */
export async function installFrom(definition: ModelDefinition, source: string): Promise<ModelStatus> {
  const { id, arquivos } = definition
  // A path that can't be read gives null, and so the same refusal as a missing folder or a plain
  // file.
  if (!(await stat(source).catch(() => null))?.isDirectory()) {
    throw new Refusal('origem-ausente', t('erro.modelos.pasta_de_origem_ausente', { pasta: source }))
  }
  const folder = besideDir(id)
  // Called for its refusal alone: the swap will rename this folder, so a link leading elsewhere
  // must be found before the copying.
  insideModels(modelDir(id))
  // All of them, before gigabytes are copied for nothing.
  for (const file of arquivos) await checkSource(definition, file, source)
  try {
    // Leftovers of an earlier attempt would otherwise be swapped in along with the new files.
    await removeFolder(folder)
    await mkdir(folder, { recursive: true })
    const weights: ProvenWeight[] = []
    for (const file of arquivos) weights.push(await copyProven(file, source, folder))
    // This signal is never aborted; the request has its own time limit and gives null on failure,
    // so an installation without a network still succeeds.
    const terms = await textoDaLicenca(definition, new AbortController().signal)
    await writeRecords(definition, folder, { arquivos: weights, terms })
    // If the source is the model's own folder, it is moved away here, so the copies must be
    // finished.
    await swapIn(id)
  } catch (error) {
    // A failed clean-up is passed over so that the first error is the one reported.
    await removeFolder(folder).catch(() => {})
    // A refusal already carries a text for the user.
    if (error instanceof Refusal) throw error
    log.error(`[modelos] a instalação de ${id} falhou:`, error)
    // Worked out afresh, because an earlier installation may still be in place.
    emitir(await estadoDe(definition))
    const values = { detalhe: diskReason(error) }
    throw new Refusal('instalacao-falhou', t('erro.modelos.instalacao_local_falhou', values))
  }
  const status = readyStatus(definition)
  emitir(status)
  log.info(`[modelos] ${id} instalado de ${source}: ${arquivos.length} arquivo(s), resumo conferido um a um`)
  return status
}

async function checkSource({ id }: ModelDefinition, file: ModelWeightFile, pasta: string): Promise<void> {
  const arquivo = nomeDoArquivo(file)
  // Stricter than the table's check, which lets small pieces go without a digest: here it is what
  // proves the user's copy.
  if (!file.sha256) throw new Refusal('sem-resumo', t('erro.modelos.local_sem_resumo', { arquivo, id }))
  const path = join(pasta, arquivo)
  if (!isPathInside(path, pasta)) {
    throw new Refusal('destino-invalido', t('erro.modelos.destino_fora_da_pasta'))
  }
  const found = await stat(path).catch(() => null)
  // The size costs no reading, so a wrong file is mostly caught before the hashing.
  if (found?.isFile() && found.size === file.bytes) return
  const values = { arquivo, pasta, esperado: file.bytes, encontrado: found?.size ?? 0 }
  const key = found?.isFile() ? 'local_tamanho_diferente' : 'local_arquivo_ausente'
  throw new Refusal('arquivo-invalido', t(`erro.modelos.${key}`, values))
}

async function copyProven(file: ModelWeightFile, source: string, folder: string): Promise<ProvenWeight> {
  const arquivo = nomeDoArquivo(file)
  const origem = join(source, arquivo)
  const pieces = createReadStream(origem, { highWaterMark: PIECE_BYTES })
  const sha256 = await writeHashed(pieces, insideModels(join(folder, arquivo)))
  // The copy is hashed while it is written, so the source is read once. A copy that differs lies
  // only in the folder beside, which installFrom removes when this refusal reaches it.
  if (sha256 === file.sha256) return { arquivo, origem, bytes: file.bytes, sha256 }
  const values = { arquivo, esperado: file.sha256!, encontrado: sha256 }
  throw new Refusal('resumo-divergente', t('erro.modelos.local_resumo_diferente', values))
}
