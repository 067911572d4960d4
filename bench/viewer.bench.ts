/*
 * Measures the frames missed while the keyboard turns over ten files that the page holds open.
 * Preparation opens them one after another through the location hash, and play then only presses
 * keys.
 */
import { resolve } from 'node:path'
import type { Benchmark } from './frame'
import { framesMissed } from './frames'

const FILES = [
  'cabeca-t1.nii.gz',
  'cabeca-t2.nii.gz',
  'clinica.tsv',
  'repouso.edf',
  'repouso_events.tsv',
  'formatos/LEIA-ME.md',
  'formatos/corte.dcm',
  'formatos/corte.png',
  'formatos/corpo-caloso.tck',
  'cabeca-t2-para-t1.json',
]

export default [
  framesMissed({
    name: 'Turning over ten open files',
    async prepare({ page }) {
      for (const file of FILES) {
        const path = encodeURIComponent(resolve('examples', file))
        await page.evaluate(`location.hash = '#/visualizador?path=${path}'`)
        // The next hash change waits until this file's tab is the selected one.
        await page.getByRole('tab', { name: file.split('/').at(-1), selected: true }).waitFor()
      }
    },
    async play({ keyboard }) {
      for (let turn = 0; turn < 40; turn++) await keyboard.press('Control+Tab')
    },
  }),
] satisfies Benchmark[]
