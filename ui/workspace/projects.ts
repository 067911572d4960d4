import { create } from 'zustand'
import type { Project } from '../../shared/workspace'
import { api, errorMessage, oneAtATime, t, tellFailure, unwrap, useStore } from '../shell'

export type WorkspaceTab = 'arquivos' | 'bids' | 'downloads'

interface ProjectsState {
  /** The newest first. */
  projects: Project[]
  /** Until the first read of the list has ended. */
  projectsLoading: boolean
  projectsError: string | null
  selectedId: string | null
  tab: WorkspaceTab
  /** An import is running. */
  busy: boolean
}

const INITIAL: ProjectsState = {
  projects: [],
  projectsLoading: true,
  projectsError: null,
  selectedId: null,
  tab: 'arquivos',
  busy: false,
}

/** The registered projects, for as long as the screen is open, and the one that is looked at. */
export const useProjects = create<ProjectsState>()(() => INITIAL)

/** The newest one when none is chosen, or none that is still there. */
export function selectedProject({
  projects,
  selectedId,
}: Pick<ProjectsState, 'projects' | 'selectedId'>): Project | null {
  return projects.find(({ id }) => id === selectedId) ?? projects[0] ?? null
}

/** Tells which project is looked at, now and whenever it is another one. Answers how to stop that. */
export function followSelection(tell: (projectId: string | null) => void): () => void {
  const idOf = (state: ProjectsState) => selectedProject(state)?.id ?? null
  tell(idOf(useProjects.getState()))
  return useProjects.subscribe((state, before) => idOf(state) !== idOf(before) && tell(idOf(state)))
}

/** Selected as soon as the list holds it. */
let wantedId: string | null = null

export function selectProject(selectedId: string) {
  wantedId = null
  settle({ selectedId })
}

/** Keeps a project selected while there is one, and the tab to what it has. */
function settle(change: Partial<ProjectsState>) {
  const next = { ...useProjects.getState(), ...change }
  const project = selectedProject(next)
  const tab = next.tab === 'bids' && !project?.isBids ? 'arquivos' : next.tab
  useProjects.setState({ ...next, selectedId: project?.id ?? null, tab })
}

/** The read whose answer counts: an older one may still hold a project that is gone. */
let newestRead: Promise<void> | null = null

/** Reads the list anew. Ends when the newest read has, also when that began later. */
export function loadProjects(): Promise<void> {
  const read: Promise<void> = api.projects.list().then(
    (projects) => (read === newestRead ? takeList(projects) : newestRead!),
    (error) =>
      read === newestRead
        ? useProjects.setState({ projectsError: errorMessage(error), projectsLoading: false })
        : newestRead!,
  )
  newestRead = read
  return read
}

function takeList(projects: Project[]) {
  const isWantedHere = projects.some(({ id }) => id === wantedId)
  const selectedId = isWantedHere ? wantedId : useProjects.getState().selectedId
  if (isWantedHere) wantedId = null
  settle({ projects, selectedId, projectsError: null, projectsLoading: false })
}

/** What is still on its way changes nothing any more. */
export function forgetProjects() {
  newestRead = Promise.resolve()
  wantedId = null
  useProjects.setState(({ busy, selectedId }) => ({ ...INITIAL, busy, selectedId }))
}

/** Shows a project that the list may not hold yet. */
export async function showProject(id: string) {
  wantedId = id
  await loadProjects()
  useProjects.setState({ tab: 'arquivos' })
}

const runImport = oneAtATime((busy) => useProjects.setState({ busy }))

export function handleImport(): Promise<void> {
  return runImport(async () => {
    try {
      const project = unwrap(await api.projects.import())
      if (!project) return
      await showProject(project.id)
      useStore
        .getState()
        .toast({ kind: 'success', title: t('trabalho.toast.importado'), message: project.name })
    } catch (error) {
      tellFailure('trabalho.toast.importar_erro', error)
    }
  })
}

/** Throws the back end's sentence when it refuses. */
export async function createProject(name: string, rootPath: string): Promise<void> {
  const project = unwrap(await api.projects.create({ name, rootPath }))
  await showProject(project.id)
  useStore.getState().toast({ kind: 'success', title: t('trabalho.toast.criado'), message: project.name })
}

/** Takes a project off the list; its folder stays as it is. */
export async function removeProject({ id }: Project): Promise<void> {
  const answer = await api.projects.remove(id)
  await loadProjects()
  const { projects } = useProjects.getState()
  if (!answer.ok) tellFailure('trabalho.toast.remover_erro', answer.error)
  else if (projects.some((project) => project.id === id))
    tellFailure('trabalho.toast.remover_erro', t('trabalho.toast.continua_na_lista'))
  else
    useStore.getState().toast({
      kind: 'success',
      title: t('trabalho.toast.removido'),
      message: t('trabalho.toast.removido_msg'),
    })
}
