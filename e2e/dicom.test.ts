/*
 * Checks that a DICOM slice is measured correctly after it has been turned and mirrored. The page
 * gets a fake series of three slices, the last of them unsupported, whose pixels are not square; a
 * mix-up of the axes would therefore change the length. The steps share one pane and one
 * measurement, which at the end serves as the way back from the slice that can't be shown.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

test('a series is measured on the image that is displayed, however that lies', async () => {
  const page = await ui.open('#/biblioteca')
  await page.evaluate(`fake.answer({
    imgDicomScan: () => ({ ok: true, data: [{
      seriesInstanceUid: '1', seriesNumber: 2, seriesDescription: 'Crânio', modality: 'CT', tags: [],
      patient: { id: '', name: '', birthDate: '', sex: '' }, study: { uid: '', date: '', description: '' },
      instances: [1, 2, 3].map((n) => ({ filePath: '/d/IM' + n + '.dcm', instanceNumber: n, rows: 100,
        columns: 200, windowCenter: 50, windowWidth: 100, rescaleSlope: 1, rescaleIntercept: 0,
        photometricInterpretation: 'MONOCHROME2', transferSyntaxUid: '', supported: n < 3,
        unsupportedReason: 'Compressão desconhecida.', pixelSpacingMm: [0.5, 0.25] })),
    }] }),
    imgDicomFrame: () => ({ ok: true, data: { width: 200, height: 100, min: 0, max: 99, invert: false,
      data: Float32Array.from({ length: 20000 }, (_, i) => i % 100), windowCenter: 50, windowWidth: 100,
      frameIndex: 0, frameCount: 1, sides: { right: 'L', bottom: 'P' } } }),
  })`)
  await page.evaluate(`location.hash = '#/visualizador?path=%2Fd%2FIM1.dcm'`)
  // A locator is looked up anew at each use, and this name includes the slice number, so it stands
  // for the pane while the first slice is displayed.
  const pane = page.getByRole('group', { name: 'Painel A, corte 1 de 3' })
  await pane.getByText('1/3 · 200×100').waitFor()

  // The R session, which reads volumes, sends people here.
  await page.getByRole('button', { name: 'Converter com R' }).click()
  expect(await page.evaluate('fake.requests.findLast(([key]) => key === "imgConvert")[1]')).toBe('/d/IM1.dcm')

  // At 1:1 an image pixel is a layout pixel; turned, the image's width stands upright.
  await pane.focus()
  // The fake frame has L at the right and P at the bottom, so upright it would read A, L, P, R.
  // Turned and mirrored, L comes to the top and P to the left.
  for (const key of ['1', 'r', 'h']) await page.keyboard.press(key)
  // Clockwise from the top.
  expect(await pane.locator('.edge').allInnerTexts()).toEqual(['L', 'A', 'R', 'P'])
  await page.getByRole('button', { name: 'Régua' }).click()
  const box = (await pane.boundingBox())!
  // Whole pixels keep the drag at exactly 80.
  const [x, y] = [Math.round(box.x + box.width / 2), Math.round(box.y + box.height / 2)]
  await page.mouse.move(x, y - 40)
  await page.mouse.down()
  await page.mouse.move(x, y + 40)
  await page.mouse.up()
  const measures = page.getByRole('region', { name: 'Medidas' })
  // The 80 pixels run along the image's width, where the spacing is 0.25 mm: 80 × 0.25 = 20. With
  // the spacing of the rows, 0.5 mm, it would be 40.
  await measures.getByText('20,00 mm').waitFor()
  expect(await seriousFaults(page)).toEqual([])

  // What can't be shown says why, and the measurement leads back.
  await pane.press('End')
  await page.getByText('Compressão desconhecida.').waitFor()
  await measures.getByRole('button', { name: 'Outro corte' }).click()
  await pane.getByText('1/3 · 200×100').waitFor()
  await page.close()
})
