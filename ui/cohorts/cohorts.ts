import { create } from 'zustand'
import type { Cohort, CohortBuildOptions, CohortPatch, CohortSummary } from '../../shared/cohorts'
import { api, errorMessage, type Reading, t, tellFailure, unwrap, useStore } from '../shell'

interface CohortsState {
  /** The newest first; null until the first answer. */
  resumos: CohortSummary[] | null
  selecionada: string | null
  /** The selected cohort; null while none is. */
  coorte: Reading<Cohort> | null
  /** Why the list could not be read; stays until a cohort is opened. */
  erro: string | null
  /** What the last build left out, until somebody closes the message. */
  caveats: { id: string; avisos: string[] } | null
}

const NOTHING_OPEN = { resumos: null, selecionada: null, coorte: null, erro: null }

/** The cohorts of every project, and the open one. */
export const useCohorts = create<CohortsState>()(() => ({ ...NOTHING_OPEN, caveats: null }))

/** An edit of the open cohort: answers whether it is saved and shown. */
export type Save = (change: Omit<CohortPatch, 'id' | 'colunaSitio'>) => Promise<boolean>

/** Its answer alone counts: older ones show what was. */
let newestRead = 0

export async function recarregarLista(): Promise<void> {
  try {
    useCohorts.setState({ resumos: unwrap(await api.cohorts.list()) })
  } catch (error) {
    useCohorts.setState({ resumos: [], erro: errorMessage(error) })
  }
}

export function abrir(id: string): Promise<void> {
  useCohorts.setState({ selecionada: id, coorte: { state: 'reading' }, erro: null })
  return read(id)
}

async function read(id: string) {
  const current = ++newestRead
  const coorte = await api.cohorts.get(id).then(
    (answer): Reading<Cohort> =>
      answer.ok ? { state: 'read', data: answer.data } : { state: 'failed', reason: answer.error },
    (error): Reading<Cohort> => ({ state: 'failed', reason: errorMessage(error) }),
  )
  if (current === newestRead) useCohorts.setState({ coorte })
}

/** Saves an edit and reads the cohort again. Until that is there the old one stays on the screen. */
export async function gravar({ id, colunaSitio }: Cohort, change: Parameters<Save>[0]): Promise<boolean> {
  try {
    unwrap(await api.cohorts.save({ id, colunaSitio, ...change }))
  } catch (error) {
    tellFailure('coorte.aviso.falhou', error)
    return false
  }
  sayItIsSaved()
  await Promise.all([recarregarLista(), useCohorts.getState().selecionada === id && read(id)])
  return true
}

/** Briefly, and once for many edits in a row: the message lies over what the next one needs. */
function sayItIsSaved() {
  const { toasts, dismissToast, toast } = useStore.getState()
  const title = t('coorte.aviso.salvo')
  for (const shown of toasts) if (shown.title === title) dismissToast(shown.id)
  toast({ kind: 'success', title, timeout: 2000 })
}

export async function remover(id: string): Promise<void> {
  try {
    unwrap(await api.cohorts.remove(id))
  } catch (error) {
    return tellFailure('coorte.aviso.falhou', error)
  }
  if (useCohorts.getState().selecionada === id) close()
  useStore.getState().toast({ kind: 'success', title: t('coorte.aviso.removida') })
  await recarregarLista()
}

/** Ends when the list has the new cohort. Throws the back end's sentence when it refuses. */
export async function montar(projectId: string, options: CohortBuildOptions): Promise<Cohort> {
  const coorte = unwrap(await api.cohorts.build(projectId, options))
  const { id, avisos = [] } = coorte
  useCohorts.setState({ caveats: avisos.length > 0 ? { id, avisos } : null })
  await recarregarLista()
  return coorte
}

/** Opens a cohort that needn't be read any more. */
export function show(coorte: Cohort) {
  newestRead++
  useCohorts.setState({ selecionada: coorte.id, coorte: { state: 'read', data: coorte }, erro: null })
}

function close() {
  newestRead++
  useCohorts.setState({ selecionada: null, coorte: null })
}

/** The screen is gone: what is still on its way changes nothing any more. */
export function forget() {
  newestRead++
  useCohorts.setState(NOTHING_OPEN)
}
