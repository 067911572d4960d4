import { createRef } from 'react'
import { create } from 'zustand'
import type { RSessionEvalResult, RSessionState } from '../../shared/session'
import type { ConsoleLine } from '../runs'

export type PanelTab = 'graficos' | 'resultado' | 'assistente'

export interface PlaygroundPlot {
  id: number
  caminho: string
  /** What drew it. */
  comando: string
  quando: string
}

export interface Playground {
  /** As the back end last told it. */
  session: RSessionState
  /** Nobody knows yet how the session stands. */
  checking: boolean
  /** Why the back end could not be asked. */
  bridgeFailure: string | null
  /** What was asked of the session, while it is being done. */
  action: 'start' | 'restart' | 'interrupt' | 'stop' | null
  lines: ConsoleLine[]
  /** Whether the console's newest line stays in sight. */
  following: boolean
  code: string
  clearAfterRun: boolean
  history: string[]
  /** The earlier command that stands in the editor, untouched, and its place in the history. */
  recalled: { at: number; text: string } | null
  /** When the command in execution was sent, as of Date.now(). */
  runningSince: number | null
  tab: PanelTab
  plots: PlaygroundPlot[]
  result: RSessionEvalResult | null
}

export const SESSAO_INICIAL: RSessionState = {
  status: 'parada',
  id: null,
  startedAt: null,
  objects: [],
  memoryBytes: null,
  rVersion: null,
}

export const EMPTY_SCREEN: Playground = {
  session: SESSAO_INICIAL,
  checking: true,
  bridgeFailure: null,
  action: null,
  lines: [],
  following: true,
  code: '',
  clearAfterRun: true,
  history: [],
  recalled: null,
  runningSince: null,
  tab: 'graficos',
  plots: [],
  result: null,
}

/** What is on the screen. It goes on while another screen is looked at: R may print and draw for an hour. */
export const usePlayground = create<Playground>()(() => EMPTY_SCREEN)

/** The area of the page in which the editor stands. */
export const editorArea = createRef<HTMLDivElement>()

export function isAlive({ session }: Playground): boolean {
  return session.status !== 'parada'
}

export function isBusy({ session, runningSince }: Playground): boolean {
  return runningSince !== null || session.status === 'ocupada'
}
