import { expect, test } from 'vitest'
import type { Affine } from '../../../shared/imaging'
import {
  type AnnotationKind,
  type AnnotationSet,
  adicionarMarcacao,
  conjuntoVazio,
  criarMarcacao,
  medir,
  normalizarCor,
  PALETA_MARCACOES,
  proximaCor,
  removerMarcacao,
} from './annotations'
import { caminhoDoSidecar, desserializar, paraTabela, serializar } from './sidecar'

const points = (...places: [number, number, number][]) => places.map(([x, y, z]) => ({ x, y, z }))

const matrix = (a: number, b: number, c: number): Affine => [
  [a, 0, 0, 90],
  [0, b, 0, -126],
  [0, 0, c, -72],
  [0, 0, 0, 1],
]

test('lengths, angles and areas are those on the body', () => {
  const line = points([0, 0, 0], [10, 0, 0])
  const triangle = points([0, 0, 0], [3, 0, 0], [0, 4, 0])
  // 3, 4 and 5 mm, turned out of every plane.
  const tilted: Affine = [
    [0.6, 0, -0.8, 0],
    [0, 1, 0, 0],
    [0.8, 0, 0.6, 0],
    [0, 0, 0, 1],
  ]
  const cases: [AnnotationKind, typeof line, number[], Affine | undefined, string | null][] = [
    ['linha', line, [2, 2, 2], undefined, '20 mm'],
    ['linha', line, [2, 2, 2], matrix(1, 1, 1), '20 mm'],
    ['linha', line, [1, 1, 1], matrix(2, 2, 2), '20 mm'],
    ['linha', line, [3, 0, Number.NaN], matrix(2, 0, 2), '30 mm'],
    ['linha', points([0, 0, 0], [1 / 3, 0, 0]), [1, 1, 1], undefined, '0.333333 mm'],
    ['linha', points([0, 0, 0], [2.0000005, 0, 0]), [1, 1, 1], undefined, '2.000001 mm'],
    ['linha', points([0, 0, 0]), [1, 1, 1], undefined, null],
    ['poligono', triangle, [1, 1, 1], undefined, '6 mm²'],
    ['regiao', triangle, [1, 1, 1], tilted, '6 mm²'],
    ['angulo', points([1, 0, 0], [0, 0, 0], [0, 9, 0]), [1, 1, 3], undefined, '90 °'],
    ['angulo', points([1, 1, 1], [2, 2, 2], [3, 3, 3]), [1, 1, 3], undefined, '180 °'],
    ['angulo', points([1, 0, 0], [1, 0, 0], [3, 3, 3]), [1, 1, 1], undefined, null],
    ['ponto', points([1, 0, 0]), [1, 1, 1], undefined, null],
  ]
  for (const [tipo, pontos, pixDims, affine, expected] of cases) {
    const medida = medir({ tipo, pontos }, pixDims, affine)
    expect({ tipo, medida: medida && `${medida.valor} ${medida.unidade}` }).toEqual({
      tipo,
      medida: expected,
    })
  }
})

test('each annotation gets the first colour that is free', () => {
  expect(['#FFD400 ', '#AbC', 'red', '#abcd'].map(normalizarCor)).toEqual(['#ffd400', '#aabbcc', '', ''])
  expect(proximaCor()).toBe('#ffd400')
  expect(proximaCor(['#FFD400', '#0ef'])).toBe('#00e5ff')
  expect(proximaCor([...PALETA_MARCACOES, 'red'])).toBe('#00e5ff')
})

/** A set of two, for a volume whose header gives no z size. */
function twoAnnotations(): AnnotationSet {
  const pixDims = [1.5, 2, 0, 2.5]
  const options = { pixDims, criadoEm: '2026-01-02T03:04:05.678Z' }
  const line = criarMarcacao('linha', points([0, 0, 0], [2, 0, 0], [9, 9, 9]), { ...options, id: 'a' })
  const area = criarMarcacao('regiao', points([-1, 0, 0], [9.25, 0.12345, 0], [0, 8, 7]), {
    ...options,
    id: 'b',
    nome: ' Lesão ',
    nota: 'ver “T2”',
    visivel: false,
    usedColours: [line.cor],
  })
  return adicionarMarcacao(adicionarMarcacao(conjuntoVazio('/d/t1.nii', [10, 9.9, 8], pixDims), line), area)
}

test('a file of annotations reads back as it was written, for the same volume', () => {
  const set = twoAnnotations()
  expect(set.marcacoes[0]).toMatchObject({
    nome: 'Linha',
    cor: '#ffd400',
    medida: { valor: 3, unidade: 'mm' },
  })
  const text = serializar(set)
  expect(desserializar(text, [10, 9, 8], [1.5, 2, 0, 2.5])).toEqual(set)
  expect(removerMarcacao(set, 'a').marcacoes.map(({ id }) => id)).toEqual(['b'])

  const keys = [...text.matchAll(/^ {2}"(\w+)"/gm)].map(([, key]) => key)
  expect(keys).toEqual(['dims', 'marcacoes', 'pixDims', 'versao', 'volumePath'])
  expect(text).toContain('\n      "cor": "#00e5ff",\n      "criadoEm": ')
  expect(text).toContain('"nota": "ver “T2”"')
  expect(serializar(conjuntoVazio('', [2, 3, 4], [1, 1, 1]))).toMatch(
    /^\{\n {2}"dims": \[\n {4}2,(.*\n)*.*: \[\],\n(.*\n)*\}\n$/,
  )

  expect(paraTabela(set).linhas).toEqual([
    ['Linha', 'Linha', 3, 'mm', 2, '0,0,0; 2,0,0', '#ffd400', 'sim', '2026-01-02T03:04:05.678Z', ''],
    [
      ...['Lesão', 'Região', set.marcacoes[1]!.medida!.valor, 'mm²', 3, '-1,0,0; 9.25,0.123,0; 0,8,7'],
      ...['#00e5ff', 'não', '2026-01-02T03:04:05.678Z', 'ver “T2”'],
    ],
  ])

  const paths = ['/d/sub-01_T1w.nii.gz', '/d/SCAN.NII', '/d/brain.mgz', undefined].map(caminhoDoSidecar)
  expect(paths).toEqual([
    ...['/d/sub-01_T1w.marcacoes.json', '/d/SCAN.marcacoes.json', '/d/brain.mgz.marcacoes.json'],
    '.marcacoes.json',
  ])
})

test('a file that belongs to another volume or is damaged is refused as a whole, and says why', () => {
  const readWith = (path: string, value?: unknown) => {
    const file = JSON.parse(serializar(twoAnnotations()))
    const keys = path.split('.')
    const last = keys.pop()!
    Reflect.set(
      keys.reduce((at, key) => at[key], file),
      last,
      value,
    )
    return desserializar(JSON.stringify(file), [10, 9, 8], [1.5, 2, 0, 2.5])
  }
  const refused: [path: string, value: unknown, code: string, sentence: RegExp][] = [
    ['versao', '1', 'versao', /^Versão 1 não reconhecida/],
    ['dims.2', 8.5, 'geometria', /um volume inválida e o volume aberto é 10 × 9 × 8\./],
    ['pixDims.1', 2.003, 'voxel', /com 1\.5 × 2\.003 × 1 mm e o volume aberto tem 1\.5 × 2 × 1 mm\./],
    ['pixDims.2', 0, 'voxel', /ausente ou inválido/],
    ['marcacoes', {}, 'lista', /não é uma lista/],
    ['marcacoes.1', null, 'item', /^Marcação 2: registro inválido/],
    ['marcacoes.0.tipo', 'reta', 'tipo', /tipo "reta" desconhecido/],
    ['marcacoes.0.pontos', undefined, 'pontos', /\(Linha\): a lista de pontos está ausente/],
    ['marcacoes.0.pontos.length', 1, 'pontos', /esperados 2 pontos, encontrados 1\./],
    ['marcacoes.1.pontos.length', 2, 'pontos', /esperados ao menos 3 pontos, encontrados 2\./],
    ['marcacoes.1.pontos.2', 7, 'coordenada', /o ponto 3 não é uma coordenada/],
    ['marcacoes.0.pontos.0.x', -1.01, 'coordenada', /o ponto 1 está fora do volume/],
    ['marcacoes.0.pontos.1.z', 8.01, 'coordenada', /o ponto 2 está fora do volume/],
  ]
  for (const [path, value, code, sentence] of refused) {
    const codigo = `marcacoes.erro.${code}`
    expect(readWith(path, value)).toMatchObject({ codigo, erro: expect.stringMatching(sentence) })
  }
  const dims = [1, 1, 1]
  expect(desserializar('{', dims, dims)).toMatchObject({ codigo: 'marcacoes.erro.json' })
  expect(desserializar('[]', dims, dims)).toMatchObject({ codigo: 'marcacoes.erro.raiz' })
})

test('under a microscope, voxels of another size are others, but for what older files rounded', () => {
  const opens = (written: number, size: number) => {
    const file = { ...JSON.parse(serializar(twoAnnotations())), pixDims: [written, written, written] }
    return 'marcacoes' in desserializar(JSON.stringify(file), [10, 9, 8], [size, size, size])
  }
  const cases: [written: number, size: number, opens: boolean][] = [
    [0.0005, 0.0009, false],
    [0.0005, 0.000501, false],
    [0.000325, 0.00032456, true],
    [0.7, 0.7005, true],
    [0.7, 0.701, false],
  ]
  for (const [written, size, expected] of cases)
    expect([written, opens(written, size)]).toEqual([written, expected])
})

test('what a file leaves out or repeats is mended', () => {
  const file = JSON.parse(serializar(twoAnnotations()))
  const [first, second] = file.marcacoes
  Object.assign(second, {
    id: ' a ',
    nome: ' ',
    cor: 'red',
    criadoEm: 7,
    visivel: null,
    medida: { valor: '12' },
  })
  file.pixDims[1] = 2.0015
  first.pontos[1].z = 8
  const read = desserializar(JSON.stringify(file), [10, 9, 8], [1.5, 2, 0, 2.5]) as AnnotationSet
  expect(read.pixDims).toEqual([1.5, 2, 1, 2.5])
  expect(read.marcacoes[1]).toMatchObject({ nome: 'Região', cor: '#00e5ff', visivel: true })
  expect(read.marcacoes[1]).not.toHaveProperty('medida')
  expect(read.marcacoes[1]!.id).toMatch(/^[0-9a-f-]{36}$/)
  expect(read.marcacoes[1]!.criadoEm).toMatch(/^\d{4}-.*Z$/)
})
