/*
 * Checks the forms of the segmentation tools: which numbers they accept, when their button can be
 * used and what they say about a click. `openEditor` brings a page to the point where a mask with
 * one empty segment exists, and hands back the means to choose a tool and to read its form. The
 * volume has a different length along each axis, so a limit taken from the wrong one would show.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'
import { answerVolumes } from './volumes'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** Stored so that the slices across its second axis are the axial ones: 30 of them, where there are 40 sagittal ones. */
const ANSWERS = answerVolumes({
  dims: [20, 30, 40],
  value: 'i % 20',
  affine: [
    [0, 0, 3, 0],
    [1, 0, 0, 0],
    [0, 1, 0, 0],
    [0, 0, 0, 1],
  ],
  orientation: ['A', 'S', 'R'],
})

/**
 * Answers first, then the address that loads the volume, then the mask and its first segment: each
 * step needs the one before. `press` looks for an exact name in the whole page, while `form` is
 * only the form of the chosen tool.
 */
async function openEditor(page: Page) {
  await page.evaluate(ANSWERS)
  await page.evaluate(`location.hash = '#/visualizador?path=/d/a.nii'`)
  await page.getByRole('tab', { name: 'Segmentação' }).click()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await press('Criar uma máscara')
  await press('Novo segmento')
  return { press, form: page.locator('.tool-form') }
}

test('a tool takes what was typed as far as it makes sense', async () => {
  const page = await ui.open('#/visualizador')
  const { press, form } = await openEditor(page)
  // Returns what the field holds after Enter, which is the value the form made of the text and not
  // the text itself.
  const type = async (name: string, typed: string) => {
    const field = form.getByRole('textbox', { name, exact: true })
    await field.fill(typed)
    await field.press('Enter')
    return field.inputValue()
  }

  await press('Ilhas')
  await form.getByRole('combobox', { name: 'O que fazer' }).selectOption('Remover ilhas pequenas')
  // A comma is read as the decimal sign, and 2,6 is rounded to 3 because voxels are whole. Zero is
  // raised to 1, the least allowed.
  expect(await type('Mínimo de voxels por ilha', '2,6')).toBe('3')
  expect(await type('Mínimo de voxels por ilha', '0')).toBe('1')

  await press('Propagar')
  expect(await type('Até', '700')).toBe('512')
  await form.getByRole('checkbox', { name: 'Corte inicial automático' }).press('Space')
  // The highest slice follows the chosen direction: 120 becomes 30 among the axial slices and 40
  // after the change to sagittal.
  expect(await type('Corte', '120')).toBe('30')
  await form.getByRole('combobox', { name: 'Cortes' }).selectOption('Sagital')
  expect(await type('Corte', '120')).toBe('40')

  await press('Limiar')
  expect(await type('Limite superior', '12')).toBe('12')
  // The lower limit can't pass the upper one, so 15 stops at 12. A negative limit is kept,
  // although the values of this volume start at 0.
  expect(await type('Limite inferior', '15')).toBe('12')
  expect(await type('Limite inferior', '-3')).toBe('-3')
  expect(await seriousFaults(page)).toEqual([])
})

test('a form says why its tool would do nothing, and what a click does', async () => {
  const page = await ui.open('#/visualizador')
  const { press, form } = await openEditor(page)
  const run = form.getByRole('button', { name: 'Executar' })

  await press('Margem')
  await form.getByText('(3,00 mm)').waitFor()
  const margin = form.getByRole('slider')
  // The old distance must disappear before the button is looked at, or the check could still see
  // the form as it was. A negative margin is work to do, while 0 changes nothing and disables the
  // button.
  await margin.fill('-3')
  await form.getByText('(3,00 mm)').waitFor({ state: 'detached' })
  expect(await run.isEnabled()).toBe(true)
  await margin.fill('0')
  expect(await run.isEnabled()).toBe(false)

  await press('Operação lógica')
  await form.getByText('Não há outro segmento').waitFor()
  expect(await run.isEnabled()).toBe(false)
  // The second segment is added with the form open, which has to notice it and enable the button
  // without being chosen again.
  await press('Novo segmento')
  expect(await run.isEnabled()).toBe(true)

  await press('Clique')
  const keys = [
    ['Shift', 'acrescenta'],
    ['Alt', 'remove'],
    ['Control', 'remove'],
  ] as const
  for (const [key, what] of keys) {
    // The key is only held, with no click: the form must tell beforehand what a click would do.
    // After each release it returns to replacing, so no key affects the next one.
    await page.keyboard.down(key)
    await form.getByText(`Agora o clique ${what}`).waitFor()
    await page.keyboard.up(key)
    await form.getByText('Agora o clique substitui').waitFor()
  }
})
