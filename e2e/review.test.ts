/*
 * Reviews a proposed tumour mask from unlocking to signing, without a mouse. The answers in
 * ANSWERS provide a scan and a label volume and accept whatever is written. Two helpers, one built
 * on the other, move the focus with Tab and press Enter. The review that the page sends to be
 * saved is then compared with the decisions taken.
 */
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { MaskReview } from '../shared/rigor'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'
import { answerVolumes } from './volumes'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** A scan of one grey, and over it a tumour with its core. */
const ANSWERS = `${answerVolumes({
  dims: [20, 20, 20],
  value: `path.includes('rotulos') ? (i % 20 > 14 ? 1 : i % 20 > 10 ? 2 : 0) : 5`,
})}
fake.answer({
  fsStat: (path) => /revisada|probabilidade/.test(path)
    ? { ok: false, error: '', code: 'EREAD' }
    : { ok: true, data: { path, name: path.slice(3), kind: 'nifti', isDir: false, size: 1, mtime: 0, ext: '.nii' } },
  fsWriteFile: (path) => ({ ok: true, data: { path } }),
  imgWriteMask: ({ destPath }) => ({ ok: true, data: { path: destPath, bytes: 1, contagem: [] } }),
  maskReviewRead: () => ({ ok: true, data: null }),
  maskReviewSave: (path) => ({ ok: true, data: { path } }),
})`

test('a proposal is reviewed and signed by keys alone', async () => {
  const page = await ui.open('#/visualizador')
  // The answers have to be in place before the address changes, because the new address makes the
  // viewer ask for both volumes.
  await page.evaluate(ANSWERS)
  await page.evaluate(
    `location.hash = '#/visualizador?path=/d/t1.nii&overlay=/d/glioma-rotulos.nii&revisar=1'`,
  )
  await page.getByText('A proposta está travada').waitFor()
  expect(await seriousFaults(page)).toEqual([])

  const tabTo = async (wanted: Locator) => {
    // More than there are places on the way.
    for (let i = 0; i < 200; i++) {
      // The press comes before the check, so each round looks at the element just reached. The
      // limit of 200 turns an element out of reach into an error instead of an endless loop.
      await page.keyboard.press('Tab')
      if (await page.locator(':focus').and(wanted).count()) return
    }
    throw new Error(`Tab doesn't reach ${wanted}`)
  }
  // The same button name occurs in several places, so the caller also says where to look. Saving
  // needs this: one button is in the panel, the other in the dialog it opens.
  const press = async (name: string, inside: Locator) => {
    await tabTo(inside.getByRole('button', { name, exact: true }))
    await page.keyboard.press('Enter')
  }
  await press('Destravar', page.getByRole('note'))
  await press('Recusado', page.getByRole('group', { name: 'Decisão sobre Núcleo do tumor' }))
  await tabTo(page.getByLabel('Nome', { exact: true }))
  await page.keyboard.type('Ana')
  await press('Gravar a revisão', page.getByRole('tabpanel'))
  await press('Gravar a revisão', page.getByRole('dialog'))
  await page.getByText('Revisão gravada: glioma-rotulos_revisada.nii.gz').waitFor()
  // A recorded request is its key followed by its arguments, here the path of the mask and the
  // review.
  const [, mask, review] = await page.evaluate<[string, string, MaskReview]>(
    `fake.requests.find(([sent]) => sent === 'maskReviewSave')`,
  )
  expect(mask).toBe('/d/glioma-rotulos_revisada.nii.gz')
  // Label 2 fills columns 11 to 14 of 20, which makes 4 × 20 × 20 = 1600 voxels, counted as 1 mm³
  // each. Label 1 had columns 15 to 19, or 2000 voxels, and falls to 0 because it was refused.
  expect(review).toMatchObject({
    revisor: { nome: 'Ana' },
    segmentos: [
      { id: 2, decisao: 'corrigido', volumeMm3: 1600 },
      { id: 1, decisao: 'recusado', volumeMm3: 0 },
    ],
  })
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})
