import { useEffect, useState } from 'react'
import type { ImageKind } from '../../shared/files'
import type { RScriptMeta } from '../../shared/scripts'
import type { FileEntry } from '../../shared/workspace'
import { api, fileFilters, kindLabel, type Traduzir, t, tellFailure, tn, useStore } from '../shell'
import { textoDaFaixa } from './params'
import { type EstadoDoLab, useLab } from './state'

/** The most files held for one run. */
export const MAX_ENTRADAS = 100

export async function escolherArquivos() {
  const { meta, escolhendo } = useLab.getState()
  if (!meta || escolhendo) return
  useLab.setState({ escolhendo: true })
  try {
    const chosen = await api.fs.pickFiles(
      fileFilters(meta.inputs.kinds, t('laboratorio.filtro.aceitos'), t('laboratorio.filtro.todos')),
    )
    if (chosen.length) juntarEntradas(chosen, meta.inputs)
  } catch (error) {
    tellFailure('laboratorio.toast.seletor_erro', error)
  } finally {
    useLab.setState({ escolhendo: false })
  }
}

/** A card that names no kind takes any file. */
export function aceita({ kinds }: RScriptMeta['inputs'], kind: ImageKind): boolean {
  return kinds.length === 0 || kinds.includes(kind)
}

export function textoDosTipos(t: Traduzir, { kinds }: RScriptMeta['inputs']): string {
  return kinds.map(kindLabel).join(', ') || t('biblioteca.entradas.qualquer_tipo')
}

export function removerEntrada(path: string) {
  useLab.setState(({ entradas }) => ({ entradas: entradas.filter((entry) => entry !== path) }))
}

export function limparEntradas() {
  useLab.setState({ entradas: [] })
}

/** Adds files behind those already there. When a card takes fewer, the oldest go. */
function juntarEntradas(chosen: string[], { min, max }: RScriptMeta['inputs']) {
  const merged = [...new Set([...useLab.getState().entradas, ...chosen])]
  const limit = Math.min(MAX_ENTRADAS, max ?? MAX_ENTRADAS)
  useLab.setState({ entradas: merged.slice(Math.max(0, merged.length - limit)) })
  if (merged.length <= limit) return
  useStore.getState().toast({
    kind: 'info',
    title: t('laboratorio.toast.selecao_ajustada.titulo'),
    message: t('laboratorio.toast.selecao_ajustada.texto', { faixa: textoDaFaixa(t, tn, min, max) }),
  })
}

/** Asks once what each input is. A change of the list starts over with those still unknown. */
export function useInfoDosArquivos() {
  const entradas = useLab((state) => state.entradas)
  const infoArquivos = useLab((state) => state.infoArquivos)
  useEffect(() => {
    const unknown = entradas.filter((path) => !(path in infoArquivos))
    if (unknown.length === 0) return
    let current = true
    ;(async () => {
      const found: EstadoDoLab['infoArquivos'] = {}
      for (const path of unknown) {
        if (!current) return
        found[path] = await stat(path)
      }
      if (current) useLab.setState({ infoArquivos: { ...infoArquivos, ...found } })
    })()
    return () => {
      current = false
    }
  }, [entradas, infoArquivos])
}

async function stat(path: string): Promise<FileEntry | null> {
  const answer = await api.fs.stat(path)
  return answer.ok ? answer.data : null
}

export interface Colunas {
  nomes: string[]
  carregando: boolean
  erro: string | null
  temTabela: boolean
}

const SEM_TABELA: Colunas = { nomes: [], carregando: false, erro: null, temTabela: false }

/** The column names of the first table among the inputs. */
export function useColunas(): Colunas {
  const source = useLab(tabelaFonte)
  const [columns, setColumns] = useState<Colunas & { source?: string }>(SEM_TABELA)
  useEffect(() => {
    if (source === null) return
    let current = true
    api.fs.readTable(source, 1).then((answer) => {
      if (!current) return
      const found = answer.ok ? { nomes: answer.data.columns, erro: null } : { nomes: [], erro: answer.error }
      setColumns({ ...found, carregando: false, temTabela: true, source })
    })
    return () => {
      current = false
    }
  }, [source])
  if (source === null) return SEM_TABELA
  return columns.source === source ? columns : { ...SEM_TABELA, carregando: true, temTabela: true }
}

/** While a file's kind is unknown, its name decides. */
export function tabelaFonte({ entradas, infoArquivos }: Pick<EstadoDoLab, 'entradas' | 'infoArquivos'>) {
  const isTable = (path: string) => {
    const info = infoArquivos[path]
    return info ? info.kind === 'table' : /\.[ct]sv$/i.test(path)
  }
  return entradas.find(isTable) ?? null
}
