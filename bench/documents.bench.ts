/*
 * Opens a large picture, table and JSON tree in the viewer and counts the display frames missed
 * while each is panned, filtered or scrolled, beside the same gesture over an empty page. `onFile`
 * puts the writing and opening of the file in front of the gesture's own preparation. The
 * application is prepared once for all runs, so each gesture has to end where it began.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { App } from '../e2e/app'
import { png } from '../e2e/png'
import type { Benchmark } from './frame'
import { framesMissed, type Gesture } from './frames'

const SITES = ['São Paulo', 'Florianópolis', 'Porto Alegre', 'Recife']

/** In a folder of its own while it is measured. */
function onFile(name: string, content: () => string | Buffer, gesture: Gesture): Benchmark {
  // The folder exists from load, but `content` is called only when this benchmark is prepared, so
  // its cost isn't paid for the others beforehand.
  const folder = mkdtempSync(join(tmpdir(), 'documents-bench-'))
  const benchmark = framesMissed({
    ...gesture,
    // Replaces the gesture's own `prepare`, which is still called last, as it needs the file open
    // in the viewer.
    async prepare(app) {
      const path = join(folder, name)
      writeFileSync(path, content())
      // The path stands between single quotes in the script, so it may hold neither a quote nor a
      // backslash.
      await app.page.evaluate(`location.hash = '#/visualizador?path=' + encodeURIComponent('${path}')`)
      await gesture.prepare(app)
    },
  })
  return {
    ...benchmark,
    // The windows close first, so the file stays there for as long as the application may read it.
    async end() {
      await benchmark.end?.()
      rmSync(folder, { recursive: true })
    },
  }
}

/** Brings the pointer over the middle of what the gesture acts on. */
async function pointAt({ page }: App, selector: string) {
  await page.locator(selector).hover()
}

/**
 * The values repeat from run to run: row 1, column 0 gives 7919 × 3 = 23,757, modulo 10,007 is
 * 3,743, written as 374.3. One row in four, 1,250 in all, names the city that the filter looks
 * for.
 */
function table(): string {
  const rows = Array.from({ length: 5000 }, (_, i) => {
    const measures = Array.from({ length: 10 }, (_, column) => ((i * 7919 * (column + 3)) % 10_007) / 10)
    return [`sub-${i}`, i % 3 ? 'Controle' : 'CCL', SITES[i % 4], ...measures].join('\t')
  })
  const measures = Array.from({ length: 10 }, (_, column) => `medida_${column}`)
  return [['participante', 'grupo', 'cidade', ...measures].join('\t'), ...rows].join('\n')
}

function json(): string {
  const subjects = Array.from({ length: 190 }, (_, i) => ({
    id: `sub-${i}`,
    visits: Array.from({ length: 12 }, (_, visit) => ({
      month: visit * 6,
      site: SITES[i % 4],
      scores: [i, visit, i * visit],
      complete: visit % 5 !== 0,
    })),
  }))
  return JSON.stringify(subjects, null, 1)
}

export default [
  onFile('imagem.png', () => png(4000, 3000, (x, y) => [(x * y) % 251, (x + y) % 253, x % 256]), {
    name: 'Panning a picture of 12 megapixels',
    async prepare(app) {
      await app.page.locator('.stage .read').waitFor()
      await pointAt(app, '.stage')
    },
    // The first step goes to (800, 650); 120 steps of a tenth of a radian make nearly two circles
    // with a radius of 150 pixels.
    async play({ mouse }) {
      await mouse.move(800, 500)
      await mouse.down()
      for (let turn = 0; turn < 120; turn++) {
        await mouse.move(800 + 150 * Math.sin(turn / 10), 500 + 150 * Math.cos(turn / 10))
      }
      await mouse.up()
    },
  }),
  onFile('tabela.tsv', table, {
    name: 'Typing in the filter of a table of 5,000 rows',
    prepare: ({ page }) => page.locator('.filter input').focus(),
    async play({ keyboard }) {
      await keyboard.type('florian', { delay: 80 })
      // Seven presses remove the seven letters of 'florian'.
      for (let i = 0; i < 7; i++) await keyboard.press('Backspace', { delay: 80 })
    },
  }),
  onFile('arvore.json', json, {
    name: 'Scrolling a JSON of 400 KB with every node open',
    async prepare(app) {
      await app.page
        .getByRole('tab')
        .filter({ hasText: /Árvore|Tree|Árbol/ })
        .click()
      await app.page
        .getByRole('button')
        .filter({ hasText: /Abrir tudo|Open all|Abrir todo/ })
        .click()
      await pointAt(app, '.json-tree')
    },
    // Scrolls 18,000 pixels down and the same distance back.
    async play({ mouse }) {
      for (let i = 0; i < 60; i++) await mouse.wheel(0, 300)
      for (let i = 0; i < 60; i++) await mouse.wheel(0, -300)
    },
  }),
] satisfies Benchmark[]
