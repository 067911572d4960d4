import { cpSync, mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'
import { writeBall } from './ball'

test('files whose folder is away say so in every viewer, and open by the keyboard once it is back', async () => {
  const { page, profile, close } = await openApp()
  const samples = [
    { sample: 'formatos/LEIA-ME.md', shows: page.getByText('Uma cabeça, vários formatos') },
    { sample: 'clinica.tsv', shows: page.getByText('diagnostico') },
    { sample: 'mao.edf', shows: page.getByRole('group', { name: /^Traces/ }) },
    { sample: 'formatos/corte.png', shows: page.getByRole('group', { name: /^corte\.png/ }) },
    { sample: 'formatos/corte.dcm', shows: page.getByRole('group', { name: /^Pane A/ }) },
    { sample: 'formatos/corpo-caloso.tck', shows: page.getByText('All 60 streamlines') },
    { sample: 'cabeca-t1.nii.gz', shows: page.getByRole('application', { name: /^Axial plane/ }) },
  ]
  // Made here: their viewers go by a file's name or folder.
  const head = 'cabeca-eletrodos/malha.json'
  const made = [
    { name: 'mapa-de-fonte.white', shows: page.getByText('Source bench') },
    { name: 'contatos-electrodes.tsv', shows: page.getByRole('heading', { name: 'Intracranial contacts' }) },
    { name: head, shows: page.getByRole('img', { name: 'The electrodes' }) },
  ]
  const folder = join(profile, 'disk')
  const away = join(profile, 'elsewhere')
  mkdirSync(folder)
  for (const { sample } of samples) cpSync(join('examples', sample), join(folder, basename(sample)))
  cpSync('examples/formatos/lh.white', join(folder, 'mapa-de-fonte.white'))
  writeFileSync(join(folder, 'contatos-electrodes.tsv'), 'name\tx\ty\tz\nA1\t1\t2\t3\n')
  writeBall(join(folder, 'cabeca-eletrodos'), 8, 5)
  await page.evaluate((rootPath) => lumacrest.projects.create({ name: 'Pilot', rootPath }), folder)
  await page.evaluate(`location.hash = '#/meus-dados'`)
  await page.getByRole('treeitem', { name: /^clinica\.tsv/ }).waitFor()
  await page.getByRole('treeitem', { name: /^cabeca-eletrodos/ }).press('ArrowRight')
  await page.getByRole('treeitem', { name: /^malha\.json/ }).waitFor()
  renameSync(folder, away)
  await page.getByRole('button', { name: 'Select the visible files' }).click()
  await page.getByRole('button', { name: 'Open in the viewer' }).click()

  const card = page.locator('.panel:not([hidden]) .not-opened')
  const copied = samples.map(({ sample, shows }) => ({ name: basename(sample), shows }))
  for (const { name, shows } of [...copied, ...made]) {
    await page.getByRole('tab', { name: basename(name) }).click()
    await card.getByText(join(folder, name), { exact: true }).waitFor()
    expect(await seriousFaults(page), name).toEqual([])
    const again = card.getByRole('button', { name: 'Try again' })
    const pressed = (await again.elementHandle())!
    await again.press('Enter')
    await expect.poll(() => pressed.evaluate((button) => button.isConnected)).toBe(false)
    await expect.poll(() => again.evaluate((button) => button.matches(':focus'))).toBe(true)
    renameSync(away, folder)
    await page.keyboard.press('Enter')
    await shows.first().waitFor()
    renameSync(folder, away)
  }
  await close()
})
