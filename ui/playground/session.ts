import type { IpcResult } from '../../shared/result'
import type { RSessionEvalResult, RSessionEvent, RSessionState } from '../../shared/session'
import type { ConsoleLine } from '../runs'
import {
  api,
  duration,
  errorMessage,
  perFrame,
  type Stake,
  setStake,
  t,
  tn,
  useStore,
  whileSignedIn,
} from '../shell'
import { bringDraftBack, leaveDraft } from './draft'
import { addPlots, clearPlots } from './gallery'
import { lerHistorico } from './history'
import { append, emLinhas, MAX_LINHAS_CONSOLE, say, tipoDaLinha } from './lines'
import { EMPTY_SCREEN, isAlive, type Playground, usePlayground } from './state'

/** Something that R was asked to do. */
interface Asked {
  /** What its plots are called. */
  label: string
  /** How many lines it has printed. */
  printed: number
}

/** In the order in which R takes them: what it prints and draws belongs to the first. */
let waiting: Asked[] = []
let last: Asked | undefined

const events = perFrame<RSessionEvent>(apply)

/** Whose things are on the screen. */
let owner: number | null = null

whileSignedIn(() => {
  const { auth } = useStore.getState()
  const person = auth.state === 'signed-in' ? auth.session.user.id : null
  if (person !== owner) {
    owner = person
    waiting = []
    last = undefined
    clearPlots()
    leaveDraft()
    usePlayground.setState({ ...EMPTY_SCREEN, history: lerHistorico() })
    bringDraftBack()
  }
  const unsubscribe = api.r.session.onEvent(events.push)
  askSession()
  return () => {
    unsubscribe()
    events.flush()
  }
})

usePlayground.subscribe(({ session: { objects } }, before) => {
  if (objects.length === before.session.objects.length) return
  const atStake: Stake = {
    sentence: () => tn('playground.sessao.em_jogo', objects.length),
    endings: ['close', 'quit', 'sign-out'],
    // Whoever signs in next finds nothing of it.
    leave: async (ending) => (ending === 'sign-out' ? stop() : undefined),
  }
  setStake('r-session', objects.length > 0 ? atStake : null)
})

function apply(news: RSessionEvent[]) {
  const lines: ConsoleLine[] = []
  const plots: string[] = []
  let session: RSessionState | undefined
  const asked = waiting[0] ?? last
  for (const event of news) {
    if (event.type === 'status') session = event.state
    else if (event.type === 'plot') plots.push(event.path)
    else if (event.type !== 'result') {
      const texts = emLinhas(event.text)
      if (asked) asked.printed += texts.length
      // One event may hold more than the console keeps.
      for (const text of texts.slice(-MAX_LINHAS_CONSOLE))
        lines.push({ kind: tipoDaLinha(text, event.type === 'stderr'), text })
    }
  }
  if (session) usePlayground.setState({ session, bridgeFailure: null })
  append(lines)
  addPlots(plots, asked?.label ?? t('playground.grafico.sessao'))
}

export async function askSession() {
  try {
    const session = await api.r.session.state()
    events.flush() // what came before the answer is older than it
    usePlayground.setState({ session, bridgeFailure: null })
  } catch (error) {
    usePlayground.setState({ bridgeFailure: errorMessage(error) })
  }
  usePlayground.setState({ checking: false })
}

export function startSession() {
  return act('start', start)
}

export function endSession() {
  return act('stop', async () => {
    await stop()
    if (!isAlive(usePlayground.getState())) say('sys', t('playground.msg.encerrada'))
  })
}

export function restartSession() {
  return act('restart', async () => {
    say('sys', t('playground.msg.reiniciando'))
    await stop()
    await start()
  })
}

export function interromper() {
  return act('interrupt', async () => {
    await api.r.session.interrupt()
    events.flush()
    say('sys', t('playground.msg.interrupcao'))
  })
}

/** One at a time; the button that asked shows that it is being done. */
async function act(action: NonNullable<Playground['action']>, work: () => Promise<void>) {
  usePlayground.setState({ action })
  await work()
  usePlayground.setState({ action: null })
}

async function start() {
  say('sys', t('playground.msg.iniciando'))
  const answer = await api.r.session.start()
  events.flush()
  if (answer.ok) {
    const versao = answer.data.rVersion ?? t('playground.msg.versao_desconhecida')
    usePlayground.setState({ session: answer.data, bridgeFailure: null })
    say('info', t('playground.msg.pronta', { versao }))
  } else say('error', answer.error)
  await askSession()
}

async function stop() {
  await api.r.session.stop()
  await askSession()
}

/**
 * Has R do something and shows what came of it.
 * @param label What its plots are called.
 */
export async function askR(label: string, ask: () => Promise<IpcResult<RSessionEvalResult>>) {
  const asked = { label, printed: 0 }
  waiting.push(asked)
  last = asked
  const answer = await ask()
  events.flush()
  // Somebody else may have signed in since.
  if (!waiting.includes(asked)) return
  waiting = waiting.filter((other) => other !== asked)
  if (answer.ok) showAnswer(answer.data, asked)
  else append(emLinhas(answer.error).map((text) => ({ kind: 'error', text })))
  await askSession()
}

function showAnswer(result: RSessionEvalResult, { label, printed }: Asked) {
  const { ok, output, error, plots, durationMs } = result
  const extras = plots.length > 0 ? ` · ${tn('playground.msg.graficos', plots.length)}` : ''
  // A moment too short to measure would be written as a dash.
  const tempo = duration(Math.max(1, durationMs))
  // That R has ended is told at once, to whoever is there, and again to who had asked for something.
  const { lines } = usePlayground.getState()
  const isTold = lines.slice(lines.length - Math.min(printed, 3)).some(({ text }) => text === error)
  append([
    ...(printed > 0 ? [] : emLinhas(output).map((text) => ({ kind: tipoDaLinha(text, false), text }))),
    ...(ok || isTold ? [] : emLinhas(error).map((text) => ({ kind: 'error' as const, text }))),
    {
      kind: 'sys',
      text: t(ok ? 'playground.msg.resumo_ok' : 'playground.msg.resumo_falha', { tempo, extras }),
    },
  ])
  addPlots(plots, label)
  usePlayground.setState({ result })
}
