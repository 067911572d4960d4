/*
 * Writes two result folders, a source map over time and a head with electrodes, and works with
 * both in the viewer. Each is a ball from `writeBall` with further files laid beside the mesh, so
 * the expected instants and distances follow from the numbers chosen here. The map is stepped,
 * played and saved as a picture; on the head one electrode is picked.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'
import { writeBall } from './ball'

/** How many vertices lie around the ball, and how many rings of them. */
const ROUND = 64
const RINGS = 33

test('a source map plays over time, and electrodes lie on the head they were fitted to', async () => {
  const results = mkdtempSync(join(tmpdir(), 'benches-'))
  const sources = join(results, 'superficie-fonte')
  const vertices = writeBall(sources, ROUND, RINGS).vertices
  const count = vertices.length / 3
  // One spot in front on the left, strongest at 0.1 s.
  const series = new Float32Array(31 * count)
  // The maximum of 40 lies at k = 15, which is -0.05 + 0.15 = 0.1 s. Five steps away, or 25 mm
  // from the spot, the value has dropped to 40 / e, about 14.7.
  for (let k = 0; k < 31; k++) {
    for (let i = 0; i < count; i++) {
      const apart = Math.hypot(vertices[3 * i]! + 50, vertices[3 * i + 1]! - 50, vertices[3 * i + 2]! - 30)
      // All vertices of one instant lie together, then those of the next.
      series[k * count + i] = 40 * Math.exp(-((apart / 25) ** 2) - ((k - 15) / 5) ** 2)
    }
  }
  writeFileSync(join(sources, 'serie-fonte.f32'), Buffer.from(series.buffer))
  const wave = (phase: number) => Array.from({ length: 300 }, (_, i) => Math.sin(i / 9 + phase))
  const described = {
    metodo: 'mne',
    unidade: 'nA·m',
    n_eletrodos: 64,
    n_fontes: 2004,
    n_medidas: 63,
    n_pos: count,
    tempos: Array.from({ length: 31 }, (_, k) => -0.05 + 0.01 * k),
    base: [-0.05, 0],
    janela: [0.08, 0.12],
    sensores_fs: 1000,
    sensores_t0: -0.05,
    sensores: Array.from({ length: 64 }, (_, i) => ({ valores: wave(i) })),
  }
  writeFileSync(join(sources, 'serie-fonte.json'), JSON.stringify(described))
  const head = join(results, 'cabeca-eletrodos')
  writeBall(head, ROUND, RINGS)
  const eletrodos = Array.from({ length: 40 }, (_, i) => {
    // Takes rings 4, 6, 8, 10 and 12 and every eighth vertex around, which gives 40 different
    // places. For i = 7 that is ring 8, vertex 8, so the coordinates start at 3 * 520 = 1560.
    const at = 3 * (ROUND * (4 + (i % 5) * 2) + Math.floor(i / 5) * 8)
    // Both balls have the same size and division, so the first one's vertices fit this head as
    // well.
    const [x, y, z] = vertices.slice(at, at + 3)
    // E8 alone lies far from the scalp; the others go up to 3.9 mm.
    return { nome: `E${i + 1}`, x, y, z, distancia_escalpo_mm: i === 7 ? 14.2 : i / 10 }
  })
  writeFileSync(join(head, 'eletrodos.json'), JSON.stringify({ eletrodos, correregistrado: true }))

  const figure = join(results, 'figura.png')
  const { page, close } = await openApp({ environment: { LUMACREST_CHOOSE: figure } })
  const open = (folder: string) =>
    page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(join(folder, 'malha.json'))}'`)
  await open(sources)
  // The view starts at the strongest instant, index 15, counted from 1 on the page.
  await page.getByText('instant 16 of 31 · t = 0.1000 s').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.keyboard.press('Shift+ArrowLeft')
  await page.getByText('instant 6 of 31').waitFor()
  await page.keyboard.press(' ')
  // The button has this name only while the map plays, so finding it shows that the space bar
  // worked.
  await page.getByRole('button', { name: 'Pause', exact: true }).press('Enter')
  await page.keyboard.press('p')
  await page.getByRole('button', { name: 'Save PNG' }).click()
  await page.getByText('Figure saved in').waitFor()
  // Bytes 1 to 3 of a PNG spell its name; byte 0 is no letter. The message above must come first,
  // or the file might not be there yet.
  expect(readFileSync(figure).toString('latin1', 1, 4)).toBe('PNG')

  await open(head)
  await page.getByRole('button', { name: 'E8 14.2 mm' }).click()
  await page.getByText('To the scalp: 14.20 mm').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await close()
})
