import { join } from 'node:path'
import type { TextKey } from '../../shared/i18n'
import type { ModelStatus } from '../../shared/models'
import type { IpcResult } from '../../shared/result'
import { dataOf, digestOf, diskReason, envelope, log, perHost, Refusal, t } from '../app'
import { accept, isRestricted } from './acceptance'
import { nomeDaLicenca } from './catalogue'
import { type ModelDefinition, nomeDoArquivo } from './definition'
import { baixarModelo } from './download'
import { besideDir, modelDir, removeFolder } from './folders'
import { installFrom } from './installation'
import { neighbours } from './neighbours'
import { absentStatus, emitir, estadoDe } from './status'
import { definicao, definicoes } from './table'

const tasks = perHost(() => ({
  /** The models whose folders something is at work on. */
  busy: new Set<string>(),
  downloads: new Map<string, { answer: Promise<IpcResult<ModelStatus>>; cancel: AbortController }>(),
}))

/** Of one model, or of all in the catalogue's order. */
export function statusModels(id?: string): Promise<IpcResult<ModelStatus[]>> {
  return envelope(async () => {
    const states: ModelStatus[] = []
    for (const definition of id === undefined ? definicoes() : [find(id)])
      states.push(await estadoDe(definition))
    return states
  })
}

/** Answers when the weights are here, after fetching them if need be. Who asks meanwhile gets the same answer. */
export function ensureModel(id: string): Promise<IpcResult<ModelStatus>> {
  const { downloads } = tasks()
  const running = downloads.get(id)
  if (running) return running.answer
  const cancel = new AbortController()
  const answer = alone(id, 'erro.modelos.em_andamento', (definition) => obter(definition, cancel.signal))
  downloads.set(id, { answer, cancel })
  return answer.finally(() => downloads.delete(id))
}

/** Answers when the download has ended. */
export function cancelModel(id: string): Promise<IpcResult<ModelStatus>> {
  return envelope(async () => {
    const definition = find(id)
    const running = tasks().downloads.get(id)
    if (running) {
      log.info(`[modelos] ${id}: cancelamento pedido pelo pesquisador.`)
      running.cancel.abort()
      await running.answer
    }
    return estadoDe(definition)
  })
}

export function acceptLicense(id: string): Promise<IpcResult<ModelStatus>> {
  return envelope(async () => {
    const definition = find(id)
    accept(definition)
    const status = await estadoDe(definition)
    emitir(status)
    return status
  })
}

export function removeModel(id: string): Promise<IpcResult> {
  return alone(id, 'erro.modelos.remocao_durante_download', async (definition) => {
    const blocked = neighbours.bloqueioDeRemocao(id)
    if (blocked) dataOf(blocked)
    try {
      for (const folder of [besideDir(id), modelDir(id)]) await removeFolder(folder)
    } catch (error) {
      if (error instanceof Refusal) throw error
      log.error(`[modelos] a remoção de ${id} falhou:`, error)
      throw new Refusal('remocao-falhou', t('erro.modelos.remocao_falhou', { detalhe: diskReason(error) }))
    }
    emitir(absentStatus(definition))
    log.info(`[modelos] ${id} removido de ${modelDir(id)}`)
    return null
  })
}

/** For weights that nobody serves: people make them, and name the folder where they lie. */
export function installLocalModel(id: string, folder: string): Promise<IpcResult<ModelStatus>> {
  return alone(id, 'erro.modelos.instalacao_durante_download', async (definition) => {
    if ((await estadoDe(definition)).state !== 'pronto') requireSource(definition)
    if (!exigeInstalacaoLocal(definition)) {
      throw new Refusal('origem-publica', t('erro.modelos.instalacao_local_desnecessaria', { id }))
    }
    await protectFrozen(definition)
    return installFrom(definition, folder)
  })
}

/** Works on a model's folder unless something else does; `busy` is the sentence for that. */
function alone<T>(
  id: string,
  busy: TextKey,
  work: (definition: ModelDefinition) => Promise<T>,
): Promise<IpcResult<T>> {
  return envelope(async () => {
    const definition = find(id)
    const { busy: models } = tasks()
    if (models.has(id)) throw new Refusal('em-andamento', t(busy))
    models.add(id)
    try {
      return await work(definition)
    } finally {
      models.delete(id)
    }
  })
}

async function obter(definition: ModelDefinition, signal: AbortSignal): Promise<ModelStatus> {
  const { id, arquivos } = definition
  const status = await estadoDe(definition)
  if (status.state === 'pronto') return status
  requireSource(definition)
  if (exigeInstalacaoLocal(definition)) {
    const names = arquivos.filter((file) => file.produzidoLocalmente).map(nomeDoArquivo)
    const values = { id, arquivos: names.join(', ') }
    throw new Refusal('exige-instalacao-local', t('erro.modelos.exige_instalacao_local', values))
  }
  await protectFrozen(definition)
  if (isRestricted(definition)) {
    const licenca = nomeDaLicenca(definition)
    log.info(
      `[modelos] ${id} sem aceite registrado para a licença ${licenca} — o download segue e a licença é gravada com o peso.`,
    )
  }
  return baixarModelo(definition, signal)
}

function exigeInstalacaoLocal({ arquivos }: ModelDefinition): boolean {
  return arquivos.some((file) => file.produzidoLocalmente)
}

function requireSource({ id, sourceUnknown }: ModelDefinition): void {
  if (sourceUnknown) throw new Refusal('sem-resumo', t('erro.modelos.fonte_desconhecida', { id }))
}

/** Weights that a project holds frozen are not replaced by others, whatever the catalogue lists now. */
async function protectFrozen({ id, arquivos }: ModelDefinition): Promise<void> {
  const blocked = neighbours.bloqueioDeRemocao(id)
  if (!blocked) return
  for (const { arquivo, sha256 } of neighbours.frozenDigests(id)) {
    const listed = arquivos.find((file) => nomeDoArquivo(file) === arquivo)
    if (listed?.sha256 === sha256) continue
    const found = await digestOf(join(modelDir(id), arquivo)).catch(() => null)
    const isKept = listed && !listed.sha256 && listed.bytes === found?.bytes
    if (found?.sha256 === sha256 && !isKept) dataOf(blocked)
  }
}

function find(id: string): ModelDefinition {
  const definition = definicao(id)
  if (definition) return definition
  throw new Refusal('desconhecido', t('erro.modelos.desconhecido', { id }))
}
