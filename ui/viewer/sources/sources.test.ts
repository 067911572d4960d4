/*
 * Checks the series functions, the colouring, the reading of a manifest and the warnings drawn
 * from it, on data small enough to work out by hand. The last test passes the manifest's result on
 * to `avisosDeFonte`, so it covers the two together.
 */
import { expect, test } from 'vitest'
import { lerManifestoDeSerie } from './manifest'
import {
  colorirMapa,
  curvaDaPosicao,
  instanteMaisProximo,
  limitesDeCor,
  montarSerie,
  posicoesMaisAtivas,
  resumirSerie,
  serieDeOverlays,
  temposDosNomes,
} from './series'
import { avisosDeFonte } from './warnings'

// Three positions at four instants.
const VALUES = new Float32Array([0, 1, 2, 5, Number.NaN, 1, 5, 3, -9, 1, 1, 1])

test('a series tells its peak, its envelope and its most active positions', () => {
  const series = montarSerie(VALUES, 3, 4, [0, 0.1, 0.2, 0.4])
  const summary = resumirSerie(series)
  // Of two equal values the earlier one counts.
  expect(summary.pico).toEqual({ instante: 1, posicao: 0 })
  // The second instant holds 5, NaN and 1: the gap is skipped and doesn't spoil the maximum.
  expect([...summary.envelope]).toEqual([2, 5, 5, 1])
  expect(posicoesMaisAtivas(summary, 2).map(({ indice, maximo }) => [indice, maximo])).toEqual([
    [0, 5],
    [1, 3],
  ])
  // The same gap reads as 0 in the curve.
  expect([...curvaDaPosicao(series, 1)]).toEqual([1, 0, 3, 1])
  expect([series.minGlobal, series.maxGlobal]).toEqual([-9, 5])
  // The last map holds only ones, so its bounds meet.
  expect(limitesDeCor(series, 'instante', 3)).toEqual([1, 1])
  // Times before the first and after the last go to the ends.
  expect([-1, 0.14, 0.15, 0.31, 9].map((t) => instanteMaisProximo(series, t))).toEqual([0, 1, 1, 3, 3])
  // There are 12 values, three short of 3 x 5.
  expect(() => montarSerie(VALUES, 3, 5)).toThrow('3 posições x 5 instantes exigem 15')

  // The second name tries a capital T, spaces, a minus sign, a decimal comma and a word in front.
  const maps = ['t=0', 'pico T = -0,05 s'].map((name) => ({ name, data: new Float32Array(2) }))
  expect([...serieDeOverlays(maps).tempos]).toEqual([0, -0.05])
  expect(temposDosNomes(['t=1', 'pico'])).toBeNull()
})

test('what lies below the threshold has no colour', () => {
  // A ramp of greys: colour j has j in its three channels.
  const colours = Uint8ClampedArray.from({ length: 768 }, (_, i) => Math.floor(i / 3))
  // The 5 has a share of 0.5, and 127.5 rounds to 128, which is 0x80. The 0 and the NaN both have
  // a share of 0, below 0.4.
  const map = colorirMapa(new Float32Array([0, 5, 10, Number.NaN]), [0, 10], 0.4, colours, null)
  expect([...map]).toEqual([0, 0xff808080, 0xffffffff, 0])
})

test('a description of a series is read as far as it makes sense', () => {
  const manifest = lerManifestoDeSerie({
    metodo: 'sLORETA',
    n_eletrodos: 19,
    n_fontes: 2000,
    n_medidas: 18,
    molde: true,
    serie: '../../senhas',
    tempos: [0, '0.1', null],
    n_pos: 3,
    base: [-0.2, 0],
    regularizacao: 'curva_l',
    lambda2: '1e-3',
    sensores: [{ valores: [1, 2] }, { valores: [] }, { rotulo: 'Cz', valores: 3 }],
    posicoes: [{ indice: -1 }, { indice: 2.5, x_mm: 1 }],
  })!
  // The path that climbs out of its folder is dropped, the number of instants follows from the
  // times, the sensor with an empty list is left out, and the index 2.5 becomes 3.
  expect(manifest).toMatchObject({
    arquivoDaSerie: null,
    nInstantes: 3,
    tempos: [0, 0.1, 0],
    meta: { metodo: 'sloreta', base: { inicio: -0.2, fim: 0 }, janela: null },
    sensores: [{ rotulo: '#1' }, { rotulo: 'Cz' }],
    posicoes: [{ indice: 3, x: 1, y: null }],
    regularizacao: { regra: 'curva_l', lambda: 0.001, snr: null },
  })
  // Three unknowns per source over the 18 measurements, 6000 / 18, not over the 19 electrodes.
  expect(manifest.meta.razaoSubdeterminacao).toBeCloseTo(333.3, 1)
  const grave = avisosDeFonte(manifest.meta).filter((warning) => warning.grave)
  expect(grave.map(({ chave }) => chave)).toEqual([
    'bancada.limite.montagem_esparsa',
    'catalogo.fonte-inversa.limite.epilepsia',
  ])
  expect(lerManifestoDeSerie([1, 2])).toBeNull()
})
