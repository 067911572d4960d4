import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { type IpcResult, messageOf } from '../../shared/result'
import type { PackagedFile, ProvenanceManifest, ProvenancePackage } from '../../shared/rigor'
import { textoDe } from '../../shared/values'
import { currentHost, digestOf, diskReason, envelope, log, paths, Refusal, requireAnswers, t } from '../app'
import { tamanhoDe } from './content'
import { montarDocumento } from './document'
import { json, type Member, type PackageContent, reunirDaExecucao, reunirDoProjeto } from './package-content'
import type { SourceNames } from './source-names'
import { requireProject } from './values'
import { EscritorZip, piecesOf } from './zip'

const PASTA_PACOTES = 'proveniencia'
const ARQUIVO_MANIFESTO = 'manifesto.json'
const ARQUIVO_DOCUMENTO = 'PROVENIENCIA.md'
const PARTIAL = '.zip.part'

/** Packs whatever is needed to audit a run, or the weights of a project. */
export function montarPacote(escopo: unknown, alvo: unknown): Promise<IpcResult<ProvenancePackage>> {
  return envelope(
    async () => {
      const scope = textoDe(escopo)
      if (scope !== 'job' && scope !== 'projeto') {
        throw new Refusal('escopo-invalido', t('erro.rigor.escopo_invalido'))
      }
      const id = textoDe(alvo)
      if (!id) throw new Refusal('id-invalido', t('erro.rigor.identificador_invalido'))
      const content = await (scope === 'job' ? reunirDaExecucao(id) : reunirDoProjeto(requireProject(id)))
      return escreverPacote(scope, id, content)
    },
    (error) => {
      log.error('[rigor] o pacote falhou:', messageOf(error))
      return new Refusal('pacote-falhou', t('erro.rigor.pacote_falhou', { detalhe: diskReason(error) }))
    },
  )
}

async function escreverPacote(
  escopo: ProvenanceManifest['escopo'],
  id: string,
  content: PackageContent,
): Promise<ProvenancePackage> {
  const { members, modelos, motores, names, ambiente, execucao } = content
  const hide = <T>(value: T): T => names?.hideIn(value) ?? value
  const folder = join(paths.workspaceDir(), PASTA_PACOTES)
  await requireAnswers(folder)
  await mkdir(folder, { recursive: true })
  await removeLeftovers(folder)
  const name = `${escopo}-${cleanName(id)}-${timestamp()}`
  const partial = join(folder, name + PARTIAL)
  const path = join(folder, `${name}.zip`)
  inProgress.add(partial)
  const zip = new EscritorZip(partial)
  try {
    const entradas: PackagedFile[] = []
    const left = [...content.omitidos]
    for (const member of members) {
      // Outputs may be more than an archive holds; all else is small.
      if ('path' in member && !zip.fits(await tamanhoDe(member.path))) {
        const digest = await digestOf(member.path)
        left.push({ arquivo: member.nome.replace(/^saida\//, ''), caminho: member.path, ...digest })
      } else entradas.push(await pack(zip, member, names))
    }
    const omitidos = hide(left)
    const ressalvas = hide(content.ressalvas)
    if (omitidos.length > 0) entradas.push(await pack(zip, json('omitidos.json', { arquivos: omitidos })))
    const manifesto: ProvenanceManifest = {
      escopo,
      id,
      criadoEm: new Date().toISOString(),
      appVersao: currentHost().facts().appVersion,
      entradas,
      modelos,
      motores,
      ...(omitidos.length > 0 && { omitidos }),
      ...(ressalvas.length > 0 && { ressalvas }),
    }
    const document = montarDocumento(manifesto, hide({ ambiente, execucao, entradas: content.entradas }))
    entradas.push(await pack(zip, { nome: ARQUIVO_DOCUMENTO, bytes: Buffer.from(document) }))
    await pack(zip, json(ARQUIVO_MANIFESTO, manifesto))
    await zip.fechar()
    await rename(partial, path)
    log.info('[rigor] pacote gravado:', path, `(${entradas.length + 1} arquivos)`)
    return { path, manifesto }
  } catch (error) {
    await zip.destruir()
    await rm(partial, { force: true }).catch(() => {})
    throw error
  } finally {
    inProgress.delete(partial)
  }
}

/** Its digest is taken from the very bytes that are packed. */
async function pack(
  zip: EscritorZip,
  member: Member,
  names: SourceNames | null = null,
): Promise<PackagedFile> {
  const hash = createHash('sha256')
  let bytes = 0
  const whole = 'path' in member ? piecesOf(member.path) : [member.bytes]
  const pieces = names ? names.hideInPieces(whole) : whole
  async function* hashed() {
    for await (const piece of pieces) {
      hash.update(piece)
      bytes += piece.length
      yield piece
    }
  }
  await zip.acrescentar(member.nome, hashed())
  return { arquivo: member.nome, sha256: hash.digest('hex'), bytes }
}

const inProgress = new Set<string>()

process.on('exit', () => {
  for (const partial of inProgress) rmSync(partial, { force: true })
})

/** What a crash may have left. */
async function removeLeftovers(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (name.endsWith(PARTIAL) && !inProgress.has(path)) await rm(path, { force: true }).catch(() => {})
  }
}

function cleanName(id: string): string {
  return id.replace(/[^A-Za-z0-9_-]+/g, '-').slice(0, 60)
}

/** The time as a file name can hold it. */
function timestamp(): string {
  return new Date().toISOString().replace(/[:.]/g, '-').replace(/Z$/, '')
}
