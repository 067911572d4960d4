/*
 * Checks the path of the note that goes beside a picture, and how a caption becomes its aligned
 * text.
 */
import { expect, test } from 'vitest'
import { caminhoDaProcedencia, itensDaLegenda, textoDeProcedencia } from './provenance'

test('the note beside a figure bears its name and the parts of its caption', () => {
  const cases = [
    ['/dados/fig_fonte.png', '/dados/fig_fonte.procedencia.txt'],
    ['C:\\figs.v2\\mapa', 'C:\\figs.v2\\mapa.procedencia.txt'],
    ['/a/b.c/fig', '/a/b.c/fig.procedencia.txt'],
    ['/a/fig.final.png', '/a/fig.final.procedencia.txt'],
  ] as const
  for (const [image, note] of cases) expect(caminhoDaProcedencia(image)).toBe(note)

  // Only the first colon of a part splits it. "lh.gii" has none, so its empty label is padded to
  // the 13 letters of the longest.
  const items = itensDaLegenda('lh.gii · regularização: pela validação: cruzada')
  expect(textoDeProcedencia('Figura', items, 'lh_fonte.png')).toBe(
    `Figura
======

imagem         lh_fonte.png

               lh.gii
regularização  pela validação: cruzada
`,
  )
})
