import { create } from 'zustand'
import type { Artifact, JobRecord } from '../../shared/jobs'
import type { HeaderFault, RScriptMeta } from '../../shared/scripts'
import type { FileEntry } from '../../shared/workspace'
import { type Route, whenOthersSignIn } from '../shell'
import type { FormValues } from './params'

export type CentreTab = 'parametros' | 'codigo' | 'assistente'
export type SideTab = 'console' | 'resultados' | 'sobre'

export interface LabState {
  busca: string
  /** Empty: all of them. */
  categoria: string
  somenteComIa: boolean

  /** The address whose wishes have been met; one that is opened again is another object. */
  handledRoute: Route | null
  /** The id of the card that was asked for last, loaded or not. */
  requestedCard: string | null
  /** The loaded card as it is stored, untranslated. */
  meta: RScriptMeta | null
  /** The card has just come: the list is to show it, whatever it was searched for before. */
  revealCard: boolean
  codigo: string
  /** The code as last read from disk. */
  codigoOriginal: string
  /** What the stored code's header holds and doesn't count. */
  faults: HeaderFault[]
  /** That of the run that is repeated, until the person has chosen between it and `codigo`. null: they are the same. */
  runCode: string | null
  valores: FormValues
  carregando: boolean
  cardError: string | null

  entradas: string[]
  /** null: the file could not be found. A path without an entry has not been answered yet. */
  infoArquivos: Record<string, FileEntry | null>
  isChoosing: boolean

  /** The followed run: the last one started here since a card was opened, or the last installation of packages. */
  jobId: string | null
  /** That run as it was answered, until the store holds it. */
  jobLocal: JobRecord | null
  iniciando: boolean
  cancelando: boolean
  isSaving: boolean
  isDetectingR: boolean

  abaCentro: CentreTab
  abaDireita: SideTab
  /** The person chose that tab since the run began: its end leaves it. */
  isTabChosen: boolean
  seguirConsole: boolean
  confirmingRestore: boolean
  enlarged: Artifact | null

  /** An installation of packages is being started. */
  instalando: boolean
}

const INITIAL: LabState = {
  busca: '',
  categoria: '',
  somenteComIa: false,
  handledRoute: null,
  requestedCard: null,
  meta: null,
  revealCard: false,
  codigo: '',
  codigoOriginal: '',
  faults: [],
  runCode: null,
  valores: {},
  carregando: false,
  cardError: null,
  entradas: [],
  infoArquivos: {},
  isChoosing: false,
  jobId: null,
  jobLocal: null,
  iniciando: false,
  cancelando: false,
  isSaving: false,
  isDetectingR: false,
  abaCentro: 'parametros',
  abaDireita: 'console',
  isTabChosen: false,
  seguirConsole: true,
  confirmingRestore: false,
  enlarged: null,
  instalando: false,
}

/**
 * The Lab's desk. It stays as it is while another screen is shown, so that a look at an input in the viewer
 * costs nobody their files, their code or the run they follow. The next person gets an empty one.
 */
export const useLab = create<LabState>()(() => INITIAL)

whenOthersSignIn(() => useLab.setState(INITIAL, true))
