/*
 * Downloads a model unit by unit, a unit being a single file or a package with its files, and
 * reports progress on the way. Files already present and proven are taken over; the others are
 * fetched. Records are written only after the last unit, and where an installation must be
 * preserved the work happens in a folder beside it that is swapped in at the end. The abort signal
 * runs through all of it and decides whether a failure is reported as a cancellation.
 */
import { constants } from 'node:fs'
import { copyFile, link, mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ModelPackageSource, ModelStatus, ModelWeightFile } from '../../shared/models'
import { codeOf, log, Refusal, t } from '../app'
import { bytesTotais, type ModelDefinition, nomeDoArquivo } from './definition'
import { besideDir, insideModels, modelDir, removeFolder, swapIn } from './folders'
import { fileAddress, revisaoDoRepositorio, textoDaLicenca } from './hub'
import { neighbours } from './neighbours'
import { nomeDoPacote, obterPacote } from './packages'
import { downloadPiece, provenDigest, reasonOf } from './pieces'
import { Progress } from './progress'
import { lerProcedencia, type ProvenWeight, writeRecords } from './provenance'
import { absentStatus, emitir, progresso, readyStatus } from './status'

/**
 * The code of the refusal after a cancellation, which sets it apart from a failed download.
 */
export const COD_CANCELADO = 'cancelado'

/** Fetched as one piece: a file, or the package that several come in. */
interface Unit {
  /**
   * In the table's order, which the digests of the unit follow too. Without a package there is
   * exactly one.
   */
  arquivos: ModelWeightFile[]
  pacote?: ModelPackageSource
}

/**
 * Brings a model's weights here and proves them. After a failure, what was finished stays and the next attempt goes
 * on; a cancellation leaves nothing.
 */
export async function baixarModelo(definition: ModelDefinition, signal: AbortSignal): Promise<ModelStatus> {
  const { id } = definition
  const progress = new Progress(id, bytesTotais(definition))
  // Registered before the first wait, so the download is visible as running from the start.
  progresso().set(id, progress.status)
  try {
    progress.publish()
    await fetchAll(definition, signal, progress)
    const status = readyStatus(definition)
    progresso().delete(id)
    emitir(status)
    log.info(`[modelos] ${id} pronto em ${status.path} (${status.bytesTotal} bytes)`)
    return status
  } catch (error) {
    progresso().delete(id)
    // The signal decides, not the error: an abort can surface as different errors, depending on
    // what was waiting at the time.
    if (signal.aborted) {
      await descartarPasta(id)
      emitir(absentStatus(definition))
      log.info(`[modelos] ${id}: download cancelado; a pasta foi devolvida ao disco.`)
      throw new Refusal(COD_CANCELADO, t('erro.modelos.cancelado'))
    }
    const detalhe = reasonOf(error)
    const { bytesProntos } = progress.status
    // The status of an absent model, overlaid with the bytes that were ready when it failed.
    emitir({ ...absentStatus(definition), state: 'erro', bytesProntos, error: detalhe })
    log.error(`[modelos] download de ${id} falhou:`, error)
    // A code that the error brings along is kept, as it says more than the general one.
    throw new Refusal(codeOf(error) ?? 'download-falhou', t('erro.modelos.download_falhou', { detalhe }))
  }
}

async function fetchAll(definition: ModelDefinition, signal: AbortSignal, progress: Progress): Promise<void> {
  const { id } = definition
  // An older installation stays whole until the new one is, and so does what a project relies on.
  const isInUse = (await lerProcedencia(id)) || neighbours.frozenDigests(id).length > 0
  // With nothing to preserve, the files go straight into the model's folder. Either way the folder
  // stays after a failure, and takeFinished finds there what is done.
  const folder = insideModels(isInUse ? besideDir(id) : modelDir(id))
  await mkdir(folder, { recursive: true })
  // A null revision doesn't stop the download; it is just recorded as such.
  const commit = await revisaoDoRepositorio(definition, signal)

  const weights: ProvenWeight[] = []
  const units = unidadesDe(definition)
  for (const [i, unit] of units.entries()) {
    // takeFinished gets no signal, so a cancellation during its reading is noticed here, before
    // the next unit.
    signal.throwIfAborted()
    progress.begin(nameOf(unit), i + 1, units.length, unit.arquivos)
    // A unit is taken whole or fetched whole: one wrong file of a package means fetching the
    // package again.
    const digests =
      (await takeFinished(unit, folder, modelDir(id))) ??
      (await fetchUnit(definition, unit, folder, signal, progress))
    // Digests are matched to files by position, so both ways of getting them must keep the order
    // of unit.arquivos.
    weights.push(...unit.arquivos.map((file, i) => weightOf(definition, file, digests[i]!)))
    progress.complete()
  }
  progress.end()
  signal.throwIfAborted()
  const terms = await textoDaLicenca(definition, signal)
  // textoDaLicenca answers an abort with null instead of throwing. Without this second look, a
  // download cancelled at that moment would still be recorded and swapped in.
  signal.throwIfAborted()
  // The records go in before the swap, so that the folder is complete when it takes its place.
  await writeRecords(definition, folder, { arquivos: weights, terms, commit })
  if (isInUse) await swapIn(id)
}

/**
 * Groups by package address, in order of first appearance: files A and C from one package with a
 * single B between them give [A, C] and [B].
 */
function unidadesDe({ arquivos }: ModelDefinition): Unit[] {
  const units: Unit[] = []
  for (const file of arquivos) {
    const { pacote } = file
    const shared = pacote && units.find((unit) => unit.pacote?.url === pacote.url)
    if (shared) shared.arquivos.push(file)
    else units.push({ arquivos: [file], pacote })
  }
  return units
}

function nameOf({ arquivos, pacote }: Unit): string {
  return pacote ? nomeDoPacote(pacote) : nomeDoArquivo(arquivos[0]!)
}

/** The digests of files that an earlier attempt or installation has left, when all of them are right. */
async function takeFinished({ arquivos }: Unit, folder: string, installed: string): Promise<string[] | null> {
  const digests: string[] = []
  for (const file of arquivos) {
    const name = nomeDoArquivo(file)
    const destination = insideModels(join(folder, name))
    let digest = await provenDigest(destination, file)
    // Only while working beside an installation: a file that is still right there is linked over
    // rather than downloaded again.
    if (!digest && folder !== installed) {
      digest = await provenDigest(join(installed, name), file)
      if (digest) await linkOrCopy(join(installed, name), destination)
    }
    if (!digest) return null
    digests.push(digest)
  }
  return digests
}

async function fetchUnit(
  definition: ModelDefinition,
  unit: Unit,
  folder: string,
  signal: AbortSignal,
  progress: Progress,
): Promise<string[]> {
  const { arquivos, pacote } = unit
  if (pacote) {
    // Measured against the package's own size, since what travels differs from the sum of the
    // unpacked files.
    const report = (done: number) => progress.reportShare(done, pacote.bytes)
    return obterPacote(arquivos, folder, signal, report, (name) => progress.rename(name))
  }
  // unidadesDe puts exactly one file into a unit without a package.
  const [file] = arquivos as [ModelWeightFile]
  const { bytes, sha256 } = file
  const arquivo = nomeDoArquivo(file)
  const destination = insideModels(join(folder, arquivo))
  const piece = { arquivo, address: fileAddress(definition, file), bytes, sha256 }
  // The final name is given only once the digest has come back, so an interrupted transfer leaves
  // a `.part` and never a half file under the real name.
  const part = insideModels(`${destination}.part`)
  const digest = await downloadPiece(piece, part, signal, (received) => progress.report(received))
  await rename(part, destination)
  return [digest]
}

/**
 * The digest is that of the file itself. For a file from a package, the package's address, member
 * and declared digest are noted as well, so the origin can be told later.
 */
function weightOf(definition: ModelDefinition, file: ModelWeightFile, sha256: string): ProvenWeight {
  const { bytes, path, pacote } = file
  const arquivo = nomeDoArquivo(file)
  if (!pacote) return { arquivo, origem: fileAddress(definition, file), bytes, sha256 }
  const url = pacote.url!
  const source = { url, membro: pacote.membro ?? path, ...(pacote.sha256 && { sha256: pacote.sha256 }) }
  return { arquivo, origem: url, bytes, sha256, pacote: source }
}

/** Some disks know no links. */
async function linkOrCopy(source: string, destination: string): Promise<void> {
  // A link can't be made over an existing file, and a wrong one may be lying there.
  await rm(destination, { force: true })
  // The flag asks for a copy that shares blocks with the source and falls back to an ordinary one
  // where the disk can't do that.
  await link(source, destination).catch(() => copyFile(source, destination, constants.COPYFILE_FICLONE))
}

async function descartarPasta(id: string): Promise<void> {
  // While a project holds the model frozen, its own folder is left alone and only the one beside
  // it goes.
  const isFrozen = neighbours.frozenDigests(id).length > 0
  for (const folder of isFrozen ? [besideDir(id)] : [besideDir(id), modelDir(id)]) {
    await removeFolder(folder).catch((error) =>
      log.warn(`[modelos] restou material de ${id} em ${folder}:`, error),
    )
  }
}
