import { expect, test } from 'vitest'
import { withMerged } from './merged-cells'
import { traitsOf } from './traits'

const PEOPLE = 20
/** The same for all rows of a person, and otherwise in no order. */
const mixed = (of: number, kinds: number) => ((7 * of * of + 3 * of) % 11) % kinds
const sex = (of: number) => 'FM'[mixed(of, 2)]!
const day = (of: number, visit: number) => `${10 + visit}/${1 + mixed(of, 9)}/2021`

/** Of each person's rows, only the first holds the identifier. Cards are tried with the same kinds of tables. */
const cases = [
  { what: 'visits', rows: 2, columns: { visita: (_, visit) => visit + 1 }, isMerged: true },
  { what: 'two months', rows: 2, columns: { mes: (_, visit) => 3 * visit }, isMerged: true },
  { what: 'months', rows: 3, columns: { mes: (_, visit) => 6 * visit }, isMerged: true },
  {
    what: 'months with a slip',
    rows: 3,
    columns: { mes: (of, visit) => (of === 9 && visit === 2 ? 2 : 6 * visit) },
    isMerged: true,
  },
  { what: 'days that begin anew', rows: 3, columns: { exame: day }, isMerged: true },
  { what: 'one sex', rows: 3, columns: { sexo: sex }, isMerged: true },
  {
    what: 'treatments in turn',
    rows: 2,
    columns: { periodo: (_, visit) => visit, tratamento: (of, visit) => 'ab'[(mixed(of, 2) + visit) % 2]! },
    isMerged: true,
  },
  {
    what: 'patients and their controls, alike in sex',
    rows: 2,
    columns: {
      grupo: (_, place) => ['caso', 'controle'][place]!,
      sexo: sex,
      moca: (_, place) => 20 + 5 * place,
    },
    isMerged: false,
  },
  {
    what: 'several controls of each',
    rows: 3,
    columns: { tem_dor: (_, place) => (place ? 'não' : 'sim'), sexo: sex },
    isMerged: false,
  },
  {
    what: 'nothing else',
    rows: 2,
    columns: { peso: (of, visit) => mixed(of + 31 * visit, 11) },
    isMerged: false,
  },
] satisfies {
  columns: Record<string, (of: number, place: number) => string | number>
  [more: string]: unknown
}[]

test.each(cases)(
  'merged cells, or people without an identifier: $what',
  async ({ rows: each, columns, isMerged }) => {
    const places = Array.from({ length: PEOPLE * each }, (_, i) => [Math.floor(i / each), i % each] as const)
    const texts = places.map(([of, place]) => (place ? null : `p${of}`))
    const rows = places.map(([of, place], i) => [
      texts[i]!,
      ...Object.values(columns).map((cell) => cell(of, place)),
    ])
    const table = { columns: ['registro', ...Object.keys(columns)], rows, totalRows: rows.length }
    const found = await withMerged(texts, traitsOf(table), table)
    expect(found.below).toBe(isMerged ? PEOPLE * (each - 1) : 0)
    expect(found.texts[1]).toBe(isMerged ? 'p0' : null)
  },
)

test('a single block without identifiers is of people who have none', async () => {
  const texts = [...'abcdefgh', null, null, null, null]
  const rows = texts.map((text, i) => [text, 1 + (i % 2)])
  const table = { columns: ['registro', 'visita'], rows, totalRows: rows.length }
  expect((await withMerged(texts, [], table)).below).toBe(0)
})

test('a slip in twenty rows leaves merged cells resolved in long tables, too', async () => {
  const rows = Array.from({ length: 9000 }, (_, i) => [i % 3 ? null : `p${i}`, i % 30 === 1 ? -1 : i % 3])
  const table = { columns: ['registro', 'mes'], rows, totalRows: rows.length }
  const texts = rows.map(([text]) => text as string | null)
  expect((await withMerged(texts, [], table)).below).toBe(6000)
})
