import { create } from 'zustand'
import type { RerunComparison } from '../../shared/rigor'
import { reloadJobs } from '../runs'
import { api, errorMessage, tellFailure, unwrap, whileSignedIn } from '../shell'

/** How far the second run of a run is. */
export type EstadoDaReexecucao =
  { fase: 'rodando' } | { fase: 'erro'; mensagem: string } | { fase: 'pronto'; comparacao: RerunComparison }

/**
 * By the id of the run that runs again. An analysis may take an hour: what it came to is here when somebody
 * comes back to the screen.
 */
export const useReruns = create<{ reexecucoes: ReadonlyMap<string, EstadoDaReexecucao> }>()(() => ({
  reexecucoes: new Map(),
}))

/** Answers of a request that another account has sent don't count. */
let account = 0

whileSignedIn(() => () => {
  account++
  useReruns.setState({ reexecucoes: new Map() })
})

export async function reexecutar(id: string) {
  if (useReruns.getState().reexecucoes.get(id)?.fase === 'rodando') return
  const mine = account
  put(id, { fase: 'rodando' })
  try {
    const comparacao = unwrap(await api.provenance.rerun(id))
    if (mine !== account) return
    put(id, { fase: 'pronto', comparacao })
    reloadJobs()
  } catch (error) {
    if (mine !== account) return
    put(id, { fase: 'erro', mensagem: errorMessage(error) })
    tellFailure('historico.reexecucao.toast.erro', error)
  }
}

export function fecharComparacao(id: string) {
  useReruns.setState(({ reexecucoes }) => ({
    reexecucoes: new Map([...reexecucoes].filter(([each]) => each !== id)),
  }))
}

function put(id: string, state: EstadoDaReexecucao) {
  useReruns.setState(({ reexecucoes }) => ({ reexecucoes: new Map(reexecucoes).set(id, state) }))
}
