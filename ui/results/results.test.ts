/*
 * Checks the logic behind the results screen without drawing it: order and filters of the list,
 * analysis titles, and how the selection follows the address. Also covered are the guard that lets
 * one action run at a time, the joining of folder paths and the tolerant reading of a model sheet.
 */
import { expect, test } from 'vitest'
import type { JobRecord } from '../../shared/jobs'
import { caminhoNaPasta } from '../runs'
import { oneAtATime, t } from '../shell'
import { lerFicha } from './ficha'
import { followSelection, NO_FILTERS, queryOf, scriptOptions, shownJobs } from './jobs'

/**
 * Holds just the fields these tests read, hence the cast through `unknown`. Runs share one start
 * date unless `more` overrides it.
 */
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
  // Given in exactly the reverse of the expected order, so an unsorted list can't pass. The
  // running one has an old date, which shows that state outranks date; the undated one counts as
  // time 0 and comes last.
  const jobs = [
    job('undated', { startedAt: '' }),
    job('old', { startedAt: '2026-01-01T10:00:00Z', inputFiles: ['/Estudo/anat/SUB-07_T1w.nii.gz'] }),
    job('new', { scriptId: 'comparacao-grupos', scriptTitle: 'Comparação entre grupos' }),
    job('waits', { state: 'pending' }),
    job('runs', { state: 'running', startedAt: '2026-01-01T10:00:00Z' }),
  ]
  const cards = [{ id: 'comparacao-grupos', title: 'Comparação entre grupos' }]
  const shown = (filters = {}) => ids(shownJobs(jobs, queryOf(t, { ...NO_FILTERS, ...filters }, cards)))
  expect(shown()).toBe('runs waits new old undated')
  expect(shown({ state: 'running' })).toBe('runs')
  expect(shown({ scriptId: 'comparacao-grupos' })).toBe('new')
  expect(shown({ text: ' sub-07_t1W ' })).toBe('old')
  expect(shown({ text: 'estudo' })).toBe('') // a folder of an input file
  expect(shown({ text: 'grupos' })).toBe('new')
  expect(queryOf(t, { ...NO_FILTERS, text: 'Entre' }, cards).titled).toEqual(['comparacao-grupos'])

  // 'b' and 'a' share a script, so the first one's title, 'Zeta', stands for both and 'Cartão' is
  // absent. 'Árvore' comes first only through the collator: compared by character code, it would
  // follow 'Zeta'.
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
  // The user moved on to 'a' after the address got its 'b'. The same object must come back, since
  // the view compares by reference.
  const other = { jobId: 'a', applied: 'b' }
  expect(followSelection(other, 'b', jobs, 'c', jobs)).toBe(other)
  // With 'a' gone, the active run is next, then the first one shown, and null when the filters
  // show nothing, even if runs exist.
  expect(followSelection(other, 'b', jobs.slice(1), 'c', jobs.slice(1)).jobId).toBe('c')
  expect(followSelection(other, 'b', jobs.slice(1), null, jobs.slice(1)).jobId).toBe('b')
  expect(followSelection(other, 'b', jobs.slice(1), null, []).jobId).toBeNull()
  // An unknown run doesn't hold the place of one that comes with the next list.
  const early = followSelection(none, 'z', jobs, null, jobs)
  // `applied` stays null here, which lets 'z' be taken once it is listed.
  expect(early.jobId).toBe('a')
  expect(followSelection(early, 'z', [...jobs, job('z')], null, jobs).jobId).toBe('z')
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
  // Three pairs for four calls: the overlapping second click adds none, and the rejected action
  // still lowers the flag, so the last one can run.
  expect(busy).toEqual([true, false, true, false, true, false])
})

test('the model sheet in a run folder', () => {
  expect(caminhoNaPasta('C:\\jobs\\a', 'f')).toBe('C:\\jobs\\a\\f')
  expect(caminhoNaPasta('C:\\jobs/a/', 'f')).toBe('C:\\jobs/a/f')
  for (const text of ['', '[]', '{"modelId":" "}', '{"modelId":"x"']) expect(lerFicha(text)).toBeNull()
  // The id is trimmed and doubles as the title, and a null licence falls back to the catalogue's.
  // Values of the wrong type become empty, 0 or false, and weights without a file name are
  // dropped.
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
