/*
 * Tests the path from rows to a saved review without any screen: reading a table, grouping it into
 * electrodes, screening them, checking pairs and writing the CSV. The helpers build small tables
 * whose distances can be worked out by hand, so that the expected numbers follow from the rows.
 */
import { expect, test } from 'vitest'
import { conferirPares, montarBipolarPorEixo } from './pairs'
import { csvDaRevisao, joinDecisions } from './review'
import { agruparEmEletrodos, criteriosDaTela, espacamentoMediano } from './shafts'
import { aplicarDerivacaoDeNome, type ContactTable, lerTabelaDeContatos } from './table'

const HEADER = ['Contato', 'Eletrodo', 'Número', 'X (mm)', 'Y (mm)', 'Z (mm)']
type Row = (string | number | null)[]

/**
 * `unit` is the number of millimetres in one unit of the table, 1 unless a test says otherwise.
 */
function read(rows: Row[], columns = HEADER, unit = 1) {
  return lerTabelaDeContatos({ columns, rows, totalRows: rows.length }, unit)
}

/** Contacts 3.5 mm apart, along a slanting line. */
function straight(eletrodo: string, count: number): Row[] {
  // The steps are the legs of a right triangle: 2.1² + 2.8² = 4.41 + 7.84 = 12.25, which is 3.5².
  return Array.from({ length: count }, (_, i) => [
    `${eletrodo}${i + 1}`,
    eletrodo,
    i + 1,
    2.1 * i,
    2.8 * i,
    5,
  ])
}

test('tables of many hands are read, and those that tell no places are refused', () => {
  const table = read([
    ...straight('LA', 3),
    ['LA9', 'LA', 9, 'n/a', 1, 1],
    [null, 'LA', 1, 1, 1, 1],
  ]) as ContactTable
  // LA9 has a name but no x, so it is reported as without a place. The row without a name is not
  // reported there.
  expect(table).toMatchObject({ unplaced: ['LA9'], temEletrodo: true, temMotivo: false, colunas: HEADER })
  expect(table.contatos[2]).toMatchObject({ nome: 'LA3', numero: 3, x: 4.2, y: 5.6, z: 5 })
  // In metres, so 0.01 becomes 10 mm. No column tells the electrode, which stays null.
  const metres = read([['A1', 0.01, 0.02, 0.03]], ['name', 'x', 'y', 'z'], 1000) as ContactTable
  expect(metres.contatos[0]).toMatchObject({ x: 10, y: 20, z: 30, eletrodo: null })

  const place = [1, 1, 1]
  expect(read([['A1', ...place]], ['rótulo', 'x', 'y', 'z'])).toMatchObject({ problema: 'sem_coluna_nome' })
  expect(read([['A1', 1, 1]], ['name', 'x', 'y'])).toMatchObject({ problema: 'sem_coluna_coordenada' })
  const names = ['name', 'x', 'y', 'z']
  expect(read([['A1', 'left', 1, 1]], names)).toEqual({ problema: 'coordenada_nao_numerica', detalhe: 'A1' })
  expect(read([], names)).toMatchObject({ problema: 'sem_linhas' })
  // Names that differ only in case count as the same, and the second of them is the one reported.
  expect(
    read(
      [
        ['A1', ...place],
        ['a1', ...place],
      ],
      names,
    ),
  ).toEqual({ problema: 'nomes_repetidos', detalhe: 'a1' })
})

test('an electrode that bends, or lacks a contact, is told from a straight one', () => {
  const bent = straight('LB', 8)
  // The fifth contact is moved from z 5 to 7, 2 mm off the line of the others.
  bent[4]![5] = 7
  // Without LC4 the step from LC3 to LC5 is 7 mm, twice the usual one.
  const gap = straight('LC', 8).filter((_, i) => i !== 3)
  const table = read([...straight('LA', 10), ...bent, ...gap, ['X1', 'X', 1, 0, 0, 0]]) as ContactTable
  const shafts = agruparEmEletrodos(table.contatos)
  expect(shafts.map(({ nome }) => nome)).toEqual(['LA', 'LB', 'LC', 'X'])
  // The one wide step does not shift the median.
  expect(espacamentoMediano(shafts)).toBeCloseTo(3.5)
  const reasons = criteriosDaTela(shafts, 1.5, 3.5)
  // One contact for each fault: the one off its line, the one after the gap, and the one alone on
  // its electrode. The neighbours of LB5 must stay out.
  expect([...reasons.keys()].sort()).toEqual(['LB5', 'LC5', 'X1'])
  expect(reasons.get('LC5')).toContainEqual({
    chave: 'espacamento',
    valores: { passo: '7,00', referencia: '3,50' },
  })
  // Half of the tolerance of 1.5, written with a decimal comma.
  expect(reasons.get('LB5')![0]).toMatchObject({ chave: 'fora_do_eixo', valores: { metade: '0,75' } })
})

test('names tell electrodes, and pairs stay on one of them', () => {
  // Contacts 3 mm apart along x. REF has no number and 7 no letters, so neither tells an
  // electrode.
  const rows = ['LA1', 'LA2', 'LA3', 'LB1', 'REF', '7'].map((name, i): Row => [name, 3 * i, 0, 0])
  const { contatos } = read(rows, ['name', 'x', 'y', 'z']) as ContactTable
  const derived = aplicarDerivacaoDeNome(contatos)
  expect(derived.semDerivacao).toEqual(['REF', '7'])
  const shafts = agruparEmEletrodos(derived.contatos)
  // LB has a single contact and gives no pair, and none is formed from LA3 to LB1.
  expect(montarBipolarPorEixo(shafts).map(({ par }) => par)).toEqual(['LA1-LA2', 'LA2-LA3'])
  // Case and spaces do not matter, and the gap between two commas is passed over. Of the six
  // entries left two are accepted, 3 and 6 mm long, and four are refused, each for another reason.
  const { aceitos, recusados } = conferirPares('la1 - LA2,, LA1-LA3, LA1-LB1, LA1-la1, Z9-LA1, LA1', shafts)
  expect(aceitos).toMatchObject([
    { par: 'LA1-LA2', vizinhos: true, distancia: 3 },
    { par: 'LA1-LA3', vizinhos: false, distancia: 6 },
  ])
  expect(recusados.map(({ tipo }) => tipo)).toEqual([
    'eixos_diferentes',
    'mesmo_contato',
    'inexistente',
    'formato',
  ])
})

test('the file of a review has twelve columns, whatever the reason', () => {
  const { contatos } = read(straight('LA', 2)) as ContactTable
  // Comma, quotes and a line break in one reason, all of which CSV has to quote.
  const early = { decisao: 'corrigir', motivo: 'curva, "torta"\nno fim', decididoEm: '2026-01-01' } as const
  const late = { decisao: 'confirmado', motivo: '', decididoEm: '2026-01-02' } as const
  // LA1 has a decision on both sides, and the row expected below carries `late`. `other` is no
  // contact of the table and must not bring a row.
  const decisions = joinDecisions({ LA1: late, LA2: early }, { LA1: early, other: late })
  // The split also cuts the reason at its own line break, so the rest is joined again before it is
  // compared.
  const [head, first, ...rest] = csvDaRevisao(contatos, decisions, 'Ana', '/d/e.tsv', false).split('\n')
  expect(head!.split(',')).toHaveLength(12)
  expect(first).toBe('LA1,LA,1,0,0,5,confirmado,,Ana,2026-01-02,lido_da_tabela,/d/e.tsv')
  expect(rest.join('\n')).toBe(
    'LA2,LA,2,2.1,2.8,5,corrigir,"curva, ""torta""\nno fim",Ana,2026-01-01,lido_da_tabela,/d/e.tsv\n',
  )
})
