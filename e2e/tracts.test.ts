/*
 * Checks the choice of streamlines by labelled regions against MRtrix's own command-line tools,
 * from the viewer to the written files. The test opens the app on a tract file, gives two labels a
 * role, and expects the number that mrcalc and tckedit arrive at from the same inputs. That number
 * has to stand in the exported TCK too. Last, the saved PNG goes back into the page, where its
 * pixels are decoded and counted.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'

const TRACTS = resolve('examples/formatos/corpo-caloso.tck')
const LABELS = resolve('examples/cabeca-rotulos.nii.gz')

test('streamlines are chosen by the labels of a file, exported, and saved as a figure', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tracts-'))
  // Every dialog answers this path: the labels are read from it, then the export and the figure take their place.
  const chosen = join(folder, 'escolha.nii.gz')
  copyFileSync(LABELS, chosen)
  const { page, close } = await openApp({ environment: { LUMACREST_CHOOSE: chosen } })
  await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(TRACTS)}'`)
  await page.locator('.scene[aria-busy="false"]').waitFor()

  await page.getByRole('button', { name: 'Open labels' }).click()
  await page.getByLabel('Role of Label 4').selectOption('Exclude')
  await page.getByLabel('Role of Label 5').selectOption('Include')
  // Both mrcalc and tckedit must be on the PATH, or execFileSync throws and the test ends here.
  const left = countedByMrtrix(folder)
  await page.locator('.scene').getByText(`${left} of 60 streamlines`).waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Export TCK' }).click()
  await page.getByText('Streamlines exported').waitFor()
  // Behind its text header a TCK is binary; latin1 turns each byte into one character, so the
  // header can be searched as it stands.
  expect(readFileSync(chosen, 'latin1')).toContain(`\ncount: ${left}\nlumacrest_origem: corpo-caloso.tck\n`)

  await page.getByRole('button', { name: 'Save PNG' }).click()
  await page.getByText('Figure saved in').waitFor()
  expect(await colouredShare(page, readFileSync(chosen))).toBeGreaterThan(0.001)
  await close()
})

/** Of a figure's pixels. Letters, scale bar and paper are black, white and grey; only streamlines have colours. */
function colouredShare(page: Page, png: Buffer): Promise<number> {
  // A pixel takes four bytes, hence the 4 in the share. Grey (120, 120, 120) has a spread of 0 and
  // is left out, while (200, 90, 90) has 110 and counts.
  return page.evaluate<number>(`(async () => {
    const bytes = Uint8Array.from(atob('${png.toString('base64')}'), (one) => one.charCodeAt(0))
    const bitmap = await createImageBitmap(new Blob([bytes]))
    const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')
    context.drawImage(bitmap, 0, 0)
    const { data } = context.getImageData(0, 0, bitmap.width, bitmap.height)
    let coloured = 0
    for (let i = 0; i < data.length; i += 4) {
      const colour = data.subarray(i, i + 3)
      if (Math.max(...colour) - Math.min(...colour) > 60) coloured++
    }
    return (4 * coloured) / data.length
  })()`)
}

/** Of the streamlines that cross the lesion (5) and no ventricle (4). */
function countedByMrtrix(folder: string): number {
  const [ventricles, lesion, kept] = ['ventricles.mif', 'lesion.mif', 'kept.tck'].map((name) =>
    join(folder, name),
  )
  execFileSync('mrcalc', ['-quiet', LABELS, '4', '-eq', ventricles!])
  execFileSync('mrcalc', ['-quiet', LABELS, '5', '-eq', lesion!])
  execFileSync('tckedit', ['-quiet', TRACTS, kept!, '-exclude', ventricles!, '-include', lesion!])
  // Leading zeros are dropped: "count: 0000000023" gives 23, and a row of zeros still gives 0,
  // because the group needs one digit.
  return Number(/^count: 0*(\d+)$/m.exec(readFileSync(kept!, 'latin1'))![1])
}
