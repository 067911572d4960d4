import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import type { ReviewDecision } from '../../../../shared/rigor'
import { estatisticas } from '../algorithms/statistics'
import { limparSegmento, restaurarProposta } from './changes'
import { reconhecerTabelaDeRotulos } from './label-tables'
import {
  compararSegmentos,
  countEdits,
  decisoesConferidas,
  mascaraPublicavel,
  resumoDaEdicao,
} from './measures'
import { candidatosDeProbabilidade, ehMesmoArquivo, nomeDaMascaraRevisada } from './names'
import { linhasDaProposta, pareceVolumeDeRotulos, sobreposicaoParaSegmentos } from './proposal'
import { decisoesDaRevisao, duracaoAcumulada, montarRevisao, resolverPesoSha256 } from './record'
import { caminhoDaTabela, conferirContagem, tabelaDeVolumes, tabelaParaCsv } from './volume-table'

function propose(dados: number[], name: string, dims: Triple = [dados.length, 1, 1]) {
  const tabela = reconhecerTabelaDeRotulos(name, pareceVolumeDeRotulos(dados).valores)
  return sobreposicaoParaSegmentos({ dims, pixDims: [1, 1, 2], dados }, tabela, name)
}

function rowsOf({ estado, segmentos }: ReturnType<typeof propose>) {
  const { rotulos, dims, pixDims } = estado
  return linhasDaProposta(estado.segmentos, segmentos, estatisticas(rotulos, dims, pixDims))
}

const upTo = (n: number) => Array.from({ length: n }, (_, i) => i + 1)

test.each<[string, number[], object]>([
  ['nothing', [0, 0], { ehRotulos: false, distintos: 0 }],
  ['labels, some not quite whole', [0, 2.0004, Number.NaN, 1], { ehRotulos: true, valores: [1, 2] }],
  ['a fraction', [1, 0.5, 0.5], { ehRotulos: false, naoInteiros: 2 }],
  ['as many labels as fit', upTo(255), { ehRotulos: true, maximo: 255 }],
  ['one label too many', upTo(256), { ehRotulos: false, distintos: 256 }],
  ['measurements', upTo(5000), { ehRotulos: false, distintos: 4096 }],
])('%s', (_, dados, expected) => {
  expect(pareceVolumeDeRotulos(dados)).toMatchObject(expected)
})

test('a file is known by its name, unless it holds something else', () => {
  const modelOf = (path: string, values?: number[]) => reconhecerTabelaDeRotulos(path, values)?.modelo
  expect(modelOf('/glioma-rotulos/BRATS_ROTULOS.nii', [0, 1, 4])).toBe('brats-glioma')
  expect(modelOf('C:\\d\\sub-01_wmh-segmentacao.nii.gz', [77])).toBe('wmh-synthseg')
  expect(modelOf('wmhlesoes.nii', [1])).toBe('wmh-synthseg')
  expect(modelOf('sub-01_T1w-avc-segmentacao.nii.gz', [1, 5])).toBe('synthstroke')
  expect(modelOf('sub-01_T1w-avc-lesoes.nii.gz', [1])).toBe('synthstroke')
  expect(modelOf('aurora-rotulos.nii.gz')).toBe('aurora')
  expect(modelOf('sub-01_FLAIR-em-lesoes.nii.gz', [1])).toBe('lst-ai')
  expect(modelOf('sub-01_desc-synthstrip_mask.nii.gz', [1])).toBe('synthstrip')
  expect(modelOf('/glioma-rotulos/other.nii')).toBeUndefined()
  expect(modelOf('glioma-rotulos_aurora-rotulos.nii', [3])).toBeUndefined()
})

test('regions that lie in others are counted in them too', () => {
  const proposal = propose([2, 2, 2, 1, 1, 4, 0], 'glioma-rotulos.nii')
  const rows = rowsOf(proposal)
  expect(rows.map(({ id, voxels, volumeMm3 }) => [id, voxels, volumeMm3])).toEqual([
    [2, 6, 12],
    [1, 3, 6],
    [4, 1, 2],
  ])
  expect(proposal).toMatchObject({ semTotal: true, desconhecidos: [] })
  expect(rows.every(({ proposed, bloqueado }) => proposed?.sobreposto && bloqueado)).toBe(true)
  expect(rows[0]!.nome).toBe('Tumor inteiro')
  expect(propose([4], 'glioma-rotulos.nii')).toMatchObject({
    semTotal: false,
    segmentos: [{ sobreposto: false }],
  })
})

test('what no table knows is named by its value, and what has no room is told', () => {
  const few = propose([300, 5, 5], 'x.nii')
  expect(few.segmentos.map(({ id, nome }) => [id, nome])).toEqual([
    [5, 'Rótulo 5'],
    [1, 'Rótulo 300'],
  ])
  expect([...few.estado.rotulos]).toEqual([1, 5, 5])
  const many = propose([...upTo(256), 256], 'x.nii')
  expect(many).toMatchObject({ descartados: [256], voxelsDescartados: 2 })
})

test('lesions come apart, the largest first, as long as there are not too many', () => {
  // 40 metastases, each a voxel longer than the one before.
  const row = [...upTo(40).flatMap((length) => [...Array(length).fill(2), 0]), 1]
  const proposal = propose(row, 'aurora-rotulos.nii')
  const [oedema, metastases, first, second, ...others] = rowsOf(proposal)
  expect(oedema).toMatchObject({ id: 1, voxels: 1 })
  const contem = upTo(34).slice(2)
  expect(metastases).toMatchObject({ id: 2, voxels: 820, proposed: { contem, sobreposto: true } })
  expect(first).toMatchObject({ id: 3, voxels: 40, nome: 'Lesão 1' })
  expect(second).toMatchObject({ id: 4, voxels: 39, nome: 'Lesão 2' })
  expect(new Set(proposal.segmentos.map(({ cor }) => cor)).size).toBe(others.length + 4)
  expect(proposal.lesoesAgrupadas).toBe(8)
  // What touches at a corner is one lesion.
  expect(propose([2, 0, 0, 2], 'aurora-rotulos.nii', [2, 2, 1]).segmentos).toHaveLength(2)
})

test('editing leaves the copy of the proposal as it was', () => {
  const { estado, proposta } = propose([1, 0], 'x.nii')
  estado.rotulos.fill(7)
  expect([...proposta]).toEqual([1, 0])
})

test('one pass counts what was added to and taken from each segment', () => {
  const proposta = Uint8Array.from({ length: 403 }, (_, i) => (i < 100 ? 3 : i < 200 ? 1 : 0))
  const atual = proposta.slice()
  atual.fill(0, 0, 10)
  atual.fill(3, 393, 403)
  atual.fill(2, 100, 105)
  const segments = [1, 2, 3, 4].map((id) => ({ id, valor: id, nome: '' }))
  const counts = countEdits(proposta, atual)
  const edits = compararSegmentos(counts, segments)
  expect(edits.map(({ adicionados, removidos }) => [adicionados, removidos])).toEqual([
    [0, 5],
    [5, 0],
    [10, 10],
    [0, 0],
  ])
  expect(edits.map(({ dice }) => dice)).toEqual([190 / 195, null, 0.9, null])
  expect(resumoDaEdicao(counts)).toMatchObject({
    atualVoxels: 200,
    adicionados: 10,
    removidos: 10,
    dice: 0.95,
  })
  // What is refused leaves the mask.
  expect(resumoDaEdicao(counts, [3])).toMatchObject({ atualVoxels: 100, adicionados: 0, removidos: 100 })
  const chosen = new Map<number, ReviewDecision>([
    [3, 'aceito'],
    [1, 'recusado'],
    [4, 'corrigido'],
  ])
  expect([...decisoesConferidas(edits, chosen).values()]).toEqual([
    'recusado',
    'corrigido',
    'corrigido',
    'corrigido',
  ])

  const alone = countEdits(null, atual)
  const none = { propostaVoxels: 0, interseccao: 0, dice: null, semProposta: true }
  expect(compararSegmentos(alone, segments)[2]).toMatchObject({ ...none, atualVoxels: 100, adicionados: 100 })
  expect(resumoDaEdicao(alone)).toMatchObject({ ...none, adicionados: 200 })
  expect(() => countEdits(new Uint8Array(10), new Uint8Array(12))).toThrow('(10 contra 12)')
})

test('the table counts nested regions, without what was refused, and reaches other programs whole', () => {
  const labels = Uint8Array.from([...Array(100).fill(2), ...Array(50).fill(1), ...Array(20).fill(4)])
  const segments = [2, 1, 4, 9].map((id) => ({ id, valor: id, nome: id === 2 ? 'A, "b"' : 'c' }))
  const nesting = new Map([
    [2, [1, 4]],
    [1, [4]],
  ])
  const counts = countEdits(labels, labels)
  const space = { dims: [10, 17, 1] as Triple, pixDims: [1, 1, 1 / 3] as Triple, origem: '/d/x.nii' }
  const rowsWithout = (...refused: number[]) => {
    const decisoes = new Map(refused.map((id) => [id, 'recusado' as const]))
    return tabelaDeVolumes(compararSegmentos(counts, segments, nesting, new Set(refused)), decisoes, space)
  }
  const volumesOf = (rows: ReturnType<typeof rowsWithout>) =>
    rows.map(({ id, decisao, voxels, voxelsProprios }) => [id, decisao, voxels, voxelsProprios])
  expect(volumesOf(rowsWithout())).toEqual([
    [2, 'aceito', 170, 100],
    [1, 'aceito', 70, 50],
    [4, 'aceito', 20, 20],
  ])
  // What an outer one loses, it was not proposed to lose.
  expect(volumesOf(rowsWithout(4))).toEqual([
    [2, 'corrigido', 150, 100],
    [1, 'corrigido', 50, 50],
  ])
  expect(volumesOf(rowsWithout(2))).toEqual([
    [1, 'aceito', 70, 50],
    [4, 'aceito', 20, 20],
  ])
  // A voxel that goes from one inner structure to the outer one's rest stays in the outer one.
  const moved = labels.map((label, i) => (i === 149 ? 2 : label))
  const edits = compararSegmentos(countEdits(labels, moved), segments, nesting)
  expect(edits.map(({ adicionados, removidos }) => [adicionados, removidos])).toEqual([
    [0, 0],
    [0, 1],
    [0, 0],
    [0, 0],
  ])
  expect(mascaraPublicavel(labels, [4, 0, 300])).toMatchObject({ zerados: 20 })
  const [header, line, end] = tabelaParaCsv(rowsWithout(4).slice(0, 1), space, { modelo: 'm' }).split('\n')
  expect(header).toMatch(/,mascara,valor_na_mascara$/)
  expect(line).toBe(
    '2,"A, ""b""",corrigido,150,100,sim,50,0.05,10x17x1,1x1x0.333333,0.333333,,/d/x.nii,m,,,,,2',
  )
  expect(end).toBe('')
  // A thousandth of a millimetre wide, as in histology.
  const fine: Triple = [0.001, 0.001, 0.001]
  expect(tabelaParaCsv(rowsWithout(4), { ...space, pixDims: fine }, {})).toContain(',0.001x0.001x0.001,1e-9,')
})

test('what the file holds is compared with what the screen said', () => {
  const row = { nome: '', decisao: 'aceito', voxels: 100, volumeMm3: 100, volumeMl: 0.1 } as const
  // Two lesions of one class, and what contains them.
  const rows = [
    { ...row, id: 77, valor: 77, voxelsProprios: 0, sobreposto: true },
    { ...row, id: 1, valor: 77, voxelsProprios: 60, sobreposto: true },
    { ...row, id: 5, valor: 77, voxelsProprios: 40, sobreposto: true },
  ]
  const found = (voxels: number, volumeMm3: number, id = 77) =>
    conferirContagem(rows, { dims: [1, 1, 1], pixDims: [1, 1, 1] }, [{ id, voxels, volumeMm3 }])
  expect(found(100, 100.00005)).toEqual([])
  expect(found(100, 100.001)).toEqual([{ valor: 77, campo: 'volume', naTela: 100, noArquivo: 100.001 }])
  expect(found(100, 100, 2)).toEqual([
    { valor: 2, campo: 'voxels', naTela: 0, noArquivo: 100 },
    { valor: 2, campo: 'volume', naTela: 0, noArquivo: 100 },
    { valor: 77, campo: 'voxels', naTela: 100, noArquivo: 0 },
  ])
})

test('files beside a proposal have names of their own', () => {
  const proposal = '/d/glioma-rotulos.nii.gz'
  const taken = ['/d/glioma-rotulos_revisada.nii.gz', '/d/glioma-rotulos_revisada-2.nii.gz']
  expect(nomeDaMascaraRevisada(proposal)).toBe(taken[0])
  expect(nomeDaMascaraRevisada(proposal, (path) => taken.includes(path))).toMatch(/_revisada-3\.nii\.gz$/)
  expect(nomeDaMascaraRevisada('/d/x', () => true)).toMatch(/^\/d\/x_revisada-\d{13,}\.nii\.gz$/)
  expect(caminhoDaTabela('/d/x-rotulos_revisada-2.NII.GZ')).toBe('/d/x-rotulos_revisada-2_volumes.csv')
  expect(candidatosDeProbabilidade(proposal).map((path) => path.slice(3, -7))).toEqual([
    'glioma-probabilidade',
    'glioma-probabilidade-tumor-inteiro',
    'glioma-probabilidade-nucleo',
    'glioma-probabilidade-realce',
    'glioma-probabilidade-lesao',
    'glioma-rotulos-probabilidade',
  ])
  expect(candidatosDeProbabilidade('/d/saida.nii')).toEqual(['/d/saida-probabilidade.nii'])
  expect(ehMesmoArquivo('C:\\Dados\\Mask.nii.gz ', 'c:/dados/mask.nii.gz')).toBe(true)
  expect(ehMesmoArquivo('', '')).toBe(false)
})

test('a record keeps what is known and leaves out what is not', () => {
  const proposta = Uint8Array.of(1, 1, 2, 0)
  const atual = Uint8Array.of(1, 1, 2, 2)
  const segments = [1, 2].map((id) => ({ id, valor: 10 * id, nome: `s${id}` }))
  const review = {
    modelo: { id: 'lst-ai', titulo: 'LST', jobId: 'j' },
    edicoes: compararSegmentos(countEdits(proposta, atual), segments),
    decisoes: new Map([[1, 'recusado' as const]]),
    espaco: { dims: [4, 1, 1] as Triple, pixDims: [1, 1, 2] as Triple },
    ferramentas: ['sementes', 'pincel', 'pincel', '', 'revisao:limpar-segmento'],
    duracaoS: 12.5,
    observacao: '  ',
  }
  expect(montarRevisao(review)).toEqual({
    modelId: 'lst-ai',
    modelTitulo: 'LST',
    jobId: 'j',
    segmentos: [
      {
        id: 1,
        valor: 10,
        nome: 's1',
        decisao: 'recusado',
        voxelsAdicionados: 0,
        voxelsRemovidos: 0,
        dice: 1,
        volumeMm3: 0,
      },
      {
        id: 2,
        valor: 20,
        nome: 's2',
        decisao: 'corrigido',
        voxelsAdicionados: 1,
        voxelsRemovidos: 0,
        dice: 2 / 3,
        volumeMm3: 4,
      },
    ],
    ferramentas: ['pincel', 'revisao:limpar-segmento', 'sementes'],
    duracaoS: 13,
  })
  const segmentos = [
    { id: 0 },
    { id: 2.5 },
    { id: 3, decisao: 'aceito' },
    { id: 3, decisao: 'recusado' },
    { id: 4, decisao: 'x' },
  ]
  expect([...decisoesDaRevisao({ segmentos } as never)]).toEqual([[3, 'recusado']])
  expect([duracaoAcumulada(0, 1499), duracaoAcumulada(0, 1499, 30.6), duracaoAcumulada(5, 0, 2)]).toEqual([
    1, 32, 2,
  ])
  const weights = (...digests: (string | undefined)[]) =>
    resolverPesoSha256({ arquivos: digests.map((sha256) => ({ sha256 })) } as never)
  expect([weights('a', 'b'), weights('', 'b'), weights()]).toEqual([undefined, 'b', undefined])
})

test('a segment gets back what was proposed, but for what others hold, and nothing changes a locked one', () => {
  const proposta = Uint8Array.of(1, 1, 1, 0, 0, 2)
  const now = Uint8Array.of(1, 0, 2, 1, 0, 2)
  expect(restaurarProposta(now, proposta, 1, [1])).toBe(0)
  expect(restaurarProposta(now, proposta, 1, [])).toBe(2)
  expect([...now]).toEqual([1, 1, 2, 0, 0, 2])
  expect([limparSegmento(now, 2, [2]), limparSegmento(now, 2, []), ...now]).toEqual([0, 2, 1, 1, 0, 0, 0, 0])
  // A core, 1, that lost a voxel to its tumour, 2, and took another from it.
  const core = Uint8Array.of(2, 1, 1, 1)
  restaurarProposta(core, Uint8Array.of(1, 1, 2, 0), 1, [], [2])
  expect([...core]).toEqual([1, 1, 2, 0])
  expect(() => restaurarProposta(now, new Uint8Array(2), 1, [])).toThrow('(2 contra 6)')
})
