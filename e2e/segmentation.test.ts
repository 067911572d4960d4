/*
 * Draws segments in two volumes open in the same viewer and checks that each keeps its own mask
 * and its own history. Sizes shown in the list of segments serve as the measure of what a click,
 * an undo or a redo did. The test goes on from volume to volume in one page, so its later steps
 * rest on what the earlier ones drew.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Interface, startInterface } from './interface'
import { answerVolumes } from './volumes'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** Dark to the left of the middle, bright to its right. */
const ANSWERS = answerVolumes({ dims: [20, 20, 20], value: 'i % 20 < 10 ? 1 : 9' })

test('segments are drawn and taken back in the viewer in use, and never lost without a question', async () => {
  const page = await ui.open('#/visualizador')
  await page.evaluate(ANSWERS)
  // Opens a volume, gives it a mask with one segment and returns what is needed to work on it.
  // Everything is looked up inside the panel of that volume, since both volumes have buttons with
  // the same names.
  const open = async (name: string) => {
    await page.evaluate(`location.hash = '#/visualizador?path=/d/${name}'`)
    const volume = page.getByRole('tabpanel', { name })
    await volume.getByRole('tab', { name: 'Segmentação' }).click()
    const press = (name: string) => volume.getByRole('button', { name, exact: true }).click()
    await press('Criar uma máscara')
    await press('Novo segmento')
    const size = volume.locator('.segment .size')
    // Polls, because the size is updated some time after the click. It reads the first segment in
    // the list.
    const says = (text: string | RegExp) => expect.poll(() => size.first().innerText()).toMatch(text)
    return { volume, press, says, plane: volume.getByRole('application', { name: 'Plano Axial' }) }
  }
  const first = await open('a.nii')
  await first.press('Pincel')
  await first.plane.click()
  await first.says('29 voxels')

  const second = await open('b.nii')
  await second.press('Clique')
  const { width, height } = (await second.plane.boundingBox())!
  // Thirty pixels to either side of the middle, so that one click falls on the bright half and the
  // other on the dark one.
  const right = { x: width / 2 + 30, y: height / 2 }
  const left = { x: width / 2 - 30, y: height / 2 }
  await second.plane.click({ position: right })
  await second.says(/^1,\d\d mL/)
  // Keeps the exact text, so that later steps must return to this very size and not just to one
  // that also begins with 1.
  const one = await second.volume.locator('.segment .size').innerText()
  // Both are the tool's, where another press would move the picture.
  await second.plane.click({ position: left, modifiers: ['Shift'] })
  await second.says(/^2,\d\d mL/)
  await second.plane.click({ position: left, modifiers: ['Alt'] })
  await second.says(one)
  // Three clicks were made: undoing the removal gives the larger size, undoing the addition gives
  // the first, and undoing the first click leaves the segment empty. A fourth press changes
  // nothing more, and one redo brings back the first click.
  for (const size of [/^2,\d\d mL/, one, 'vazio', 'vazio']) {
    await page.keyboard.press('Control+z')
    await second.says(size)
  }
  await page.keyboard.press('Control+y')
  await second.says(one)
  await page.getByRole('tab', { name: 'a.nii' }).click()
  // The undoing above was meant for b.nii, so the stroke in a.nii must be untouched.
  await first.says('29 voxels')

  await first.volume.getByRole('button', { name: 'Segmento 1', exact: true }).dblclick()
  await page.keyboard.type('Lesão')
  await page.keyboard.press('Enter')
  await first.press('Novo segmento')
  await first.volume.getByRole('button', { name: 'Segmento 2', exact: true }).focus()
  await page.keyboard.press('ArrowDown')
  expect(await page.locator(':focus').innerText()).toBe('Lesão')

  // The mask of a.nii has not been saved, so closing must first bring up a question that names it.
  await page.keyboard.press('Control+w')
  await page.getByRole('dialog').getByText('a.nii').waitFor()
})
