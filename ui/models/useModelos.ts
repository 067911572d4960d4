import { useEffect } from 'react'
import { create } from 'zustand'
import type { Idioma } from '../../shared/i18n'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { IpcResult } from '../../shared/result'
import { api, errorMessage, unwrap, useI18n, whileSignedIn } from '../shell'

/** What every screen that shows AI models sees of them and may ask for. */
export interface Modelos {
  /** In the order of the back end; empty until it has answered. */
  catalogo: ModelCatalogEntry[]
  porId: ReadonlyMap<string, ModelCatalogEntry>
  carregando: boolean
  /** Why the last load failed; what was loaded before stays. */
  erro: string | null
  recarregar(): Promise<void>
  /** The last known state of a model's weights. Another function after each change of any of them. */
  estadoDe(entry: ModelCatalogEntry): ModelStatus
  /** Answers when the download has ended. */
  baixar(id: string): Promise<IpcResult<ModelStatus>>
  cancelar(id: string): Promise<IpcResult<ModelStatus>>
  aceitarLicenca(id: string): Promise<IpcResult<ModelStatus>>
  remover(id: string): Promise<IpcResult>
}

/** The code of a download that the user cancelled: nothing that needs telling. */
export const CODIGO_CANCELADO = 'cancelado'

/** The catalogue comes in the language of the screen: the one that it was last asked for in. */
let asked: Idioma | null = null
let newest = 0
let states: ReadonlyMap<string, ModelStatus> = new Map()

const useCatalogue = create<Modelos>()((set) => ({
  catalogo: [],
  porId: new Map(),
  carregando: true,
  erro: null,
  estadoDe: ausente,

  async recarregar() {
    const mine = ++newest
    set({ carregando: true })
    try {
      const [catalogo, news] = await Promise.all([api.models.list(), api.models.status().then(unwrap)])
      if (mine !== newest) return
      set({ catalogo, porId: new Map(catalogo.map((entry) => [entry.id, entry])), erro: null })
      take(news)
    } catch (error) {
      if (mine !== newest) return
      asked = null // the next screen tries again
      set({ erro: errorMessage(error) })
    }
    set({ carregando: false })
  },

  baixar: (id) => taking(id, api.models.ensure(id)),
  cancelar: (id) => taking(id, api.models.cancel(id)),
  aceitarLicenca: (id) => taking(id, api.models.acceptLicense(id)),
  async remover(id) {
    const answer = await api.models.remove(id)
    await readAgain(id)
    return answer
  },
}))

whileSignedIn(() => {
  const unsubscribe = api.models.onProgress((status) => take([status]))
  return () => {
    unsubscribe()
    asked = null // what happens until the next sign-in is missed
  }
})

/** The models and their weights: loaded once for all screens, and again in another language. */
export function useModelos(): Modelos {
  const { idioma } = useI18n()
  useEffect(() => {
    if (idioma === asked) return
    asked = idioma
    useCatalogue.getState().recarregar()
  }, [idioma])
  return useCatalogue()
}

function take(news: ModelStatus[]) {
  const known = new Map([...states, ...news.map((status) => [status.id, status] as const)])
  states = known
  useCatalogue.setState({ estadoDe: (entry) => known.get(entry.id) ?? ausente(entry) })
}

async function readAgain(id: string) {
  const answer = await api.models.status(id)
  if (answer.ok) take(answer.data)
}

async function taking(id: string, request: Promise<IpcResult<ModelStatus>>) {
  const answer = await request
  if (answer.ok) take([answer.data])
  else await readAgain(id)
  return answer
}

function ausente({ id, bytes }: ModelCatalogEntry): ModelStatus {
  return { id, state: 'ausente', bytesTotal: bytes, bytesProntos: 0 }
}

/** The models that a card names among its tags, each once, in the tags' order. */
export function modelosDeEtiquetas(tags: string[], porId: Modelos['porId']): ModelCatalogEntry[] {
  if (porId.size === 0) return []
  const ids = new Set(tags.map((tag) => tag.trim().toLowerCase()))
  return Array.from(ids, (id) => porId.get(id)).filter((entry) => entry !== undefined)
}
