import { create } from 'zustand'
import type { Artifact, JobRecord } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import type { FileEntry } from '../../shared/workspace'
import { type Route, useStore } from '../shell'
import type { ValoresDeForm } from './params'

export type AbaCentro = 'parametros' | 'codigo' | 'assistente'
export type AbaDireita = 'console' | 'resultados' | 'sobre'

export interface EstadoDoLab {
  busca: string
  /** Empty: all of them. */
  categoria: string
  somenteComIa: boolean

  /** The address whose wishes have been met; one that is opened again is another object. */
  rotaTratada: Route | null
  /** The id of the card that was asked for last, loaded or not. */
  cartaoPedido: string | null
  /** The loaded card as it is stored, untranslated. */
  meta: RScriptMeta | null
  /** The card has just come: the list is to show it, whatever it was searched for before. */
  revelarCartao: boolean
  codigo: string
  /** The code as last read from disk. */
  codigoOriginal: string
  valores: ValoresDeForm
  carregando: boolean
  erroCartao: string | null

  entradas: string[]
  /** null: the file could not be found. A path without an entry has not been answered yet. */
  infoArquivos: Record<string, FileEntry | null>
  escolhendo: boolean

  /** The followed run: the last one started here since a card was opened, or the last installation of packages. */
  jobId: string | null
  /** That run as it was answered, until the store holds it. */
  jobLocal: JobRecord | null
  iniciando: boolean
  cancelando: boolean
  salvando: boolean
  procurandoR: boolean

  abaCentro: AbaCentro
  abaDireita: AbaDireita
  /** The person chose that tab since the run began: its end leaves it. */
  abaEscolhida: boolean
  seguirConsole: boolean
  confirmandoRestaurar: boolean
  ampliado: Artifact | null

  /** An installation of packages is being started. */
  instalando: boolean
}

const INICIAL: EstadoDoLab = {
  busca: '',
  categoria: '',
  somenteComIa: false,
  rotaTratada: null,
  cartaoPedido: null,
  meta: null,
  revelarCartao: false,
  codigo: '',
  codigoOriginal: '',
  valores: {},
  carregando: false,
  erroCartao: null,
  entradas: [],
  infoArquivos: {},
  escolhendo: false,
  jobId: null,
  jobLocal: null,
  iniciando: false,
  cancelando: false,
  salvando: false,
  procurandoR: false,
  abaCentro: 'parametros',
  abaDireita: 'console',
  abaEscolhida: false,
  seguirConsole: true,
  confirmandoRestaurar: false,
  ampliado: null,
  instalando: false,
}

/**
 * The Lab's desk. It stays as it is while another screen is shown, so that a look at an input in the viewer
 * costs nobody their files, their code or the run they follow. The next person to sign in gets an empty one.
 */
export const useLab = create<EstadoDoLab>()(() => INICIAL)

useStore.subscribe(({ auth }, before) => {
  if (auth.state === 'signed-out' && before.auth.state === 'signed-in') useLab.setState(INICIAL, true)
})
