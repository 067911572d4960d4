/*
 * Answers the calls of an R session from one state held in a closure. Each change replaces that
 * state and emits it as a status event. Evaluating and loading share one path, which goes from
 * busy to ready and returns a numbered result, and interrupting resolves the promise on which a
 * sleeping evaluation waits.
 */
import { success } from '../../../shared/result'
import type { RSessionObject, RSessionState } from '../../../shared/session'
import type { Answers, Emit } from './sampleData'

const STOPPED: RSessionState = {
  status: 'parada',
  id: null,
  startedAt: null,
  objects: [],
  memoryBytes: null,
  rVersion: '4.4.1',
}

/**
 * An R session that computes nothing: it prints the code that it gets, and knows the objects that this code or a
 * loaded file names. Code with "Sys.sleep" goes on until it is interrupted.
 */
export function sampleSession(emit: Emit): Answers {
  let state = STOPPED
  let requests = 0
  let interrupt = () => {}
  // Makes a new object rather than writing into the old one, because `state` starts as the shared
  // `STOPPED`, which `rSessionStop` needs unchanged.
  const change = (news: Partial<RSessionState>) => {
    state = { ...state, ...news }
    emit('rSession', { type: 'status', state })
  }
  // An object of the same name is dropped first and the new one goes to the end, so assigning `x`
  // twice leaves one `x`.
  const withObject = (name: string, className: string, summary: string): RSessionObject[] => [
    ...state.objects.filter((object) => object.name !== name),
    { name, className, summary, sizeBytes: 28_883_584 },
  ]
  const answer = async (output: string, objects: RSessionObject[], sleeps = false) => {
    change({ status: 'ocupada' })
    emit('rSession', { type: 'stdout', text: output })
    // Hands `resolve` to `interrupt`. Until that is called, the status stays busy and the caller
    // gets no result.
    if (sleeps) await new Promise<void>((resolve) => (interrupt = resolve))
    change({ status: 'pronta', objects })
    const error = sleeps ? { error: 'Comando interrompido.' } : {}
    return success({
      requestId: `${++requests}`,
      ok: !sleeps,
      output,
      ...error,
      plots: [],
      durationMs: 300,
    })
  }
  return {
    rSessionState: () => state,
    rSessionStart: () => {
      change({ status: 'pronta', startedAt: new Date().toISOString(), memoryBytes: 432_013_312 })
      return success(state)
    },
    rSessionStop: () => {
      change(STOPPED)
      return null
    },
    rSessionInterrupt: () => {
      interrupt()
      return null
    },
    rSessionEval: (code) => {
      // The `m` flag lets `^` match at the start of any line, but only the first match counts: "a
      // <- 1" with "b <- 2" on the next line names just `a`.
      const name = /^([\w.]+) <- /m.exec(code)?.[1]
      const objects = name ? withObject(name, 'numeric', '1') : state.objects
      return answer(code, objects, code.includes('Sys.sleep'))
    },
    rSessionLoad: ({ path, objectName }) =>
      answer(path, withObject(objectName, 'niftiImage', '182 × 218 × 182, de 0 a 1184')),
  }
}
