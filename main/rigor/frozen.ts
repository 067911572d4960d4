import { dirname, join } from 'node:path'
import { failure, type IpcFailure, type IpcResult } from '../../shared/result'
import type { FreezeCheckResult, FrozenWeightEntry } from '../../shared/rigor'
import { textoDe } from '../../shared/values'
import {
  createStore,
  currentDigest,
  envelope,
  isPathInside,
  log,
  modelsDir,
  Refusal,
  readDigest,
  t,
} from '../app'
import { definicao, type ModelDefinition, nomeDoArquivo } from '../models'
import type { FrozenWeight } from '../r'
import { tamanhoDe } from './content'
import { originsOf } from './origins'
import { requireProject, writeFailed } from './values'

const store = createStore<{ projetos: Record<string, FrozenWeightEntry[]> }>('pesos-congelados.json', {
  projetos: {},
})

type FindProject = (id: string) => { name: string; rootPath: string } | undefined

let findProject: FindProject = () => undefined

/** Called at start-up, by whoever keeps the projects. */
export function findProjectsWith(find: FindProject): void {
  findProject = find
}

/** What people call a project; its id when it is gone. */
export function projectName(id: string): string {
  return findProject(id)?.name ?? id
}

export function listarCongelados(projeto: unknown): Promise<IpcResult<FrozenWeightEntry[]>> {
  return envelope(() => [...frozenIn(requireProject(projeto))])
}

function frozenIn(projeto: string): FrozenWeightEntry[] {
  return store.get().projetos[projeto] ?? []
}

/** Records a model's weights as they are now; from then on the project accepts no others. */
export function congelarPeso(projeto: unknown, modelo: unknown): Promise<IpcResult<FrozenWeightEntry[]>> {
  return envelope(async () => {
    const id = requireProject(projeto)
    const { id: modelId, arquivos } = requireModel(modelo)
    const congeladoEm = new Date().toISOString()
    const entries: FrozenWeightEntry[] = []
    for (const arquivo of arquivos.map(nomeDoArquivo)) {
      const path = join(pastaDoModelo(modelId), arquivo)
      if ((await tamanhoDe(path)) < 0) {
        throw new Refusal('peso-ausente', t('erro.rigor.peso_ausente', { id: modelId, arquivo }))
      }
      const { sha256, bytes } = await readDigest(path, 'bytes')
      entries.push({ modelId, arquivo, sha256, bytes, congeladoEm })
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
    const id = requireProject(projeto)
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
  const failed = store.trySet({ projetos: changed.length > 0 ? { ...others, [projeto]: changed } : others })
  if (failed) throw writeFailed(failed)
  return [...changed]
}

/** Names the first frozen file that is gone or holds something else. */
export function conferirCongelamento(
  projeto: unknown,
  modelo: unknown,
): Promise<IpcResult<FreezeCheckResult>> {
  return envelope(() => conferir(requireProject(projeto), requireModel(modelo).id, readDigest))
}

/**
 * The same for an analysis that is about to run. It belongs to the project that it names, else to each whose folder
 * holds one of its inputs.
 */
export function checkAnalysisWeights(
  modelo: string,
  inputFiles: string[],
  projeto?: string,
): Promise<IpcResult<FreezeCheckResult>> {
  return envelope(async () => {
    const { id: modelId } = requireModel(modelo)
    const { projetos } = pesoEstaCongelado(modelId)
    for (const id of await projectsOf(inputFiles, projetos, projeto)) {
      const check = await conferir(id, modelId, currentDigest)
      if (!check.ok) return check
    }
    return { ok: true, modelId }
  })
}

/** All weights that such an analysis has to find as they were, by model. */
export async function frozenWeights(
  inputFiles: string[],
  projeto?: string,
): Promise<Record<string, FrozenWeight[]>> {
  const weights: Record<string, FrozenWeight[]> = {}
  for (const id of await projectsOf(inputFiles, Object.keys(store.get().projetos), projeto)) {
    for (const { modelId, arquivo, sha256 } of frozenIn(id)) {
      weights[modelId] = [...(weights[modelId] ?? []), { arquivo, sha256, projeto: projectName(id) }]
    }
  }
  return weights
}

/** Of some projects, those to which an analysis belongs. */
async function projectsOf(inputFiles: string[], projetos: string[], projeto?: string): Promise<string[]> {
  if (projeto) return projetos.filter((id) => id === projeto.trim())
  if (projetos.length === 0) return []
  const origins = await originsOf(inputFiles)
  return projetos.filter((id) => {
    const rootPath = findProject(id)?.rootPath
    // A link belongs to the folder where it lies, too.
    return rootPath && origins.some((path) => [dirname(path), path].some((at) => isPathInside(at, rootPath)))
  })
}

async function conferir(
  projeto: string,
  modelId: string,
  resumo: typeof readDigest,
): Promise<FreezeCheckResult> {
  for (const { arquivo, sha256: esperado } of frozenIn(projeto).filter((one) => one.modelId === modelId)) {
    const path = join(pastaDoModelo(modelId), arquivo)
    const encontrado = (await tamanhoDe(path)) < 0 ? '' : (await resumo(path, 'bytes')).sha256
    if (encontrado !== esperado) {
      return { ok: false, modelId, projeto: projectName(projeto), arquivo, esperado, encontrado }
    }
  }
  return { ok: true, modelId }
}

/** The projects that hold a model frozen. */
export function pesoEstaCongelado(modelo: unknown): { congelado: boolean; projetos: string[] } {
  const projetos = Object.entries(store.get().projetos)
    .filter(([, entries]) => entries.some(({ modelId }) => modelId === textoDe(modelo)))
    .map(([projeto]) => projeto)
  return { congelado: projetos.length > 0, projetos }
}

/** The digests by which a model's files are frozen in any project. */
export function frozenDigests(modelo: string): { arquivo: string; sha256: string }[] {
  return Object.values(store.get().projetos)
    .flat()
    .filter(({ modelId }) => modelId === modelo)
}

/** Why a model can't be removed from the machine; null when it can. */
export function bloqueioDeRemocao(modelo: unknown): IpcFailure | null {
  const { congelado, projetos } = pesoEstaCongelado(modelo)
  if (!congelado) return null
  const valores = { id: textoDe(modelo), projetos: projetos.map(projectName).join(', ') }
  return failure('peso-congelado', t('erro.rigor.peso_congelado', valores))
}

export function requireModel(modelo: unknown): ModelDefinition {
  const definition = definicao(textoDe(modelo))
  if (definition) return definition
  throw new Refusal('desconhecido', t('erro.rigor.modelo_desconhecido', { id: textoDe(modelo) }))
}

export function pastaDoModelo(id: string): string {
  return join(modelsDir(), id)
}
