import { beforeEach, expect, test, vi } from 'vitest'
import { CHANNELS, EVENTS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import { tipoDoCaminho } from '../../shared/files'
import { traduzir } from '../../shared/i18n'
import type { Artifact, JobEvent, JobRecord } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import { connectBridge, type Translate, t, useStore } from '../shell'
import { removeJob } from './actions'
import { anexoDoArtefato, descricaoVisivel, rotaDeAbertura } from './attachment'
import './endings'
import { firstOfEachType, formatParamValue, groupArtifacts, metricValue } from './outputs'
import { detailOf, labelOf, outputCount } from './states'
import { reloadJobs, useJobs } from './store'

let answers: Record<string, unknown>
let emit: (event: keyof typeof EVENTS, payload: unknown) => void

beforeEach(() => {
  vi.useFakeTimers()
  const listeners = new Map<string, (payload: unknown) => void>()
  answers = {}
  emit = (event, payload) => listeners.get(EVENTS[event])?.(payload)
  connectBridge(
    createBridge({
      async invoke(channel, args) {
        const answer = answers[channel]
        if (typeof answer === 'function') return answer(...args)
        if (answer instanceof Error) throw answer
        return answer
      },
      on(channel, listener) {
        listeners.set(channel, listener)
        return () => listeners.delete(channel)
      },
    }),
  )
  useStore.setState({ auth: { state: 'signed-in' } as never, toasts: [] })
  return () => useStore.setState({ auth: { state: 'signed-out' } })
})

const job = (id: string, more: Partial<JobRecord> = {}) =>
  ({ id, state: 'running', progress: 0, artifacts: [], ...more }) as unknown as JobRecord
const line = (n: number): JobEvent => ({ jobId: 'a', type: 'stdout', text: `linha ${n}` })

test('a run that floods the console leaves one drawing per frame and its newest 4000 lines in order', () => {
  const drawings = vi.fn()
  useJobs.subscribe(drawings)
  for (let n = 0; n < 9999; n++) emit('jobEvent', line(n))
  expect(drawings).not.toHaveBeenCalled()
  vi.runAllTimers()
  expect(drawings).toHaveBeenCalledTimes(1)

  emit('jobEvent', { jobId: 'a', type: 'log', level: 'warn', text: 'quase' })
  emit('jobEvent', {
    jobId: 'a',
    type: 'state',
    state: 'succeeded',
    record: job('a', { state: 'succeeded' }),
  })
  vi.runAllTimers()
  const lines = useJobs.getState().consoleLines.a!
  expect(lines).toHaveLength(4000)
  expect(lines[0]!.text).toBe('linha 6001')
  expect(lines.slice(-2)).toEqual([
    { kind: 'warn', text: 'quase' },
    { kind: 'sys', text: '— execução concluída —' },
  ])
})

test('of the runs of batches the newest stay, with their consoles', () => {
  useJobs.setState({ jobs: [job('own', { state: 'succeeded' })], consoleLines: {} })
  for (let n = 0; n < 300; n++) {
    const jobId = `b${n}`
    emit('jobEvent', { jobId, type: 'stdout', text: 'x' })
    const record = job(jobId, { state: 'succeeded', batchId: 'lote' })
    emit('jobEvent', { jobId, type: 'state', state: 'succeeded', record })
  }
  vi.runAllTimers()
  const { jobs, consoleLines } = useJobs.getState()
  expect([jobs.length, jobs[0]!.id, jobs.at(-1)!.id]).toEqual([201, 'b299', 'own'])
  expect(Object.keys(consoleLines)).toHaveLength(200)
  // The back end tells of their outputs only when it is asked for one.
  expect([jobs[0]!, jobs.at(-1)!].map(outputCount)).toEqual([null, 0])
})

test('job events change the run they name, and an unknown run only gets a console', () => {
  const artifact = { type: 'file', title: 'mapa.nii' } as const
  useJobs.setState({ jobs: [job('b'), job('a')] })
  emit('jobEvent', { jobId: 'a', type: 'progress', progress: 40, message: 'Lendo' })
  emit('jobEvent', { jobId: 'a', type: 'artifact', artifact })
  emit('jobEvent', { jobId: 'x', type: 'progress', progress: 1 })
  emit('jobEvent', { jobId: 'x', type: 'stderr', text: 'ai' })
  emit('jobEvent', { jobId: 'c', type: 'state', state: 'canceled', record: job('c', { state: 'canceled' }) })
  vi.runAllTimers()
  const { jobs, consoleLines } = useJobs.getState()
  expect(jobs.map(({ id }) => id)).toEqual(['c', 'b', 'a'])
  expect(jobs[2]).toMatchObject({ progress: 40, progressMessage: 'Lendo', artifacts: [artifact] })
  expect(consoleLines).toEqual({ x: [{ kind: 'stderr', text: 'ai' }] })
})

test('very many outputs arrive without a copy for each, and the first of each type are drawn', () => {
  const before = job('a')
  useJobs.setState({ jobs: [before] })
  for (let n = 0; n < 50_000; n++) {
    emit('jobEvent', { jobId: 'a', type: 'artifact', artifact: { type: 'file', title: `f${n}` } })
  }
  emit('jobEvent', { jobId: 'a', type: 'artifact', artifact: { type: 'metric', title: 'auc' } })
  vi.runAllTimers()
  const { artifacts } = useJobs.getState().jobs[0]!
  expect([artifacts.length, artifacts[49_999]!.title, before.artifacts.length]).toEqual([50_001, 'f49999', 0])
  expect(firstOfEachType(artifacts, 2).map(({ title }) => title)).toEqual(['f0', 'f1', 'auc'])
})

test('an answer replaces the events that came before it', async () => {
  const artifact = { type: 'file', title: 'mapa.nii' } as const
  useJobs.setState({ jobs: [job('a')] })
  emit('jobEvent', { jobId: 'a', type: 'artifact', artifact })
  answers[CHANNELS.jobList] = [job('a', { artifacts: [artifact] })]
  await reloadJobs()
  vi.runAllTimers()
  expect(useJobs.getState().jobs[0]!.artifacts).toHaveLength(1)
})

test('runs beyond the usual number are listed, too', async () => {
  const kept = Array.from({ length: 700 }, (_, n) => job(`${n}`, { state: 'succeeded' }))
  answers[CHANNELS.jobList] = (limit: number) => kept.slice(0, limit)
  await reloadJobs()
  expect(useJobs.getState().jobs).toHaveLength(700)
})

test('the runs come with the sign-in and go with the sign-out', async () => {
  useStore.setState({ auth: { state: 'signed-out' } })
  answers[CHANNELS.jobList] = [job('a')]
  useStore.setState({ auth: { state: 'signed-in' } as never })
  await vi.runAllTimersAsync()
  expect(useJobs.getState().jobs).toMatchObject([{ id: 'a' }])
  emit('jobEvent', line(1))
  useStore.setState({ auth: { state: 'signed-out' } })
  emit('jobEvent', line(2))
  vi.runAllTimers()
  expect(useJobs.getState()).toEqual({ jobs: [], consoleLines: {}, activeJobId: null, problem: null })
})

test('runs without a label are told apart, and one that ends out of sight says so', () => {
  const run = (state: JobRecord['state'], more = {}) =>
    job('a', { state, scriptTitle: 'Grupos', label: 'Grupos', inputFiles: ['/d/clinica.tsv'], ...more })
  const card = { id: 'grupos', params: [{ name: 'v', type: 'column' }] } as unknown as RScriptMeta
  const artifacts: Artifact[] = [{ type: 'metric', title: 'Valor de p', value: 6e-22 }]
  const ended = run('succeeded', { scriptId: 'grupos', params: { v: 'idade' }, artifacts })
  expect(detailOf(t, ended, card)).toBe('clinica.tsv · idade · Valor de p < 0,001')
  expect(detailOf(t, { ...ended, label: 'Piloto' }, card)).toBe('Grupos')

  useJobs.setState({ jobs: [run('running')] })
  useJobs.setState({ jobs: [run('running', { progress: 50 })] })
  useJobs.setState({ jobs: [ended] })
  useJobs.setState({ jobs: [{ ...ended }] })
  expect(useStore.getState().toasts.map(({ title }) => title)).toEqual(['Execução concluída'])
})

test('a run of a batch is called by its participant and the analysis, in the language of the screen', () => {
  const told = { scriptId: 'comparacao-grupos', scriptTitle: 'Comparação', label: 'sub-01: Comparação' }
  const english: Translate = (key) => traduzir('en', key)
  expect(labelOf(english, job('a', { ...told, batchId: 'b' }))).toBe('sub-01: Comparison between groups')
  expect(labelOf(english, job('a', told))).toBe('sub-01: Comparação')
})

test('a batch is told of once, with what failed', () => {
  const run = (state: JobRecord['state']) => job('a', { state, batchId: 'b', inputFiles: [] })
  useJobs.setState({ jobs: [run('running')] })
  useJobs.setState({ jobs: [run('failed')] })
  const batch = { estado: 'concluido', cohortNome: 'Dez exames', scriptId: 'x', scriptTitulo: 'Viés' }
  const itens = [{ estado: 'ok' }, { estado: 'erro' }, { estado: 'pulado' }]
  emit('batchEvent', { tipo: 'item', batch: { ...batch, itens } })
  emit('batchEvent', { tipo: 'fim', batch: { ...batch, itens } })
  expect(useStore.getState().toasts).toMatchObject([
    { kind: 'warning', message: 'Viés · Dez exames · deram certo 2 de 3' },
  ])
})

test('a run that could not be removed is not reported as removed', async () => {
  useJobs.setState({ jobs: [job('a'), job('b')] })
  answers[CHANNELS.jobList] = [job('a'), job('b')]
  answers[CHANNELS.jobGet] = { ok: true, data: job('a') }
  answers[CHANNELS.jobDelete] = new Error('EBUSY')
  expect(await removeJob('a')).toBe(false)
  answers[CHANNELS.jobGet] = { ok: false, error: 'gone' }
  expect(await removeJob('a')).toBe(true)
  expect(useStore.getState().toasts.map(({ kind }) => kind)).toEqual(['error', 'success'])
})

test('outputs by the way they are shown, and their values', () => {
  const types = ['metric', 'image', 'table', 'html', 'model'] as const
  const artifacts = types.map((type) => ({ type, title: type }))
  const groups = groupArtifacts([
    ...artifacts,
    { type: 'table', title: 'rows', table: { columns: [], rows: [], totalRows: 0 } },
  ])
  expect(Object.values(groups).map((group) => group.map(({ title }: Artifact) => title).join())).toEqual([
    'metric',
    'image',
    'rows',
    'html',
    'table,model',
  ])
  const values = [
    { value: 0 },
    { value: 12345 },
    { value: 0.00001234 },
    { value: 'TRUE' },
    { content: ' 7 ' },
    {},
  ]
  expect(values.map((value) => metricValue({ type: 'metric', title: '', ...value }))).toEqual([
    '0',
    '12.345',
    '1,23e-5',
    'TRUE',
    '7',
    '—',
  ])
})

test.each([
  [true, 'sim'],
  [null, '—'],
  [' ', '—'],
  [[], '—'],
  [[1, [2.5, 'a']], '1, 2,5, a'],
  [1_000_000, '1,00e+6'],
  [202_420, '202420'], // a seed that lost digits would repeat another run
  [0.123456, '0,123456'],
  [{ a: 1 }, '{"a":1}'],
])('the parameter %j reads %s', (value, text) => {
  expect(formatParamValue(t, value)).toBe(text)
})

test('an output opens over the file that it belongs to', () => {
  const t1 = '/d/t1.nii.gz'
  const mask = '/r/mascara.nii'
  const eeg = 'C:\\dados\\REC.EDF'
  const over = (path: string, inputs: string[], description?: string) => {
    const attachment = anexoDoArtefato({ path, description }, inputs)
    return attachment && `${attachment.param} ${attachment.base}`
  }
  expect(over(mask, [t1, '/d/idades.tsv'])).toBe(`overlay ${t1}`)
  expect(over(mask, [t1, '/d/t2.nii.gz'])).toBeNull()
  expect(over(mask, [mask, t1])).toBe(`overlay ${t1}`)
  expect(over(mask, [], `Lesões\n  @SOBRE   ${t1}  `)).toBe(`overlay ${t1}`)
  expect(over(mask, [t1], '@sobre: /d/idades.tsv')).toBeNull()
  expect(over(mask, [t1], `@sobre: ${mask}`)).toBeNull()
  expect(over(mask, [t1], '@sobre:')).toBeNull()
  expect(over('/r/eventos.TSV', [eeg, t1])).toBe(`annotations ${eeg}`)
  expect(over('/r/figura.png', [t1])).toBeNull()
  expect(rotaDeAbertura(mask, anexoDoArtefato({ path: mask }, [t1]))).toEqual({ path: t1, overlay: mask })
  expect(rotaDeAbertura(mask, null)).toEqual({ path: mask })

  const kinds = {
    '/j/out/sinal.json': 'eeg',
    '/a/X.NII.GZ': 'nifti',
    'a.b.nii': 'nifti',
    'C:\\a.b\\leia-me': 'unknown',
    '.nii': 'unknown',
  }
  for (const [path, kind] of Object.entries(kinds)) expect([path, tipoDoCaminho(path)]).toEqual([path, kind])

  expect(descricaoVisivel(' como está ')).toBe(' como está ')
  expect(descricaoVisivel('Uma linha\r\n@sobre: /d/t1.nii\r\nOutra')).toBe('Uma linha\r\n\r\nOutra')
  expect(descricaoVisivel('@sobre\n @Sobre: x')).toBeNull()
})
