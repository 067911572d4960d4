import { createHash } from 'node:crypto'
import { mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ModelPackageSource, ModelWeightFile } from '../../shared/models'
import { Refusal, t } from '../app'
import { nomeDoArquivo } from './definition'
import { insideModels, removeFolder } from './folders'
import { downloadPiece, provenDigest, wrongDigest, wrongSize } from './pieces'
import {
  extrairMembro,
  lerMembrosDoPacote,
  type ModelPackageMember,
  nomeDeMembroSeguro,
  outside,
} from './zip'

const MAX_NAME_LENGTH = 120

/**
 * Brings the files that come in one ZIP package into the folder, and answers the SHA-256 of each. They take their
 * places only when all are good. `progress` counts the package's bytes, then those unpacked; `name` hears what is
 * being worked on.
 */
export async function obterPacote(
  files: ModelWeightFile[],
  folder: string,
  signal: AbortSignal,
  progress: (done: number) => void,
  name: (piece: string) => void,
): Promise<string[]> {
  const source = files[0]!.pacote!
  const pacote = nomeDoPacote(source)
  const zip = insideModels(join(folder, nomeInternoDoPacote(source)))
  const unpacked = insideModels(join(folder, '.extracao'))
  // One that lies there was proven but not unpacked: the disk was full, or the process ended.
  if (!(await provenDigest(zip, source))) {
    const piece = { arquivo: pacote, address: source.url!, bytes: source.bytes, sha256: source.sha256 }
    await downloadPiece(piece, `${zip}.part`, signal, progress)
    await rename(`${zip}.part`, zip)
  }
  progress(source.bytes)
  try {
    const members = await lerMembrosDoPacote(zip, pacote)
    await removeFolder(unpacked)
    await mkdir(unpacked)
    const digests: string[] = []
    let done = source.bytes
    for (const file of files) {
      const arquivo = nomeDoArquivo(file)
      const member = memberOf(members, file, pacote)
      if (member.originais !== file.bytes) throw wrongSize(arquivo, file.bytes, member.originais)
      name(arquivo)
      const before = done
      const report = (written: number) => progress(before + written)
      const digest = await extrairMembro(zip, pacote, member, join(unpacked, arquivo), signal, report)
      if (file.sha256 && digest !== file.sha256) throw wrongDigest(arquivo)
      digests.push(digest)
      done += file.bytes
    }
    signal.throwIfAborted()
    for (const arquivo of files.map(nomeDoArquivo))
      await rename(join(unpacked, arquivo), join(folder, arquivo))
    await rm(zip)
    return digests
  } catch (error) {
    // A package that proved unusable is fetched afresh.
    if (error instanceof Refusal) await rm(zip, { force: true })
    throw error
  } finally {
    await removeFolder(unpacked).catch(() => {})
  }
}

/** The package's name for the user: the end of its address, as far as that can be read. */
export function nomeDoPacote({ url = '' }: ModelPackageSource): string {
  try {
    const last = new URL(url).pathname.split('/').findLast(Boolean)
    if (last) return decodeURIComponent(last).slice(0, MAX_NAME_LENGTH)
  } catch {
    // Then the address itself has to do.
  }
  return url.slice(0, MAX_NAME_LENGTH)
}

/** The same for the same address, so that a later attempt finds what an earlier one has left. */
function nomeInternoDoPacote({ url }: ModelPackageSource): string {
  const digest = createHash('sha256').update(new URL(url!).href).digest('hex')
  return `.pacote-${digest.slice(0, 16)}.zip`
}

function memberOf(
  members: Map<string, ModelPackageMember>,
  { path, pacote: source }: ModelWeightFile,
  pacote: string,
): ModelPackageMember {
  const asked = source?.membro ?? path
  const membro = nomeDeMembroSeguro(asked)
  if (membro === null) throw outside(pacote, asked)
  const member = members.get(membro)
  if (member) return member
  throw new Refusal('pacote-membro-ausente', t('erro.modelos.pacote_membro_ausente', { pacote, membro }))
}
