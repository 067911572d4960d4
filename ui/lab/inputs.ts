import { useEffect, useState } from 'react'
import type { ImageKind } from '../../shared/files'
import { MAX_ARQUIVOS_ENTRADA } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import type { FileEntry } from '../../shared/workspace'
import {
  api,
  fileFilters,
  kindLabel,
  type Translate,
  type TranslatePlural,
  t,
  tellFailure,
  tn,
  useStore,
} from '../shell'
import { textoDaFaixa } from './params'
import { type LabState, useLab } from './state'

export async function escolherArquivos() {
  const { meta, isChoosing } = useLab.getState()
  if (!meta || isChoosing) return
  useLab.setState({ isChoosing: true })
  try {
    const chosen = await api.fs.pickFiles(
      fileFilters(meta.inputs.kinds, t('laboratorio.filtro.aceitos'), t('laboratorio.filtro.todos')),
    )
    if (chosen.length) addInputs(chosen)
  } catch (error) {
    tellFailure('laboratorio.toast.seletor_erro', error)
  } finally {
    useLab.setState({ isChoosing: false })
  }
}

/** A card that names no kind takes any file. */
export function accepts({ kinds }: RScriptMeta['inputs'], kind: ImageKind): boolean {
  return kinds.length === 0 || kinds.includes(kind)
}

export function kindsText(t: Translate, { kinds }: RScriptMeta['inputs']): string {
  return kinds.map(kindLabel).join(', ') || t('biblioteca.entradas.qualquer_tipo')
}

export function removerEntrada(path: string) {
  useLab.setState(({ entradas }) => ({ entradas: entradas.filter((entry) => entry !== path) }))
}

export function clearInputs() {
  useLab.setState({ entradas: [] })
}

/** How many files a run of the card takes at most. */
export function mostInputs({ max }: RScriptMeta['inputs']): number {
  return Math.min(max ?? MAX_ARQUIVOS_ENTRADA, MAX_ARQUIVOS_ENTRADA)
}

/** For more files than any run takes. */
export function textOfTooMany(tn: TranslatePlural, count: number): string | null {
  const tooMany = count - MAX_ARQUIVOS_ENTRADA
  return tooMany > 0 ? tn('laboratorio.entradas.demais', tooMany, { maximo: MAX_ARQUIVOS_ENTRADA }) : null
}

/** Adds files behind those already there. When the card names how many it takes, the oldest make room. */
function addInputs(chosen: string[]) {
  const { entradas, infoArquivos, meta } = useLab.getState()
  const { min = 0, max = null } = meta?.inputs ?? {}
  const merged = [...new Set([...entradas, ...chosen])]
  const isFull = max !== null && merged.length > max
  // A file may have changed since it was last chosen.
  const known = Object.entries(infoArquivos).filter(([path]) => !chosen.includes(path))
  useLab.setState({
    entradas: isFull ? merged.slice(-max) : merged,
    infoArquivos: Object.fromEntries(known),
  })
  if (!isFull) return
  useStore.getState().toast({
    kind: 'info',
    title: t('laboratorio.toast.selecao_ajustada.titulo'),
    message: t('laboratorio.toast.selecao_ajustada.texto', { faixa: textoDaFaixa(t, tn, min, max) }),
  })
}

/** Asks once what each input is. A change of the list starts over with those still unknown. */
export function useFileInfo() {
  const entradas = useLab((state) => state.entradas)
  const infoArquivos = useLab((state) => state.infoArquivos)
  useEffect(() => {
    const unknown = entradas.filter((path) => !(path in infoArquivos))
    if (unknown.length === 0) return
    let current = true
    ;(async () => {
      const found: LabState['infoArquivos'] = {}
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

export interface TableColumns {
  nomes: string[]
  carregando: boolean
  erro: string | null
  temTabela: boolean
}

const NO_TABLE: TableColumns = { nomes: [], carregando: false, erro: null, temTabela: false }

/** The column names of the first table among the inputs. */
export function useTableColumns(): TableColumns {
  const source = useLab(tabelaFonte)
  const [columns, setColumns] = useState<TableColumns & { source?: string }>(NO_TABLE)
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
  if (source === null) return NO_TABLE
  return columns.source === source ? columns : { ...NO_TABLE, carregando: true, temTabela: true }
}

/** While a file's kind is unknown, its name decides. */
export function tabelaFonte({ entradas, infoArquivos }: Pick<LabState, 'entradas' | 'infoArquivos'>) {
  const isTable = (path: string) => {
    const info = infoArquivos[path]
    return info ? info.kind === 'table' : /\.[ct]sv$/i.test(path)
  }
  return entradas.find(isTable) ?? null
}
