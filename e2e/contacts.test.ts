/*
 * Reviews electrode contacts in the application and checks both the saved CSV and what a second
 * visit makes of it. The made-up table holds two straight electrodes of eight contacts, with one
 * contact out of line, so it is known beforehand which one the queue should bring up. The second
 * half depends on the file saved by the first, under the name given there.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'

test('contacts of a BIDS dataset are reviewed by keyboard, saved, and taken up again', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'contacts-')), 'ieeg')
  mkdirSync(folder)
  const table = join(folder, 'sub-01_electrodes.tsv')
  // In metres, as the file beside it says; the fifth contact of the second electrode lies 2 mm off.
  const row = (name: string, i: number, y: number, off = 0) =>
    [`${name}${i + 1}`, 0.0035 * i, y, 0.01 + off].map(String).join('\t')
  // Contacts are 3.5 mm apart and the electrodes 30 mm, and their rows alternate (LA1, LB1, LA2
  // and so on), so they can't be grouped by their order in the file.
  const rows = Array.from({ length: 8 }, (_, i) => [
    row('LA', i, 0),
    row('LB', i, 0.03, i === 4 ? 0.002 : 0),
  ]).flat()
  writeFileSync(table, `name\tx\ty\tz\n${rows.join('\n')}\n`)
  writeFileSync(join(folder, 'sub-01_coordsystem.json'), '{"iEEGCoordinateUnits": "m"}')
  const saved = join(folder, 'revisão.csv')
  const { page, close } = await openApp({ environment: { LUMACREST_CHOOSE: saved } })
  const open = async () => {
    await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(table)}'`)
    await page.getByRole('button', { name: 'Deduce from names' }).click()
    await page.getByText('3.50 mm between contacts').waitFor()
    await page.getByRole('tab', { name: /^Queue/ }).click()
  }
  await open()
  expect(await seriousFaults(page)).toEqual([])
  await page.keyboard.press('Escape')
  await page.getByRole('img', { name: 'Map of the contacts' }).click({ position: { x: 5, y: 5 } })
  // With nothing focused the arrow key goes to the page itself and not to a control, and must
  // still bring up the contact that is out of line.
  await page.evaluate('document.activeElement.blur()')
  await page.keyboard.press('ArrowRight')
  await page.getByRole('heading', { name: 'LB5' }).waitFor()
  await page.getByRole('button', { name: 'Correct', exact: true }).press('Enter')
  // The comma and the quotation marks force the CSV field to be quoted, with the inner marks
  // doubled.
  await page.getByLabel('Reason').fill('bends, "after" the entry')
  await page.getByLabel('Who reviews').fill('Ana')
  await page.getByRole('button', { name: 'Save the review' }).press('Enter')
  await page.getByText('Review saved').waitFor()
  const [, line] = readFileSync(saved, 'utf8').split('\n')
  // LB5 is written in metres as 0.014, 0.03 and 0.012, and must come out in millimetres as 14, 30
  // and 12.
  expect(line).toMatch(/^LB5,LB,5,14,30,12,corrigir,"bends, ""after"" the entry",Ana,/)

  await page.keyboard.press('Control+w')
  await page.evaluate(`location.hash = '#/painel'`)
  await open()
  await page.getByText('0 of 16 decided').waitFor()
  // A colleague signs, and what is decided once her name is gone belongs to whoever signs next.
  const reviewer = page.getByLabel('Who reviews')
  await reviewer.fill('Bia')
  await reviewer.press('Tab')
  await reviewer.fill('')
  await page.getByRole('tab', { name: 'Contacts' }).click()
  await page.getByRole('cell', { name: 'LA1', exact: true }).click()
  await page.getByRole('tab', { name: /^Queue/ }).click()
  await page.getByRole('button', { name: 'Confirm', exact: true }).press('Enter')
  await page.getByText('1 of 16 decided').waitFor()
  // LA1, decided without a name, counts as one. Signing brings back LB5 from the saved review as
  // the second, although that was signed with a capital letter.
  await reviewer.fill('ana')
  await page.getByText('2 of 16 decided').waitFor()
  await close()
})
