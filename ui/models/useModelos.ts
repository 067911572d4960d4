import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { IpcResult } from '../../shared/result'
import { api, errorMessage, unwrap, useI18n } from '../shell'

/** What every screen that shows AI models sees of them and may ask for. */
export interface Modelos {
  /** In the order of the back end; empty until it has answered. */
  catalogo: ModelCatalogEntry[]
  porId: ReadonlyMap<string, ModelCatalogEntry>
  carregando: boolean
  /** Why the last load failed; what was loaded before stays. */
  erro: string | null
  recarregar(): Promise<void>
  /** The last known state of a model's weights. */
  estadoDe(entry: ModelCatalogEntry): ModelStatus
  /** Answers when the download has ended. */
  baixar(id: string): Promise<IpcResult<ModelStatus>>
  cancelar(id: string): Promise<IpcResult<ModelStatus>>
  aceitarLicenca(id: string): Promise<IpcResult<ModelStatus>>
  remover(id: string): Promise<IpcResult>
}

/** The code of a download that the user cancelled: nothing that needs telling. */
export const CODIGO_CANCELADO = 'cancelado'

export function useModelos(): Modelos {
  const { idioma } = useI18n()
  const [catalogo, setCatalogo] = useState<ModelCatalogEntry[]>([])
  const [estados, setEstados] = useState<ReadonlyMap<string, ModelStatus>>(new Map())
  const [carregando, setCarregando] = useState(true)
  const [erro, setErro] = useState<string | null>(null)
  const latest = useRef(0)

  const take = useCallback((news: ModelStatus[]) => {
    setEstados((known) => new Map([...known, ...news.map((status) => [status.id, status] as const)]))
  }, [])

  const recarregar = useCallback(async () => {
    const mine = ++latest.current
    setCarregando(true)
    try {
      const [entries, states] = await Promise.all([api.models.list(), api.models.status().then(unwrap)])
      if (mine !== latest.current) return
      setCatalogo(entries)
      take(states)
      setErro(null)
    } catch (error) {
      if (mine !== latest.current) return
      setErro(errorMessage(error))
    }
    setCarregando(false)
  }, [take])

  // The catalogue comes in the language of the screen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language, another catalogue
  useEffect(() => {
    recarregar()
    return () => {
      latest.current++
    }
  }, [recarregar, idioma])
  useEffect(() => api.models.onProgress((status) => take([status])), [take])

  const actions = useMemo(() => {
    const readAgain = async (id: string) => {
      const answer = await api.models.status(id)
      if (answer.ok) take(answer.data)
    }
    const taking = async (id: string, request: Promise<IpcResult<ModelStatus>>) => {
      const answer = await request
      if (answer.ok) take([answer.data])
      else await readAgain(id)
      return answer
    }
    return {
      baixar: (id: string) => taking(id, api.models.ensure(id)),
      cancelar: (id: string) => taking(id, api.models.cancel(id)),
      aceitarLicenca: (id: string) => taking(id, api.models.acceptLicense(id)),
      async remover(id: string) {
        const answer = await api.models.remove(id)
        await readAgain(id)
        return answer
      },
    }
  }, [take])

  return useMemo(
    () => ({
      catalogo,
      porId: new Map(catalogo.map((entry) => [entry.id, entry])),
      carregando,
      erro,
      recarregar,
      estadoDe: (entry) => estados.get(entry.id) ?? ausente(entry),
      ...actions,
    }),
    [catalogo, estados, carregando, erro, recarregar, actions],
  )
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
