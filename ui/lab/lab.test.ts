import { beforeEach, expect, test } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import type { JobRequest } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import { useJobs } from '../runs'
import { connectBridge, useStore } from '../shell'
import { escolherPastaIA, gerarComIA, useAssistente } from './assistant/state'
import {
  changeCode,
  changeValue,
  chooseCode,
  restaurarOriginal,
  salvarCopia,
  selecionarScript,
} from './cards'
import { escolherArquivos, tabelaFonte } from './inputs'
import { belongs, executar, followJob } from './run'
import { useLab } from './state'

const empty = useLab.getState()
/** The cards on disk: their code by their id. */
let disk: Map<string, string>
/** What a request answers, when not the usual. A promise holds the answer back. */
let answers: Partial<Record<keyof typeof CHANNELS, unknown>>
let asked: [channel: string, argument: unknown][]
let accounts = 0

const card = (id: string): RScriptMeta => ({
  id,
  title: id,
  category: 'estatistica',
  summary: '',
  description: '',
  packages: [],
  inputs: { kinds: ['table'], min: 1, max: 3, label: 'Tabela' },
  params: [{ name: 'dobras', label: 'Dobras', type: 'integer', default: 5 }],
  tags: [],
  builtin: !id.endsWith('-editado'),
  filePath: `/${id}.R`,
})

const usual: Partial<Record<string, (argument: never) => unknown>> = {
  [CHANNELS.scriptRead]: (id: string) => ({ meta: card(id), code: disk.get(id) }),
  [CHANNELS.scriptSaveUserCopy]({ id, code }: { id: string; code: string }) {
    const saved = card(id.endsWith('-editado') ? id : `${id}-editado`)
    disk.set(saved.id, `# ${saved.id}\n${code}`)
    return saved
  },
  [CHANNELS.jobRun]: () => ({ id: 'j', state: 'pending', jobDir: '/jobs/j' }),
}

beforeEach(() => {
  disk = new Map([
    ['a', 'codigo a'],
    ['b', 'codigo b'],
  ])
  answers = {}
  asked = []
  useLab.setState(empty, true)
  const values = new Set<string>([
    CHANNELS.fsPickFiles,
    CHANNELS.scriptsList,
    CHANNELS.jobList,
    CHANNELS.settingsChooseFolder,
  ])
  connectBridge(
    createBridge({
      async invoke(channel, [argument]) {
        asked.push([channel, argument])
        const own = Object.entries(answers).find(
          ([key]) => CHANNELS[key as keyof typeof CHANNELS] === channel,
        )
        const data = own ? await own[1] : (usual[channel]?.(argument as never) ?? [])
        return values.has(channel) ? data : { ok: true, data }
      },
      on: () => () => {},
    }),
  )
  useJobs.setState({ jobs: [] })
  useStore.setState({
    toasts: [],
    rInfo: { available: true } as never,
    auth: { state: 'signed-in', session: { user: { id: ++accounts } } } as never, // drafts are each person's own
  })
})

function later() {
  let arrive = () => {}
  const promise = new Promise<void>((resolve) => {
    arrive = resolve
  })
  return { promise, arrive }
}

test('of two cards chosen quickly, the second stays, however late the first comes', async () => {
  const { promise, arrive } = later()
  answers.scriptRead = promise.then(() => ({ meta: card('a'), code: 'codigo a' }))
  const first = selecionarScript('a')
  delete answers.scriptRead
  await selecionarScript('b')
  arrive()
  await first
  expect(useLab.getState()).toMatchObject({ codigo: 'codigo b', carregando: false, meta: { id: 'b' } })
})

test('what was typed into a card is there again after a look at another, until it is given up', async () => {
  await selecionarScript('a')
  changeCode('meu codigo')
  changeValue('dobras', '10')
  await selecionarScript('b')
  expect(useLab.getState()).toMatchObject({ codigo: 'codigo b', valores: { dobras: '5' } })
  await selecionarScript('a')
  expect(useLab.getState()).toMatchObject({
    codigo: 'meu codigo',
    codigoOriginal: 'codigo a',
    valores: { dobras: '10' },
  })
  await restaurarOriginal()
  expect(useLab.getState()).toMatchObject({ codigo: 'codigo a', valores: { dobras: '5' } })
})

test('code that was typed before the application ended is there again, until it is given up', async () => {
  answers.draftList = ['new', 'old'].map((id) => ({ id, kind: 'code', of: 'a' }))
  answers.draftRead = { text: 'de ontem' }
  await selecionarScript('a')
  expect(useLab.getState()).toMatchObject({ codigo: 'de ontem', codigoOriginal: 'codigo a' })
  await restaurarOriginal()
  const dropped = () => asked.filter(([channel]) => channel === CHANNELS.draftDrop).map(([, id]) => id)
  await expect.poll(dropped).toEqual(['old', 'new'])
  expect(useLab.getState().codigo).toBe('codigo a')
})

test('saving opens the copy with the parameters as they were', async () => {
  await selecionarScript('a')
  changeCode('mudado')
  changeValue('dobras', '10')
  await salvarCopia()
  expect(useLab.getState()).toMatchObject({
    meta: { id: 'a-editado' },
    codigo: '# a-editado\nmudado',
    codigoOriginal: '# a-editado\nmudado',
    valores: { dobras: '10' },
  })
  await selecionarScript('a')
  expect(useLab.getState().codigo).toBe('codigo a')
})

test.each(['a', 'a-editado'])('what is typed into %s while it is being saved stays', async (id) => {
  disk.set('a-editado', 'codigo')
  await selecionarScript(id)
  changeCode('enviado')
  const { promise, arrive } = later()
  answers.scriptsList = promise.then(() => [])
  const saving = salvarCopia()
  changeCode('enviado e mais')
  arrive()
  await saving
  expect(useLab.getState()).toMatchObject({
    meta: { id: 'a-editado' },
    codigo: 'enviado e mais',
    codigoOriginal: '# a-editado\nenviado',
  })
})

test('a save that ends after another card was chosen leaves that card alone, and loses nothing', async () => {
  await selecionarScript('a')
  changeCode('enviado')
  const { promise, arrive } = later()
  answers.scriptsList = promise.then(() => [])
  const saving = salvarCopia()
  changeCode('enviado e mais')
  await selecionarScript('b')
  changeCode('outro')
  arrive()
  await saving
  expect(useLab.getState()).toMatchObject({ meta: { id: 'b' }, codigo: 'outro' })
  await selecionarScript('a')
  expect(useLab.getState().codigo).toBe('enviado e mais')
})

test('two presses start one run, with the edited code only when it differs', async () => {
  await selecionarScript('a')
  useLab.setState({ entradas: ['/x.tsv'] })
  await Promise.all([executar(), executar()])
  await executar() // the first is still on
  const runs = () => asked.filter(([channel]) => channel === CHANNELS.jobRun).map(([, request]) => request)
  const request = { scriptId: 'a', inputFiles: ['/x.tsv'], params: { dobras: 5 } }
  expect(runs()).toEqual([request])

  useLab.setState({ jobId: null })
  changeCode('mudado')
  await executar()
  expect(runs()[1]).toEqual({ ...request, code: 'mudado' })
})

test('another card makes room for another run, and the one that is open lets go of nothing', async () => {
  await selecionarScript('a')
  useLab.setState({ entradas: ['/x.tsv'] })
  await executar()
  await selecionarScript('a')
  expect(useLab.getState().jobId).toBe('j')
  await selecionarScript('b')
  expect(useLab.getState()).toMatchObject({ jobId: null, entradas: ['/x.tsv'] })
  await executar()
  expect(asked.filter(([channel]) => channel === CHANNELS.jobRun)).toHaveLength(2)
})

test.each([
  ['editado', null, 'run', 'editado'],
  ['editado', null, 'editor', undefined],
  ['codigo a', 'esquecido', 'run', undefined],
  ['codigo a', 'esquecido', 'editor', 'esquecido'],
  ['codigo a', null, null, undefined],
  ['esquecido', 'esquecido', null, 'esquecido'],
] as const)(
  'a run of %j repeated over the draft %j: with that of the %s',
  async (ran, draft, choice, sent) => {
    await selecionarScript('a')
    if (draft) changeCode(draft)
    useLab.setState({ entradas: ['/x.tsv'] })
    answers.fsReadText = ran
    await selecionarScript('a', { params: {}, codeFile: '/jobs/j/script.R' })
    const runs = () => asked.filter(([channel]) => channel === CHANNELS.jobRun)
    if (choice) {
      await executar()
      expect(runs()).toEqual([])
      chooseCode(choice)
    }
    await executar()
    expect(runs()).toMatchObject([[CHANNELS.jobRun, { scriptId: 'a' }]])
    expect((runs()[0]![1] as JobRequest).code).toBe(sent)
  },
)

test('a run that waits for its model holds up no other card, and calls nobody back', async () => {
  await selecionarScript('a')
  useLab.setState({ entradas: ['/x.tsv'] })
  const { promise, arrive } = later()
  answers.jobRun = promise.then(() => ({ id: 'first' }))
  const first = executar()
  await selecionarScript('b')
  answers.jobRun = { id: 'second' }
  await executar()
  arrive()
  await first
  expect(useLab.getState()).toMatchObject({ meta: { id: 'b' }, jobId: 'second', iniciando: false })
})

test.each([
  ['succeeded', false, 'resultados'],
  ['succeeded', true, 'console'],
  ['failed', false, 'console'],
])('a run that %s, with a tab chosen meanwhile: %s, ends on %s', async (state, isTabChosen, shown) => {
  const job = (state: string) => ({
    jobs: [{ id: 'j', state, artifacts: [{ type: 'metric' }], inputFiles: [] } as never],
  })
  followJob('j')
  useLab.setState({ isTabChosen })
  useJobs.setState(job('running'))
  useJobs.setState(job(state))
  expect(useLab.getState().abaDireita).toBe(shown)
})

test('what was affirmed of files stays with the run of these files alone, by the same model', () => {
  const decision = { cardId: 'a', modelId: 'm-eeg', entradas: ['/t1.nii', '/flair.nii'] }
  const tags = ['m-eeg', 'n-eeg']
  const options = ['m', 'n'].map((value) => ({ value, label: value }))
  const params: RScriptMeta['params'] = [{ name: 'rede', label: 'Rede', type: 'select', options }]
  const run = (id: string, inputs: string[], { cardId }: { cardId?: string } = decision, rede = 'm') =>
    belongs({ ...decision, cardId }, { id, tags, params }, inputs, { rede })
  expect(run('a', ['/t1.nii', '/flair.nii'])).toBe(true)
  expect(run('a', ['/t1.nii'])).toBe(false)
  expect(run('a', ['/t1.nii', '/flair.nii'], decision, 'n')).toBe(false)
  expect(run('b', ['/t1.nii', '/flair.nii'])).toBe(false)
  expect(run('b', ['/t1.nii', '/flair.nii'], {})).toBe(true)
})

test('files are asked about anew when chosen again, and beyond what the card takes push out the oldest', async () => {
  await selecionarScript('a')
  useLab.setState({ entradas: ['1', '2'], infoArquivos: { 1: null, 2: null } })
  answers.fsPickFiles = ['2', '3']
  await escolherArquivos()
  expect(useLab.getState()).toMatchObject({ entradas: ['1', '2', '3'], infoArquivos: { 1: null } })
  expect(useLab.getState().infoArquivos).not.toHaveProperty('2')
  expect(useStore.getState().toasts).toEqual([])
  answers.fsPickFiles = ['4', '5', '6']
  await escolherArquivos()
  expect(useLab.getState().entradas).toEqual(['4', '5', '6'])
  expect(useStore.getState().toasts[0]?.message).toContain('de 1 a 3 arquivos')
})

test('the columns come from the first table, by its kind or, while that is unknown, by its name', () => {
  const info = (kind: string) => ({ kind }) as never
  const source = (infoArquivos: object) =>
    tabelaFonte({ entradas: ['a.csv', 'b', 'c.TSV'], infoArquivos: infoArquivos as never })
  expect(source({})).toBe('a.csv')
  expect(source({ 'a.csv': info('text'), b: info('table') })).toBe('b')
  expect(source({ 'a.csv': info('text'), b: info('text'), 'c.TSV': null })).toBe('c.TSV')
})

test('what the assistant was asked by somebody who has signed out is shown to nobody', async () => {
  const { promise, arrive } = later()
  answers.assistantStatus = { available: true }
  answers.settingsChooseFolder = '/d'
  answers.assistantScan = promise.then(() => ({ folderPath: '/d' }))
  answers.assistantGenerate = promise.then(() => ({ code: 'x' }))
  const before = useAssistente.getState()
  useAssistente.setState({ pedido: 'médias', status: { available: true } as never })
  const generated = gerarComIA()
  const scanned = escolherPastaIA()
  await expect.poll(() => useAssistente.getState().escaneando).toBe(true)
  useStore.setState({ auth: { state: 'signed-out' } })
  arrive()
  await Promise.all([generated, scanned])
  expect(useAssistente.getState()).toEqual(before)
})
