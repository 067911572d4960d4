/*
 * Runs the playground's stores and functions against a fake back end, then checks the console
 * lines, plots, drafts, history and queue they leave behind. r.answer sets what a call gets back
 * and r.emit sends a session event. Before each test person 1 signs in and a session starts.
 * Several tests hold a promise back, so that they decide when an answer arrives while something
 * else is going on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { RSessionEvalResult, RSessionState } from '../../shared/session'
import { atStake, t, useStore } from '../shell'
import { connectFakeBackEnd, type FakeBackEnd } from '../shell/dev/fakeBridge'
import { escolherPasta, gerar, useAssistente } from './assistant/state'
import { clearPlots } from './gallery'
import { keepCommand, lerHistorico } from './history'
import { tipoDaLinha } from './lines'
import { carregar, enfileirar, nomeSugerido, useLoading } from './load'
import { changeCode, executar, runFromEditor } from './run'
import { startSession } from './session'
import { EMPTY_SCREEN, usePlayground } from './state'

let r: FakeBackEnd
const shown = () => usePlayground.getState()
const texts = () => shown().lines.map(({ text }) => text)
/**
 * A user id is all that the history's key needs of a session; the cast lets the rest be left out.
 */
const signIn = (id: number) =>
  useStore.setState({ auth: { state: 'signed-in', session: { user: { id } } } as never })
const signOut = () => useStore.setState({ auth: { state: 'signed-out' } })

beforeEach(async () => {
  // A new map for each test, so that no history carries over from the one before.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  r = connectFakeBackEnd(new URLSearchParams())
  signIn(1)
  await startSession()
  // Whatever starting the session wrote goes, so that texts() holds just what the test itself
  // caused.
  usePlayground.setState({ lines: [] })
  // Vitest runs the returned function after each test. clearPlots also forgets the paths already
  // seen, which would otherwise be skipped if a later test drew them again.
  return () => {
    signOut()
    clearPlots()
    usePlayground.setState(EMPTY_SCREEN)
  }
})

const answer = (news: Partial<RSessionEvalResult>) => ({
  ok: true as const,
  data: { requestId: 'a', ok: true, output: '', plots: [], durationMs: 0, ...news },
})

test('what a command printed stands in the console once, streamed or not', async () => {
  r.answer({
    rSessionEval: (code) => {
      // The streamed text differs from the answer's output in its line ends and its missing last
      // newline, yet both stand for the same two lines.
      if (code === 'streamed') r.emit('rSession', { type: 'stdout', text: 'um\r\ndois' })
      return answer({
        output: 'um\ndois\n',
        ok: code !== 'wrong',
        error: code === 'wrong' ? 'não há x' : undefined,
      })
    },
  })
  // Each command is awaited, since executar turns down a second one while the first runs. "wrong"
  // comes twice because equal output from a new command must be shown again.
  for (const code of ['streamed', 'not\nstreamed', 'wrong', 'wrong']) await executar(code)
  // A duration of 0 is expected to read as 1 ms.
  expect(texts()).toEqual([
    ...['> streamed', 'um', 'dois', 'Pronto em 1 ms'],
    ...['> not', '+ streamed', 'um', 'dois', 'Pronto em 1 ms'],
    ...['> wrong', 'um', 'dois', 'não há x', 'Parou com erro em 1 ms'],
    ...['> wrong', 'um', 'dois', 'não há x', 'Parou com erro em 1 ms'],
  ])
})

test('what was written comes back with its person, and goes once it has run', async () => {
  vi.useFakeTimers()
  const drafts = new Map([['old', 'x <- 1']])
  // One map serves both people, so this flag makes the list empty for anyone but person 5.
  let isHers = true
  r.answer({
    draftList: () => ({ ok: true, data: isHers ? [...drafts.keys()].map((id) => ({ id })) : [] }),
    draftRead: (id) => ({ ok: true, data: { text: drafts.get(id) } }),
    draftKeep: ({ id, text }) => ({ ok: !!drafts.set(id, text), data: null }),
    draftDrop: (id) => ({ ok: drafts.delete(id), data: null }),
    rSessionEval: () => answer({}),
  })
  const change = async (person: number) => {
    isHers = person === 5
    signOut()
    signIn(person)
    // Well past the second that the draft's keeper is told to wait; advancing asynchronously also
    // lets pending promises settle.
    await vi.advanceTimersByTimeAsync(5000)
  }
  await change(5)
  expect(shown().code).toBe('x <- 1')
  changeCode('x <- 2')
  // No time passes between the change and signing out, yet "x <- 2" has to be kept, and under the
  // adopted id "old" rather than a new one.
  await change(6)
  expect([shown().code, ...drafts]).toEqual(['', ['old', 'x <- 2']])
  await change(5)
  expect(shown().code).toBe('x <- 2')
  // runFromEditor empties the editor only when the session is alive, and it is the emptied editor
  // that lets the draft go.
  startSession()
  await vi.advanceTimersByTimeAsync(5000)
  runFromEditor()
  await vi.advanceTimersByTimeAsync(5000)
  expect(drafts.size).toBe(0)
  vi.useRealTimers()
})

test('a plot is shown once, under what drew it, also when R is asked for something else meanwhile', async () => {
  let finish = () => {}
  const finished = new Promise<void>((resolve) => (finish = resolve))
  const drawn = { type: 'plot', requestId: 'a', path: '/p/1.png' } as const
  r.answer({
    rSessionEval: async () => {
      await finished
      // The path is told of twice, by this event and by the answer, and must give one plot.
      r.emit('rSession', drawn)
      return answer({ plots: [drawn.path] })
    },
    rSessionLoad: () => answer({ plots: ['/p/2.png'] }),
  })
  const run = executar('plot(1)')
  enfileirar(['/dados/t1.nii.gz'])
  // carregar doesn't look at runningSince, so this load overlaps the command that still waits for
  // finish().
  const load = carregar()
  finish()
  await Promise.all([run, load])
  expect(
    shown()
      .plots.map(({ caminho, comando }) => [caminho, comando])
      .sort(),
  ).toEqual([
    ['/p/1.png', 'plot(1)'],
    ['/p/2.png', t('playground.carga.comando', { nome: 't1' })],
  ])
})

test('objects are at stake, and stay with the person who made them', async () => {
  const objects = [{ name: 'x', className: 'numeric', summary: '1', sizeBytes: 56 }]
  const state = { ...shown().session, objects } satisfies RSessionState
  r.answer({ rSessionState: () => state })
  r.emit('rSession', { type: 'status', state })
  await vi.waitFor(() => expect(atStake('quit')).toHaveLength(1))
  expect(atStake('sign-out')).toHaveLength(1)
  expect(atStake('reload')).toEqual([])
  keepCommand('x <- 1')
  usePlayground.setState({ code: 'mean(x)' })

  signOut()
  signIn(1)
  // The same person finds code and history again; person 2, below, must find neither.
  expect(shown()).toMatchObject({ code: 'mean(x)', history: ['x <- 1'] })
  signOut()
  r.answer({ rSessionState: () => ({ ...state, objects: [] }) })
  signIn(2)
  expect(shown()).toMatchObject({ code: '', history: [], session: { objects: [] } })
  expect(atStake('quit')).toEqual([])
})

test('what is asked while a folder is being read takes its summary along', async () => {
  let arrive = () => {}
  const late = new Promise<void>((resolve) => (arrive = resolve))
  const contexto = { folderPath: '/d', files: [] }
  const asked: unknown[] = []
  r.answer({
    settingsChooseFolder: () => '/d',
    assistantScan: () => late.then(() => ({ ok: true, data: contexto }) as never),
    assistantGenerate: (request) => {
      asked.push(request)
      return { ok: true, data: { code: 'x' } } as never
    },
  })
  useAssistente.setState({ pedido: 'médias' })
  const scanned = escolherPasta()
  // Makes sure the scan is under way before gerar is called, since its request must wait for the
  // folder's summary.
  await vi.waitFor(() => expect(useAssistente.getState().escaneando).toBe(true))
  const generated = gerar('novo')
  arrive()
  await Promise.all([generated, scanned])
  expect(asked).toMatchObject([{ prompt: 'médias', contexto }])
})

test('what the assistant was asked by somebody who has signed out is shown to nobody', async () => {
  let arrive = () => {}
  const late = new Promise<void>((resolve) => (arrive = resolve))
  // Taken before pedido is set, so the comparison at the end also demands that the request's text
  // is gone.
  const before = useAssistente.getState()
  r.answer({
    settingsChooseFolder: () => '/d',
    assistantScan: () => late.then(() => ({ ok: true, data: { folderPath: '/d' } }) as never),
    assistantGenerate: () => late.then(() => ({ ok: true, data: { code: 'x' } }) as never),
  })
  useAssistente.setState({ pedido: 'médias' })
  const generated = gerar('novo')
  const scanned = escolherPasta()
  await vi.waitFor(() => expect(useAssistente.getState().escaneando).toBe(true))
  // Both answers are still held back here and arrive only once nobody is signed in.
  signOut()
  arrive()
  await Promise.all([generated, scanned])
  expect(useAssistente.getState()).toEqual(before)
})

test('the history keeps the newest 200 commands, as far as a million characters go', () => {
  for (const command of ['a', 'b', 'b', 'a']) keepCommand(command)
  // Only neighbouring repeats merge: the second "b" replaces the first, while the last "a" stays
  // beside the earlier one.
  expect(lerHistorico()).toEqual(['a', 'b', 'a'])
  for (let n = 0; n < 201; n++) keepCommand(`${n}`)
  expect(lerHistorico()).toHaveLength(200)
  // 3 commands and 201 more make 204; the oldest four, "a", "b", "a" and "0", fall out.
  expect(lerHistorico()[0]).toBe('1')
  for (let n = 0; n < 6; n++) keepCommand(`${n}`.repeat(190_000))
  // Five commands of 190,000 characters make 950,000; the sixth would bring them to 1,140,000, so
  // it and all older ones are left out of storage. The store in memory is bound by number alone
  // and keeps 200.
  expect(lerHistorico().map((command) => command[0])).toEqual(['1', '2', '3', '4', '5'])
  expect(shown().history).toHaveLength(200)
  // Valid JSON that isn't a list must read as an empty history.
  localStorage.setItem('lumacrest.playground.historico.1', '{"a":1}')
  expect(lerHistorico()).toEqual([])
})

test('a file that R refuses makes room for the next one', async () => {
  r.answer({ rSessionLoad: () => ({ ok: false, error: 'Não lê.' }) })
  enfileirar(['/d/a.svg', 'C:\\dados\\função.csv'])
  // "TRUE" fits the pattern for names, so it is the list of reserved words that refuses it, before
  // R is asked.
  useLoading.setState({ name: 'TRUE' })
  await carregar()
  expect(useLoading.getState()).toMatchObject({
    queue: { length: 2 },
    nameError: t('playground.carga.nome.reservado'),
  })
  useLoading.setState({ name: ' a ' })
  const loading = carregar()
  // Arrives during the load and so must end up behind the file that already waited. That file's
  // name becomes "fun__o", as "ç" and "ã" each turn into an underscore.
  enfileirar(['/d/b.csv'])
  await loading
  expect(texts()).toEqual(['Carregando a.svg em a', 'Não lê.'])
  expect(useLoading.getState()).toMatchObject({
    queue: ['C:\\dados\\função.csv', '/d/b.csv'],
    name: 'fun__o',
    loading: false,
  })
})

test.each([
  ['/d/sub-01_T1w.nii.gz', 'sub_01_T1w'],
  ['01_dados.csv', 'dados'],
  ['123.csv', 'img_3'],
  ['img.png', 'img_3'],
  ['/d/if.csv', 'if_2'],
  [`${'a'.repeat(79)}.tsv`, 'a'.repeat(64)],
  [`${'b'.repeat(79)}.tsv`, `${'b'.repeat(62)}_2`],
])('%s becomes the object %s', (path, name) => {
  // "123.csv" loses its digits and falls back to "img"; as that and "img_2" are taken, it ends as
  // "img_3". "if" is free but reserved, so it gets a suffix too.
  expect(nomeSugerido(path, ['img', 'img_2', 'b'.repeat(64)])).toBe(name)
})

test.each([
  ['  Warning message:', false, 'warn'],
  ['There were 12 warnings', true, 'warn'],
  ['ERRO em f(x)', false, 'error'],
  ['Error: x', true, 'error'],
  ['um erro', false, 'stdout'],
  ['lendo', true, 'stderr'],
] as const)('%s', (text, fromErrors, kind) => {
  // A warning or error word at the start outweighs the stream the text came from; in "um erro" it
  // comes later and doesn't count.
  expect(tipoDaLinha(text, fromErrors)).toBe(kind)
})
