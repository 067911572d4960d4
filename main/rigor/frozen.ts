import { join } from 'node:path'
import { failure, type IpcFailure, type IpcResult } from '../../shared/result'
import type { FreezeCheckResult, FrozenWeightEntry } from '../../shared/rigor'
import { textoDe } from '../../shared/values'
import {
  createStore,
  createTurns,
  digestOf,
  envelope,
  type FileDigest,
  log,
  modelsDir,
  Refusal,
  t,
} from '../app'
import { definicao, type ModelDefinition, nomeDoArquivo } from '../models'
import { tamanhoDe } from './content'
import { exigirProjeto } from './values'

/** By path, what is being read: several questions about one file cost one reading, and the disk reads one file at a time. */
const digests = new Map<string, Promise<FileDigest>>()
const inTurn = createTurns()

function currentDigest(path: string): Promise<FileDigest> {
  const asked = digests.get(path) ?? inTurn(() => digestOf(path)).finally(() => digests.delete(path))
  digests.set(path, asked)
  return asked
}

const store = createStore<{ projetos: Record<string, FrozenWeightEntry[]> }>('pesos-congelados.json', {
  projetos: {},
})

/** What people call a project: its id, until the workspace says more at start-up. */
export let nomeDoProjeto = (id: string): string => id

export function nomearProjetos(nome: typeof nomeDoProjeto): void {
  nomeDoProjeto = nome
}

export function listarCongelados(projeto: unknown): Promise<IpcResult<FrozenWeightEntry[]>> {
  return envelope(() => [...congeladosDe(exigirProjeto(projeto))])
}

function congeladosDe(projeto: string): FrozenWeightEntry[] {
  return store.get().projetos[projeto] ?? []
}

/** Records a model's weights as they are now; from then on the project accepts no others. */
export function congelarPeso(projeto: unknown, modelo: unknown): Promise<IpcResult<FrozenWeightEntry[]>> {
  return envelope(async () => {
    const id = exigirProjeto(projeto)
    const { id: modelId, arquivos } = exigirModelo(modelo)
    const congeladoEm = new Date().toISOString()
    const entries: FrozenWeightEntry[] = []
    for (const arquivo of arquivos.map(nomeDoArquivo)) {
      const path = join(pastaDoModelo(modelId), arquivo)
      if ((await tamanhoDe(path)) < 0) {
        throw new Refusal('peso-ausente', t('erro.rigor.peso_ausente', { id: modelId, arquivo }))
      }
      entries.push({ modelId, arquivo, ...(await currentDigest(path)), congeladoEm })
    }
    const all = replace(id, (others) => [...others.filter((one) => one.modelId !== modelId), ...entries])
    log.info(`[rigor] ${modelId} congelado no projeto ${id}:`, entries.length, 'arquivo(s)')
    return all
  })
}

/** Without a model, all of the project's are free again. */
export function limparCongelamento(
  projeto: unknown,
  modelo?: unknown,
): Promise<IpcResult<FrozenWeightEntry[]>> {
  return envelope(() => {
    const id = exigirProjeto(projeto)
    const modelId = textoDe(modelo)
    return replace(id, (entries) => (modelId ? entries.filter((one) => one.modelId !== modelId) : []))
  })
}

function replace(
  projeto: string,
  next: (entries: FrozenWeightEntry[]) => FrozenWeightEntry[],
): FrozenWeightEntry[] {
  const { [projeto]: entries = [], ...others } = store.get().projetos
  const changed = next(entries)
  store.set({ projetos: changed.length > 0 ? { ...others, [projeto]: changed } : others })
  return [...changed]
}

/** Names the first frozen file that is gone or holds something else. */
export function conferirCongelamento(
  projeto: unknown,
  modelo: unknown,
): Promise<IpcResult<FreezeCheckResult>> {
  return envelope(async () => {
    const id = exigirProjeto(projeto)
    const { id: modelId } = exigirModelo(modelo)
    for (const { arquivo, sha256: esperado } of congeladosDe(id).filter((one) => one.modelId === modelId)) {
      const path = join(pastaDoModelo(modelId), arquivo)
      const encontrado = (await tamanhoDe(path)) < 0 ? '' : (await currentDigest(path)).sha256
      if (encontrado !== esperado) return { ok: false, modelId, arquivo, esperado, encontrado }
    }
    return { ok: true, modelId }
  })
}

/** The projects that hold a model frozen. */
export function pesoEstaCongelado(modelo: unknown): { congelado: boolean; projetos: string[] } {
  const projetos = Object.entries(store.get().projetos)
    .filter(([, entries]) => entries.some(({ modelId }) => modelId === textoDe(modelo)))
    .map(([projeto]) => projeto)
  return { congelado: projetos.length > 0, projetos }
}

/** The digests by which a model's files are frozen in any project. */
export function resumosCongelados(modelo: string): { arquivo: string; sha256: string }[] {
  return Object.values(store.get().projetos)
    .flat()
    .filter(({ modelId }) => modelId === modelo)
}

/** Why a model can't be removed from the machine; null when it can. */
export function bloqueioDeRemocao(modelo: unknown): IpcFailure | null {
  const { congelado, projetos } = pesoEstaCongelado(modelo)
  if (!congelado) return null
  const valores = { id: textoDe(modelo), projetos: projetos.map(nomeDoProjeto).join(', ') }
  return failure('peso-congelado', t('erro.rigor.peso_congelado', valores))
}

export function exigirModelo(modelo: unknown): ModelDefinition {
  const definition = definicao(textoDe(modelo))
  if (definition) return definition
  throw new Refusal('desconhecido', t('erro.rigor.modelo_desconhecido', { id: textoDe(modelo) }))
}

export function pastaDoModelo(id: string): string {
  return join(modelsDir(), id)
}
