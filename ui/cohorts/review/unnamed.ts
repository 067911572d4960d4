import { create } from 'zustand'
import { EVERY_ENDING, setStake, tn } from '../../shell'
import { type Decisions, NONE } from './decisions'

const useStore = create<{ queues: ReadonlyMap<string, Decisions> }>()(() => ({ queues: new Map() }))

/** What was decided on a queue before any name was typed. It outlives the tab, and leaving the application asks. */
export function useUnnamed(path: string): Decisions {
  return useStore(({ queues }) => queues.get(path)) ?? NONE
}

export function setUnnamed(path: string, decisions: Decisions) {
  const before = useStore.getState().queues
  if (decisions.size === 0 && !before.has(path)) return
  const queues = new Map(before)
  if (decisions.size > 0) queues.set(path, decisions)
  else queues.delete(path)
  useStore.setState({ queues })
  setStake('blind-review', queues.size > 0 ? { sentence, endings: EVERY_ENDING, leave } : null)
}

function sentence() {
  let count = 0
  for (const decisions of useStore.getState().queues.values()) count += decisions.size
  return tn('qc_coorte.fila.sem_nome', count)
}

/** The next to sign in is somebody else. */
async function leave() {
  for (const path of useStore.getState().queues.keys()) setUnnamed(path, NONE)
}
