import { expect, test } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import type { Artifact, JobRecord } from '../../shared/jobs'
import { connectBridge, oneAtATime, t, useStore } from '../shell'
import { removeJob } from './actions'
import { anexoDoArtefato, descricaoVisivel, rotaDeAbertura, tipoDoCaminho } from './attachment'
import { caminhoNaPasta, lerFicha } from './ficha'
import { followSelection, NO_FILTERS, scriptOptions, shownJobs } from './jobs'
import { formatParamValue, groupArtifacts, metricValue } from './outputs'

const job = (id: string, more: Partial<JobRecord> = {}) =>
  ({
    id,
    scriptId: 'cartao',
    scriptTitle: 'Cartão',
    label: `Rótulo ${id}`,
    state: 'succeeded',
    startedAt: '2026-03-01T10:00:00Z',
    inputFiles: [],
    artifacts: [],
    ...more,
  }) as unknown as JobRecord
const ids = (jobs: JobRecord[]) => jobs.map(({ id }) => id).join(' ')

test('the list: what runs, what waits, then the newest; found by what names a run', () => {
  const jobs = [
    job('undated', { startedAt: '' }),
    job('old', { startedAt: '2026-01-01T10:00:00Z', inputFiles: ['/Estudo/anat/SUB-07_T1w.nii.gz'] }),
    job('new', { scriptId: 'comparacao-grupos', scriptTitle: 'Comparação entre grupos' }),
    job('waits', { state: 'pending' }),
    job('runs', { state: 'running', startedAt: '2026-01-01T10:00:00Z' }),
  ]
  const shown = (filters = {}) => ids(shownJobs(t, jobs, { ...NO_FILTERS, ...filters }))
  expect(shown()).toBe('runs waits new old undated')
  expect(shown({ state: 'running' })).toBe('runs')
  expect(shown({ scriptId: 'comparacao-grupos' })).toBe('new')
  expect(shown({ text: ' sub-07_t1W ' })).toBe('old')
  expect(shown({ text: 'estudo' })).toBe('') // a folder of an input file
  expect(shown({ text: 'grupos' })).toBe('new')

  const renamed = [
    job('b', { scriptTitle: 'Zeta' }),
    job('a'),
    job('c', { scriptId: 'x', scriptTitle: 'Árvore' }),
  ]
  expect(scriptOptions(t, renamed).map(({ label }) => label)).toEqual(['Árvore', 'Zeta'])
})

test('the selection follows the address once, then stays until its run is gone', () => {
  const jobs = [job('a'), job('b'), job('c')]
  const none = { jobId: null, applied: null }
  const asked = followSelection(none, 'b', jobs, 'c', jobs)
  expect(asked).toEqual({ jobId: 'b', applied: 'b' })
  const other = { jobId: 'a', applied: 'b' }
  expect(followSelection(other, 'b', jobs, 'c', jobs)).toBe(other)
  expect(followSelection(other, 'b', jobs.slice(1), 'c', jobs.slice(1)).jobId).toBe('c')
  expect(followSelection(other, 'b', jobs.slice(1), null, jobs.slice(1)).jobId).toBe('b')
  expect(followSelection(other, 'b', jobs.slice(1), null, []).jobId).toBeNull()
  // An unknown run doesn't hold the place of one that comes with the next list.
  const early = followSelection(none, 'z', jobs, null, jobs)
  expect(early.jobId).toBe('a')
  expect(followSelection(early, 'z', [...jobs, job('z')], null, jobs).jobId).toBe('z')
})

test('a run that could not be removed is not reported as removed', async () => {
  let kept = [job('a'), job('b')]
  let locked = true
  connectBridge(
    createBridge({
      async invoke(channel) {
        if (channel === CHANNELS.jobList) return kept
        if (locked) throw new Error('EBUSY')
        kept = [job('b')]
      },
      on: () => () => {},
    }),
  )
  useStore.setState({ jobs: kept, toasts: [] })
  expect(await removeJob('a')).toBe(false)
  locked = false
  expect(await removeJob('a')).toBe(true)
  expect(useStore.getState().toasts.map(({ kind }) => kind)).toEqual(['error', 'success'])
})

test('a second click while an action runs does nothing', async () => {
  const busy: boolean[] = []
  const run = oneAtATime((value) => busy.push(value))
  let done = 0
  const action = async () => {
    await null
    done++
  }
  await Promise.all([run(action), run(action)])
  await expect(run(() => Promise.reject(new Error('x')))).rejects.toThrow('x')
  await run(action)
  expect(done).toBe(2)
  expect(busy).toEqual([true, false, true, false, true, false])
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

test('the model sheet in a run folder', () => {
  expect(caminhoNaPasta('C:\\jobs\\a', 'f')).toBe('C:\\jobs\\a\\f')
  expect(caminhoNaPasta('C:\\jobs/a/', 'f')).toBe('C:\\jobs/a/f')
  for (const text of ['', '[]', '{"modelId":" "}', '{"modelId":"x"']) expect(lerFicha(text)).toBeNull()
  const file = {
    modelId: ' wmh ',
    catalogo: { licenca: 'do catálogo', proposito: 3 },
    licenca: null,
    pesos: [{ arquivo: 'a.pth', bytes: '9', presente: 'true' }, { bytes: 1 }, null],
  }
  expect(lerFicha(JSON.stringify(file))).toEqual({
    modelId: 'wmh',
    registradoEm: '',
    appVersao: '',
    titulo: 'wmh',
    proposito: '',
    licenca: 'do catálogo',
    licencaUrl: '',
    pesos: [{ arquivo: 'a.pth', bytes: 0, sha256Local: '', presente: false }],
  })
})
