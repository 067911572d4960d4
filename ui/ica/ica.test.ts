/*
 * Checks the review of components from the text of a table to the file in which votes are kept.
 * The first tests call plain functions on one small table of three components or on data made in
 * place. The later ones run the whole review against an invented disk, which createDisk sets up
 * and open enters, and which can hold writes back or refuse paths. A review found by its path can
 * outlive one opening, and the test of a refused save relies on that.
 */
import { expect, test } from 'vitest'
import type { Lumacrest } from '../../bridge/lumacrest'
import type { Artifact, JobRecord } from '../../shared/jobs'
import { failure, success } from '../../shared/result'
import { atStake, connectBridge } from '../shell'
import {
  aplicarDecisoes,
  listasDeParametros,
  resumoDaRevisao,
  revisaoParaTsv,
  type Vote,
  varianciaDosRemovidos,
} from './decisions'
import { avisoDePosto, lerAntecedentes, postoDisponivel } from './history'
import {
  assinaturaDaDecomposicao,
  digestoFnv1a,
  lerRevisao,
  montarRevisao,
  nomeDoArquivoDeRevisao,
} from './record'
import { reviewingOf } from './review'
import {
  componentesPedidos,
  faixaDaFigura,
  figuraDoComponente,
  figurasDeComponentes,
  pedidoDeSegundaPassada,
} from './run'
import { conferirLinha, ErroDeTabela, lerTabelaDeComponentes, ordemDeRevisao } from './table'

const HEAD =
  'componente\trotulo_sugerido\tescore_do_rotulo\tescore_olho\tescore_cerebro\tdecisao\tvariancia_pct'
/**
 * Rows are written with spaces for legibility and get their tabs here, so a cell cannot contain a
 * space. The lines end in CRLF, which the reader has to cope with.
 */
const table = (...rows: string[]) => [HEAD, ...rows.map((row) => row.replaceAll(' ', '\t'))].join('\r\n')
/**
 * The margins are 0.8246, 0.1 and 0.2. The third row has a capital in Removido, which does not
 * count as removed, and no measured variance; later tests build on both.
 */
const THREE = table(
  '1 olho 0.9123 0.9123 0.0877 removido 40.5',
  '2 cerebro 0.55 0.45 0.55 mantido 3',
  '3 cerebro 0.6 0.4 0.6 Removido n/a',
)
const { linhas } = lerTabelaDeComponentes(THREE)

test('a table is read as far as it can be, and says what is wrong with it', () => {
  // The first four rows have no usable component number: 0, a fraction, n/a and an empty cell. The
  // two rows numbered 7 are both kept, with a warning about the repetition.
  const odd = lerTabelaDeComponentes(
    table('0 a 1', '2.5 a 1', 'n/a a 1', ' a 1', '7 olho NA 0.9', '7 olho 1 x 0.1'),
  )
  expect(odd.avisos).toEqual(['ica.aviso.linha_sem_componente', 'ica.aviso.componente_repetido'])
  // With a single readable score the margin is that score itself, 0.9. In the second row the score
  // for olho is unreadable, so cerebro is best with 0.1 and contradicts the label.
  expect(odd.linhas.map(conferirLinha)).toMatchObject([
    { soma: 0.9, somaFecha: false, margem: 0.9, rotuloBate: true },
    { soma: 0.1, classeDeMaiorEscore: 'cerebro', rotuloBate: false },
  ])
  // Cells missing at the end of a row read as no variance and as kept.
  expect(odd.linhas[0]).toMatchObject({
    escoreDoRotulo: Number.NaN,
    varianciaPct: null,
    decisaoDoCartao: 'mantido',
  })

  // The columns come in another order, one heading has spaces around it, and escore_ names no
  // class, so there are no class scores at all. The empty line is skipped.
  const bare = lerTabelaDeComponentes(
    'escore_do_rotulo\tescore_\trotulo_sugerido\t componente \n\n0.5\t1\tolho\t2\n\t\t\t1',
  )
  expect(bare.avisos).toEqual(['ica.aviso.sem_classes'])
  // Neither row has a margin, so the order goes by number, although the table lists 2 before 1.
  expect(ordemDeRevisao(bare.linhas)).toEqual([1, 2])
  expect(conferirLinha(bare.linhas[0]!)).toMatchObject({ margem: Number.NaN, somaFecha: false })

  // A table that is read after all is returned as it is, which makes the comparison below fail
  // instead of passing unnoticed.
  const refusal = (text: string) => {
    try {
      return lerTabelaDeComponentes(text)
    } catch (error) {
      return error instanceof ErroDeTabela && [error.chave, error.valores.colunas]
    }
  }
  expect(refusal(`${HEAD}\n\n`)).toEqual(['ica.erro.tabela_vazia', undefined])
  // A row without a component number leaves the table as empty as no row would.
  expect(refusal(table('x y z'))).toEqual(['ica.erro.tabela_vazia', undefined])
  expect(refusal('componente\tescore_olho\n1\t1')).toEqual([
    'ica.erro.colunas_faltando',
    'rotulo_sugerido, escore_do_rotulo',
  ])
})

test('sums close within five millionths; between equal scores the first class wins', () => {
  // The classes are named 9, 8, 7 in the order of the scores, so first in the table and lowest by
  // name are different classes.
  const check = (...scores: number[]) =>
    conferirLinha({ ...linhas[0]!, escores: new Map(scores.map((score, i) => [`${9 - i}`, score])) })
  expect(check(0.6, 0.4)).toMatchObject({ somaFecha: true, margem: expect.closeTo(0.2) })
  // The sum is 1.0000051, just outside the limit; the next one, 1.0000049, is just inside.
  expect(check(0.5, 0.3, 0.2000051).somaFecha).toBe(false)
  expect(check(0.5, 0.3, 0.2000049).somaFecha).toBe(true)
  // 8 and 7 both have 0.4. The earlier one wins, and the margin between them is 0.
  expect(check(0.2, 0.4, 0.4)).toMatchObject({ classeDeMaiorEscore: '8', margem: 0 })
  expect(ordemDeRevisao(linhas)).toEqual([2, 3, 1])
})

test('votes stand over what the analysis decided', () => {
  const outcome = (...votes: [number, Vote][]) => {
    const decisions = aplicarDecisoes(linhas, new Map(votes))
    // Both the summary and the lists have a member mantidos. The lists are spread later, so the
    // text stands in the result and not the count.
    return {
      origins: decisions.map(({ origem }) => origem),
      ...resumoDaRevisao(decisions),
      ...listasDeParametros(decisions),
      variance: varianciaDosRemovidos(decisions),
    }
  }
  expect(outcome()).toEqual({
    origins: ['cartao-sugestao', 'cartao-padrao', 'cartao-padrao'],
    removidos: 1,
    decididosPorPessoa: 0,
    removidosHerdados: 1,
    recusados: '1',
    mantidos: '',
    variance: 40.5,
  })
  // Component 3 is now removed and has no measured variance, which makes the whole sum null. The
  // vote on 1 also ends its removal by suggestion.
  expect(outcome([1, 'manter'], [3, 'remover'])).toMatchObject({
    origins: ['pesquisador-manteve', 'cartao-padrao', 'pesquisador-recusou'],
    removidosHerdados: 0,
    recusados: '3',
    mantidos: '1',
    variance: null,
  })
  // With component 1 kept nothing is removed, and the sum is 0 rather than null.
  expect(outcome([1, 'manter']).variance).toBe(0)
  const lines = revisaoParaTsv(aplicarDecisoes(linhas, new Map([[2, 'remover']]))).split('\n')
  expect(lines[2]).toBe('2\tcerebro\t0.550000\t0.100000\tremovido\tpesquisador-recusou')
  expect(lines.at(-1)).toBe('')
})

test('a saved review fits its own decomposition only', () => {
  // Published values of the checksum.
  expect(['', 'a', 'foobar'].map(digestoFnv1a)).toEqual(['811c9dc5', 'e40c292c', 'bf9cf968'])
  const signature = (text: string) => assinaturaDaDecomposicao(lerTabelaDeComponentes(text).linhas)
  const own = signature(THREE)
  // The signature covers the number of rows and, for each, its number, label and score to four
  // decimals.
  expect(own).toBe(digestoFnv1a('3|1:olho:0.9123|2:cerebro:0.5500|3:cerebro:0.6000'))
  // 0.91234 still rounds to 0.9123, and class scores, decision and variance are not part of the
  // signature. Another fourth decimal or another label is a different decomposition.
  for (const [from, to, same] of [
    ['0.9123 0.9123', '0.91234 0.9', true],
    ['removido 40.5', 'mantido 4', true],
    ['0.9123 0.9123', '0.9124 0.9123', false],
    ['1 olho', '1 musculo', false],
  ] as const) {
    const changed = THREE.replace(from.replaceAll(' ', '\t'), to.replaceAll(' ', '\t'))
    // Makes sure that the replacement found its text; otherwise an unchanged table would pass as
    // having the same signature.
    expect(changed).not.toBe(THREE)
    expect(signature(changed) === own).toBe(same)
  }

  // Component 3 is put in before 1, while the record lists them by number.
  const votes = new Map<number, Vote>([
    [3, 'remover'],
    [1, 'manter'],
  ])
  const record = montarRevisao(linhas, votes, '/a/b-componentes.tsv', 'cartao', null)
  expect(Object.keys(record).join(' ')).toBe(
    'versao assinatura gravadaEm cartao rotulador tabela votos decisoes',
  )
  expect(Object.keys(record.votos)).toEqual(['1', '3'])
  // Writes the record with some members replaced and reads it back against the signature of the
  // same table.
  const read = (change: object) => lerRevisao(JSON.stringify({ ...record, ...change }), own)
  expect(read({})).toMatchObject({ revisao: { votos: votes, rotulador: null, cartao: 'cartao' } })
  // 0, -3 and x are no component numbers and talvez is no vote. These entries are dropped one by
  // one, and the vote on 2 survives.
  expect(
    read({ votos: { 0: 'manter', '-3': 'manter', x: 'manter', 4: 'talvez', 2: 'manter' } }),
  ).toMatchObject({
    revisao: { votos: new Map([[2, 'manter']]) },
  })
  expect(read({ versao: '1' })).toEqual({ recusa: 'ilegivel' })
  // Version and signature are both wrong here, and the version is what gets reported.
  expect(read({ versao: 2, assinatura: '' })).toEqual({ recusa: 'versao' })
  expect(read({ assinatura: '' })).toEqual({ recusa: 'assinatura' })
  expect(lerRevisao('{"versao"', own)).toEqual({ recusa: 'ilegivel' })
  // The dot in the folder's name is not taken for the start of a file ending.
  expect(nomeDoArquivoDeRevisao('/dados/etapa.final/tabela')).toBe('/dados/etapa.final/tabela-revisao.json')
})

test('the rank that a recording tells, or that its channels leave', () => {
  const rank = (header: unknown) => postoDisponivel(lerAntecedentes(header))
  const referencia = { tipo: ' media ' }
  // Of the four entries two are names, the blank and the number being dropped. A measured rank of
  // 0 counts as not measured.
  const preprocessamento = { canaisRepostos: ['T5', ' ', 3, 'O1'], referencia, postoNumericoDepois: 0 }
  const counted = { posto: 61, origem: 'contado', descontoReferencia: 1, descontoInterpolacao: 2 }
  // 64, given as text, less 1 for the reference and 2 for the replaced channels is 61.
  expect(rank({ nChannels: '64', preprocessamento })).toEqual(counted)
  const channels = ['EEG', 'EOG', 'EEG', 'ECG', 'EEG', 'EEG'].map((type) => ({ type }))
  // Four of the six channels are EEG, and 4 less 3 is 1. Counting nChannels would give 3.
  expect(rank({ nChannels: 6, channels, preprocessamento })).toMatchObject({ posto: 1 })
  expect(rank({ preprocessamento })).toEqual({ ...counted, posto: null, origem: 'desconhecido' })
  const measured = rank({ preprocessamento: { postoNumericoDepois: 30 } })
  expect(avisoDePosto(measured, 40)).toEqual({ excedente: 10, posto: 30, origem: 'medido' })
  expect(avisoDePosto(measured, 30)).toBeNull()
  expect(lerAntecedentes([]).correcaoOcular.rodou).toBe(false)
  // An empty entry still says that the correction was run, though without any measure.
  expect(lerAntecedentes({ correcaoOcular: {} }).correcaoOcular).toEqual({
    rodou: true,
    piscadasDetectadas: null,
    reducaoMedianaPct: null,
  })
})

test('figures by the range in their titles, and the run that follows', () => {
  // A third number in the title, a title without numbers and a range that starts at 0 give no
  // range.
  expect(['C 1 a 20', 'Componentes 11–20, página 2', 'Potência', '0 a 3'].map(faixaDaFigura)).toEqual([
    { de: 1, ate: 20 },
    null,
    null,
    null,
  ])
  // Without a path there is no picture to show, so the figure for 41–60 is not found below.
  const plot = (title: string, path?: string) => ({ type: 'plot', title, path }) as Artifact
  const figures = figurasDeComponentes([plot('21–40', '/b'), plot('1–20', '/a'), plot('41–60')])
  expect([25, 20, 41].map((n) => figuraDoComponente(figures, n)?.caminho)).toEqual(['/b', '/a', undefined])

  // Numbers count also as text. A blank, 0, a word and a missing value mean that no number was
  // asked for.
  const asked = ['40', 12, ' ', 0, 'x', undefined]
  expect(
    asked.map((n_componentes) => componentesPedidos({ params: { n_componentes } } as unknown as JobRecord)),
  ).toEqual([40, 12, null, null, null, null])
  // Component 1 is removed by suggestion and 2 is kept by vote. Component 3, kept by default, must
  // appear in neither list.
  const decisions = aplicarDecisoes(linhas, new Map([[2, 'manter']]))
  const params = { semente: 3, arquivo_ica: '/antes-ica.fif', aplicar_sugestao: 'acima_do_limiar' }
  const reviewed = { componentes_recusados: '1', componentes_mantidos: '2', aplicar_sugestao: 'nenhuma' }
  // Without a new solution file the one among the parameters stays. The reviewed values replace
  // older ones of the same name, and parameters such as semente are carried over.
  expect(pedidoDeSegundaPassada('/a.edf', null, decisions, { params })).toEqual({
    scriptId: 'eeg-ica-rotulada',
    inputFiles: ['/a.edf'],
    params: { ...params, ...reviewed, salvar_sinal_limpo: true },
  })
  expect(pedidoDeSegundaPassada('/a.edf', '/x-ica.fif', decisions, { projectId: 'p' })).toMatchObject({
    projectId: 'p',
    params: { arquivo_ica: '/x-ica.fif' },
  })
})

const LABELLER = { cartao: 'cartao', rotulador: null }
const TABLE = '/r/sub-01-componentes.tsv'
const REVIEW = '/r/sub-01-componentes-revisao.json'

/** A disk that answers when it is told to, and refuses what it is told to refuse. */
function createDisk(files: Record<string, string>) {
  // Paths in refused fail on reading and writing, while stat still answers for them. A file that
  // cannot be read thus differs from one that is not there.
  const refused = new Set<string>()
  const writes: (() => void)[] = []
  const disk = { files, refused, writes, slow: false }
  const missing = failure('ENOENT', 'não existe')
  connectBridge({
    fs: {
      stat: async (path: string) => (path in files ? success({ path }) : missing),
      readText: async (path: string) =>
        refused.has(path) ? failure('EREAD', 'sem acesso') : path in files ? success(files[path]) : missing,
      async writeFile(path: string, text: string) {
        // slow is looked at on each write, so a test can open the review first and hold back
        // writes afterwards. The refusal is checked after the wait, as the write goes on.
        if (disk.slow) await new Promise<void>((resolve) => writes.push(resolve))
        if (refused.has(path)) return failure('EWRITE', 'disco cheio')
        files[path] = text
        return success({ path, bytes: text.length })
      },
    },
  } as unknown as Lumacrest)
  return disk
}

async function open() {
  const reviewing = reviewingOf(TABLE)
  const review = () => reviewing.store.getState()
  // Reading is asynchronous, so a test waits here until the review is open or has failed.
  await expect.poll(() => review().state).not.toBe('reading')
  const vote = (componente: number, vote: Vote | null) => reviewing.vote(componente, vote, LABELLER)
  return { reviewing, review, vote }
}
/**
 * A file that is not there yet gives undefined instead of an error, so polling can go on until it
 * is written.
 */
const votesIn = (text = '{}') => JSON.parse(text).votos

test('votes that come faster than the disk go together in one more save', async () => {
  const disk = createDisk({ [TABLE]: THREE })
  const { review, vote } = await open()
  disk.slow = true
  // The first vote starts a save that hangs on the slow disk. The other three come meanwhile, and
  // the last of them takes back the vote on 3.
  vote(1, 'manter')
  vote(2, 'remover')
  vote(3, 'remover')
  vote(3, null)
  await expect.poll(() => disk.writes.length).toBe(1)
  disk.writes[0]!()
  await expect.poll(() => disk.writes.length).toBe(2)
  // The first write holds what was decided when it began, not the votes that came during it.
  expect(votesIn(disk.files[REVIEW])).toEqual({ 1: 'manter' })
  // While votes are not on the disk, quitting is reported as putting something at stake.
  expect(atStake('quit')).toHaveLength(1)
  disk.writes[1]!()
  await expect.poll(review).toMatchObject({ saving: false, error: null })
  // Four votes took two writes, one for the first and one for the rest together.
  expect(disk.writes).toHaveLength(2)
  expect(votesIn(disk.files[REVIEW])).toEqual({ 1: 'manter', 2: 'remover' })
  expect(atStake('quit')).toEqual([])
  const votes = new Map<number, Vote>([
    [1, 'manter'],
    [2, 'remover'],
  ])
  expect((await open()).review()).toMatchObject({ votes })
})

test('what a disk refuses is still there after a look at another run, and goes with the next vote', async () => {
  const disk = createDisk({ [TABLE]: THREE })
  disk.refused.add(REVIEW)
  const first = await open()
  first.vote(1, 'manter')
  await expect.poll(first.review).toMatchObject({ saving: false, error: 'disco cheio' })
  // An export without error must not wipe the message about the failed save.
  first.reviewing.tellExport(null)
  expect(first.review()).toMatchObject({ error: 'disco cheio' })
  disk.refused.clear()
  // The vote on 1 did not reach the disk, so it can only come from the review kept in memory.
  const again = await open()
  expect(again.review()).toMatchObject({ votes: new Map([[1, 'manter']]) })
  again.vote(2, 'remover')
  // The next save carries the earlier vote along, not just the new one.
  await expect.poll(() => votesIn(disk.files[REVIEW])).toEqual({ 1: 'manter', 2: 'remover' })
  await expect.poll(again.review).toMatchObject({ saving: false, error: null })
})

test('a review that cannot be read stays as it is until it can be', async () => {
  const saved = JSON.stringify(montarRevisao(linhas, new Map([[3, 'remover']]), TABLE, 'c', null))
  const disk = createDisk({ [TABLE]: THREE, [REVIEW]: saved })
  disk.refused.add(REVIEW)
  const { reviewing, review, vote } = await open()
  expect(review()).toEqual({ state: 'failed', file: 'revisao', reason: 'sem acesso' })
  // A vote on a review that has not been read is dropped. Saving it would overwrite votes that
  // nobody has seen.
  vote(1, 'manter')
  disk.refused.clear()
  await reviewing.read()
  expect(review()).toMatchObject({ state: 'open', votes: new Map([[3, 'remover']]) })
  // The saved file is unchanged to the letter, so reading it again did not write.
  expect(disk.files[REVIEW]).toBe(saved)
})

test('the review of another decomposition is kept under the first free name', async () => {
  const earlier = '/r/sub-01-componentes-anterior-revisao.json'
  const second = '/r/sub-01-componentes-anterior-2-revisao.json'
  // Its signature does not match the table, so its vote on 9 is not taken over.
  const old = '{"versao":1,"assinatura":"0","votos":{"9":"remover"}}'
  // The first name for keeping an earlier review is taken already, which leads to the one with a
  // 2.
  const disk = createDisk({ [TABLE]: THREE, [REVIEW]: old, [earlier]: 'older' })
  disk.refused.add(second)
  const { review, vote } = await open()
  expect(review()).toMatchObject({ refusal: 'assinatura', votes: new Map() })
  vote(1, 'manter')
  await expect.poll(review).toMatchObject({ saving: false, error: 'disco cheio' })
  // The old review could not be put aside, so it was not overwritten either. Both have to happen
  // in this order, or its votes would be lost.
  expect(disk.files[REVIEW]).toBe(old)
  disk.refused.clear()
  // The next vote tries the whole save again, putting aside included, and the refusal is cleared
  // once it succeeds.
  vote(2, 'manter')
  await expect.poll(review).toMatchObject({ saving: false, error: null, refusal: null })
  expect([disk.files[earlier], disk.files[second]]).toEqual(['older', old])
  // The vote on 1 from the failed save is in the file as well.
  expect(votesIn(disk.files[REVIEW])).toEqual({ 1: 'manter', 2: 'manter' })
})
