import { randomUUID } from 'node:crypto'
import { basename, join, resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { IpcResult } from '../../shared/result'
import { lista, trimmed } from '../../shared/values'
import { MAX_PROJECT_NAME, type Project, type ProjectCreateRequest } from '../../shared/workspace'
import {
  chooseFolder,
  createStore,
  dataOf,
  diskReason,
  envelope,
  fileReasonOf,
  isPathInside,
  log,
  Refusal,
  requireAnswers,
  t,
} from '../app'
import { limparCongelamento } from '../rigor'
import { requireAbsolutePath } from './absolute-path'
import { statOrNull } from './classify'

interface State {
  projects: unknown
}

/** The list doesn't wait longer for a folder. */
const PATIENCE_MS = 1000

const projectsStore = createStore<State>('projects.json', { projects: [] })

/** Everything the file holds, also entries that can't be shown: they are kept. */
function storedEntries(): unknown[] {
  return lista(projectsStore.get().projects)
}

function readState(): Project[] {
  return storedEntries().filter((entry): entry is Project => {
    const { id, rootPath } = (entry ?? {}) as Partial<Project>
    return typeof id === 'string' && typeof rootPath === 'string'
  })
}

/** The most recently updated first. */
export function listProjects(): Project[] {
  const time = (project: Project) => String(project.updatedAt ?? '')
  return readState().sort((a, b) => (time(a) < time(b) ? 1 : time(a) > time(b) ? -1 : 0))
}

/** The same, each as its folder is now; refuses when the list couldn't be read. */
export async function readProjects(): Promise<Project[]> {
  const failure = projectsStore.failure()
  if (failure) {
    const values = { caminho: projectsStore.path, detalhe: failure.message }
    throw new Refusal('EREAD', t('erro.disco.projetos', values))
  }
  return Promise.all(
    listProjects().map(async (project) => ({
      ...project,
      isBids: project.isBids || (await Promise.race([becameBids(project.rootPath), late()])),
    })),
  )
}

async function becameBids(folder: string): Promise<boolean> {
  try {
    await requireAnswers(folder)
    return await isBidsFolder(folder)
  } catch {
    return false
  }
}

const late = () => delay(PATIENCE_MS, false, { ref: false })

async function isBidsFolder(folder: string): Promise<boolean> {
  return (await statOrNull(join(folder, 'dataset_description.json')))?.isFile() ?? false
}

export function findProject(id: string): Project | undefined {
  return readState().find((project) => project.id === id)
}

/** The innermost project whose folder holds all of these files. */
export function projectHolding(paths: string[]): string | null {
  const holding = readState().filter(
    ({ rootPath }) => paths.length > 0 && paths.every((path) => isPathInside(path, rootPath)),
  )
  return holding.sort((a, b) => b.rootPath.length - a.rootPath.length)[0]?.id ?? null
}

export function createProject(request: ProjectCreateRequest): Promise<IpcResult<Project>> {
  return envelope(() => register(request))
}

async function register(request: ProjectCreateRequest): Promise<Project> {
  if (typeof request !== 'object' || request === null) {
    throw new Refusal('EINVAL', t('erro.projeto.dados'))
  }
  const rootPath = requireAbsolutePath(request.rootPath)
  const folder = await statOrNull(rootPath)
  if (!folder) {
    log.warn('[workspace] pasta do projeto inacessível', rootPath)
    throw new Refusal('ENOENT', t('erro.projeto.pasta_ausente'))
  }
  if (!folder.isDirectory()) throw new Refusal('ENOTDIR', t('erro.arquivo.nao_e_pasta'))
  const isBids = await isBidsFolder(rootPath)

  const registered = readState().find((project) => resolve(project.rootPath) === rootPath)
  if (registered) {
    log.info('[workspace] pasta já cadastrada, reutilizando projeto', registered.id)
    return registered
  }

  const now = new Date().toISOString()
  const description = trimmed(request.description)
  const project: Project = {
    id: randomUUID(),
    name: (trimmed(request.name) || basename(rootPath) || t('erro.projeto.sem_nome')).slice(
      0,
      MAX_PROJECT_NAME,
    ),
    rootPath,
    ...(description ? { description: description.slice(0, 2000) } : {}),
    datasetId: trimmed(request.datasetId) || null,
    createdAt: now,
    updatedAt: now,
    isBids,
  }
  const failed = saveEntries([...storedEntries(), project])
  if (failed) {
    log.error('[workspace] falha ao salvar projeto', fileReasonOf(failed))
    throw new Refusal('EIO', t('erro.projeto.nao_salvo'))
  }
  log.info('[workspace] projeto criado', project.id, rootPath, ...(isBids ? ['(BIDS)'] : []))
  return project
}

function saveEntries(projects: unknown[]): Error | null {
  return projectsStore.trySet({ ...projectsStore.get(), projects })
}

/** Forgets the record and its frozen weights; the folder stays as it is. */
export function removeProject(id: string): Promise<IpcResult> {
  return envelope(() => {
    const failed = saveEntries(
      storedEntries().filter((entry) => (entry as Partial<Project> | null)?.id !== id),
    )
    if (failed) {
      log.error('[workspace] falha ao remover projeto', fileReasonOf(failed))
      throw new Refusal('EIO', t('erro.disco.projeto', { detalhe: diskReason(failed) }))
    }
    log.info('[workspace] projeto removido do cadastro', id)
    setImmediate(unfreeze, id)
    return null
  })
}

async function unfreeze(id: string): Promise<void> {
  try {
    dataOf(await limparCongelamento(id))
  } catch (error) {
    log.warn('[workspace] não foi possível descongelar os pesos do projeto', id, fileReasonOf(error))
  }
}

export function importProject(): Promise<IpcResult<Project | null>> {
  return envelope(async () => {
    const rootPath = await chooseFolder(t('erro.projeto.escolher_pasta')).catch((error) => {
      log.error('[workspace] falha ao abrir o seletor de pastas', fileReasonOf(error))
      throw new Refusal('EDIALOG', t('erro.projeto.seletor'))
    })
    return rootPath === null ? null : register({ rootPath, name: basename(rootPath) })
  })
}
