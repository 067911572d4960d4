/*
 * Tests the functions behind the blind review without rendering anything or touching storage:
 * recognising columns, reading and listing queues, and joining, resuming and exporting decisions.
 * The cases lean on awkward input, such as decimal commas, missing codes and names that plain
 * objects already have. The later tests share `decision` and `itens`, whose order stands for that
 * of a queue.
 */
import { expect, test } from 'vitest'
import names from '../../../r-library/tests/identifying-names.tsv?raw'
import type { Artifact, JobRecord } from '../../../shared/jobs'
import { chaveDeColuna, colunaIdentificadora } from './columns'
import { join, type ReviewDecision, registroParaCsv, whereToGoOn } from './decisions'
import { filasParaRevisar, lerFila } from './queue'

// The analysis that writes the queues is held to the same table.
test('names of columns that tell whose a row is', () => {
  // After the header, each line holds a name, its key and yes or no. The test rebuilds all three
  // cells, so the table is both input and expectation.
  const cases = names
    .trimEnd()
    .split('\n')
    .slice(1)
    .map((line) => line.split('\t'))
  expect(
    cases.map(([name]) => [name, chaveDeColuna(name), colunaIdentificadora(name) ? 'yes' : 'no']),
  ).toEqual(cases)
})

test('a queue is read, or refused as a whole', () => {
  const columns = ['Métricas atípicas', 'Ordem', 'Código cego', 'constructor', 'snr']
  // '2,5' is read as 2.5. The second row has no code and is skipped, so the 'x' of the third,
  // being no number, falls back to its place among the items kept: 2, not 3.
  const rows = [
    [1, '2,5', ' K7Q2MX ', 1, 38.6],
    [null, 7, null, 1, 2],
    ['', 'x', 42, null, 'n/d'],
  ]
  const read = (columns: string[], rows: (string | number | null)[][]) =>
    lerFila({ columns, rows, totalRows: rows.length })
  expect(read(columns, rows)).toEqual({
    vazadas: [],
    itens: [
      {
        ordem: 2.5,
        codigo: 'K7Q2MX',
        atipicas: 1,
        metricas: [
          { nome: 'constructor', valor: 1 },
          { nome: 'snr', valor: 38.6 },
        ],
      },
      {
        ordem: 2,
        codigo: '42',
        atipicas: null,
        metricas: [
          { nome: 'constructor', valor: null },
          { nome: 'snr', valor: 'n/d' },
        ],
      },
    ],
  })
  // One such column empties the whole queue. 'idade' alone passes, while 'idade_grupo' is caught
  // by its last word.
  expect(read([...columns, 'Participant ID', 'idade', 'idade_grupo'], rows)).toEqual({
    itens: [],
    vazadas: ['Participant ID', 'idade_grupo'],
  })
  // Without 'ordem' the table is no queue at all, so 'grupo' isn't even reported.
  expect(read(['codigo_cego', 'grupo'], [['A', 1]])).toEqual({ itens: [], vazadas: [] })
})

test('the queues of a project, the newest first', () => {
  // The rows are left empty on purpose: the count of 60 must come from `totalRows`.
  const table = { columns: ['ordem', 'codigo_cego', 'snr'], rows: [], totalRows: 60 }
  const queue = { type: 'table', title: 'Fila', path: '/jobs/a/out/fila.csv', table } as const
  // The cast allows a record with just the fields that the listing reads. `changes` is spread last
  // and so overrides the defaults.
  const job = (
    id: string,
    finishedAt: string,
    changes: Partial<JobRecord> = {},
    artifacts: Artifact[] = [queue],
  ) =>
    ({
      id,
      scriptId: 'qc-de-coorte',
      state: 'succeeded',
      inputFiles: [`/${id}/medidas.csv`],
      finishedAt,
      artifacts,
      ...changes,
    }) as JobRecord
  // 'older' belongs to no project and therefore shows up in each one. 'newer' has a first table
  // without a path, which must be passed over for the next. The path in 'key' has backslashes, so
  // its file name must be found there too.
  const jobs = [
    job('older', '2026-12-29'),
    job('newer', '2026-12-30', { projectId: 'p1' }, [{ type: 'table', title: 'Outra' }, queue]),
    job('elsewhere', '2026-12-30', { projectId: 'p2' }),
    job('failed', '2026-12-30', { state: 'failed' }),
    job('other card', '2026-12-30', { scriptId: 'inspecao-nifti' }),
    job('key', '2026-12-30', {}, [{ ...queue, path: 'C:\\jobs\\chave-da-fila.csv' }]),
    job('empty', '2026-12-30', {}, [{ ...queue, table: { ...table, totalRows: 0 } }]),
  ]
  expect(filasParaRevisar(jobs, 'p1')).toMatchObject([
    {
      jobId: 'newer',
      caminho: queue.path,
      titulo: 'Fila',
      tabela: '/newer/medidas.csv',
      quando: '2026-12-30',
      itens: 60,
    },
    { jobId: 'older' },
  ])
  // Without a project nothing is filtered by it: 'older', 'newer' and 'elsewhere' remain.
  expect(filasParaRevisar(jobs)).toHaveLength(3)
})

const decision = (decididoEm: string, changes: Partial<ReviewDecision> = {}): ReviewDecision => ({
  decisao: 'incluir',
  motivo: '',
  categoria: 'tecnica',
  decididoEm,
  ...changes,
})
/**
 * '__proto__' would be lost as a key assigned on a plain object; as a code it must work like the
 * others.
 */
const itens = ['A', '__proto__', 'C', 'D'].map((codigo, i) => ({
  ordem: i + 1,
  codigo,
  metricas: [],
  atipicas: null,
}))

test('decisions without a name join those of the name, and keep its reasons', () => {
  const reason = { motivo: 'Movimento', categoria: 'cientifica' } as const
  const own = new Map([['A', decision('10:00', { decisao: 'excluir', ...reason })]])
  const unnamed = new Map([
    ['A', decision('11:00')],
    ['C', decision('11:01')],
  ])
  // The later 'incluir' replaces the exclusion of A, but its blank reason lets 'Movimento' and its
  // category stay. C had no earlier decision and passes unchanged.
  expect([...join(own, unnamed)]).toEqual([
    ['A', decision('11:00', reason)],
    ['C', decision('11:01')],
  ])
})

test('a review goes on from the last decision, then at what was passed over', () => {
  // Times follow the order of the arguments, not that of the queue, so the last code given is the
  // latest decision.
  const after = (...codes: string[]) =>
    whereToGoOn(itens, new Map(codes.map((code, i) => [code, decision(`10:0${i}`)])))
  // After C (index 2) the next open case is D, 3. After C and D nothing open follows, so it wraps
  // to A, 0. With all decided it stays at the latest, C, 2.
  expect([
    after(),
    after('A', '__proto__'),
    after('C'),
    after('C', 'D'),
    after('A', '__proto__', 'D', 'C'),
  ]).toEqual([0, 2, 3, 0, 2])
})

test('the file of decisions keeps every text within its field', () => {
  // D is put in first, yet its line comes last, since lines follow `itens`. The undecided A and C
  // get none.
  const decisions = new Map([
    ['D', decision('11:00')],
    ['__proto__', decision('10:00', { decisao: 'excluir', motivo: 'Diz "não",\nduas vezes' })],
  ])
  expect(registroParaCsv(itens, decisions, ' Ana Lima ')).toBe(
    'codigo_cego,decisao,motivo,categoria,avaliador,decidido_em\n' +
      '__proto__,excluir,"Diz ""não"",\nduas vezes",tecnica,Ana Lima,10:00\n' +
      'D,incluir,,tecnica,Ana Lima,11:00\n',
  )
})
