import { useEffect } from 'react'
import { create } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Language } from '../../shared/i18n'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { IpcResult } from '../../shared/result'
import { api, errorMessage, unwrap, useI18n, whileSignedIn } from '../shell'
import { estadoAusente } from './progress'

/** What every screen that shows AI models knows of them and may ask for. How the weights stand: `useModelStatus`. */
export interface Models {
  /** In the order of the back end; empty until it has answered. */
  catalogo: ModelCatalogEntry[]
  porId: ReadonlyMap<string, ModelCatalogEntry>
  carregando: boolean
  /** Why the last load failed; what was loaded before stays. */
  erro: string | null
  recarregar(): Promise<void>
  /** Answers when the download has ended. */
  baixar(id: string): Promise<IpcResult<ModelStatus>>
  instalarLocal(id: string, pasta: string): Promise<IpcResult<ModelStatus>>
  cancelar(id: string): Promise<IpcResult<ModelStatus>>
  aceitarLicenca(id: string): Promise<IpcResult<ModelStatus>>
  remover(id: string): Promise<IpcResult>
}

/** The code of a download that the user cancelled: nothing that needs telling. */
export const CODIGO_CANCELADO = 'cancelado'

/** The catalogue comes in the language of the screen: the one that it was last asked for in. */
let asked: Language | null = null
let newest = 0

const useCatalogue = create<Models>()((set) => ({
  catalogo: [],
  porId: new Map(),
  carregando: true,
  erro: null,

  async recarregar() {
    const mine = ++newest
    set({ carregando: true })
    const before = useStates.getState().estados
    try {
      const [catalogo, found] = await Promise.all([api.models.list(), api.models.status().then(unwrap)])
      if (mine !== newest) return
      takeUnchanged(found, before)
      set({ catalogo, porId: new Map(catalogo.map((entry) => [entry.id, entry])), erro: null })
    } catch (error) {
      if (mine !== newest) return
      asked = null // the next screen tries again
      set({ erro: errorMessage(error) })
    }
    set({ carregando: false })
  },

  baixar: (id) => taking(id, api.models.ensure(id)),
  instalarLocal: (id, pasta) => taking(id, api.models.installLocal(id, pasta)),
  cancelar: (id) => taking(id, api.models.cancel(id)),
  async aceitarLicenca(id) {
    const answer = await api.models.acceptLicense(id)
    if (answer.ok) take([answer.data])
    return answer
  },
  async remover(id) {
    const answer = await api.models.remove(id)
    await readAgain(id)
    return answer
  },
}))

/** The models: loaded once for all screens, and again in another language. */
export function useModelos(): Models {
  const { idioma } = useI18n()
  useEffect(() => {
    if (idioma === asked) return
    asked = idioma
    useCatalogue.getState().recarregar()
  }, [idioma])
  return useCatalogue()
}

// A download tells of itself several times a second. So the states have a store of their own, and only what shows
// one of them is drawn again.

const useStates = create<{ estados: ReadonlyMap<string, ModelStatus> }>()(() => ({ estados: new Map() }))

/** How a model's weights stand. */
export function useModelStatus(entry: ModelCatalogEntry): ModelStatus {
  return useStates(({ estados }) => estados.get(entry.id)) ?? estadoAusente(entry)
}

/** What a view makes of the states of several models: a count, a word or a list of entries. */
export function useModelStatuses<T>(read: (estadoDe: (entry: ModelCatalogEntry) => ModelStatus) => T): T {
  return useStates(
    useShallow(({ estados }) => read((entry) => estados.get(entry.id) ?? estadoAusente(entry))),
  )
}

whileSignedIn(() => {
  const unsubscribe = api.models.onProgress((status) => take([status]))
  return () => {
    unsubscribe()
    asked = null // what happens until the next sign-in is missed
  }
})

function take(statuses: ModelStatus[]) {
  useStates.setState(({ estados }) => ({
    estados: new Map([...estados, ...statuses.map((status) => [status.id, status] as const)]),
  }))
}

/** What was asked for before a model's latest news is older than them: no later event would correct it. */
function takeUnchanged(statuses: ModelStatus[], before: ReadonlyMap<string, ModelStatus>) {
  const { estados } = useStates.getState()
  take(statuses.filter(({ id }) => estados.get(id) === before.get(id)))
}

async function readAgain(id: string) {
  const before = useStates.getState().estados
  const answer = await api.models.status(id)
  if (answer.ok) takeUnchanged(answer.data, before)
}

async function taking(id: string, request: Promise<IpcResult<ModelStatus>>) {
  const answer = await request
  if (answer.ok) take([answer.data])
  else await readAgain(id)
  return answer
}

/** The models that a card names among its tags, each once, in the tags' order. */
export function modelosDeEtiquetas(tags: string[], porId: Models['porId']): ModelCatalogEntry[] {
  if (porId.size === 0) return []
  const ids = new Set(tags.map((tag) => tag.trim().toLowerCase()))
  return Array.from(ids, (id) => porId.get(id)).filter((entry) => entry !== undefined)
}
