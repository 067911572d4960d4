/*
 * Checks how each kind of viewer behaves when its file can't be reached and later can. Example
 * files are gathered in one project folder, which is renamed once the list has been read, so that
 * every tab opens onto a failure. For each tab the test retries in vain, puts the folder back,
 * retries by the keyboard and takes the folder away again for the next one.
 */
import { cpSync, renameSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'
import { writeBall } from './ball'

test('files whose folder is away say so in every viewer, and open by the keyboard once it is back', async () => {
  const { page, profile, close } = await openApp()
  // What an analysis wrote is known by its folder.
  const folder = join(profile, 'cabeca-eletrodos')
  // This also writes malha.json, which appears below without an example to copy from.
  writeBall(folder, 16, 9)
  writeFileSync(join(folder, 'contatos-electrodes.tsv'), 'name\tx\ty\tz\nLA1\t0\t0\t0\nLA2\t3\t0\t0\n')
  // Without a name the file keeps its own: 'formatos/corte.png' becomes corte.png. lh.white is
  // copied under two other names, and each has to open with a different view. What is in shows
  // appears once the file has been read.
  const samples = [
    { sample: 'formatos/LEIA-ME.md', shows: page.getByText('Uma cabeça, vários formatos') },
    { sample: 'clinica.tsv', shows: page.getByText('diagnostico') },
    { sample: 'mao.edf', shows: page.getByRole('group', { name: /^Traces/ }) },
    { sample: 'formatos/corte.png', shows: page.getByRole('group', { name: /^corte\.png/ }) },
    { sample: 'formatos/corte.dcm', shows: page.getByRole('group', { name: /^Pane A/ }) },
    { sample: 'formatos/corpo-caloso.tck', shows: page.getByText('All 60 streamlines') },
    { sample: 'cabeca-t1.nii.gz', shows: page.getByRole('application', { name: /^Axial plane/ }) },
    {
      sample: 'formatos/lh.white',
      name: 'lh.orig',
      shows: page.getByText('Point at the surface'),
    },
    {
      sample: 'formatos/lh.white',
      name: 'mapa-de-fonte.white',
      shows: page.getByText(/vertices · 1 instants/),
    },
    { name: 'contatos-electrodes.tsv', shows: page.getByRole('img', { name: 'Map of the contacts' }) },
    { name: 'malha.json', shows: page.getByText(/vertices · 0 positions/) },
  ].map(({ sample, name = basename(sample!), shows }) => ({ sample, name, shows }))
  const away = join(profile, 'elsewhere')
  for (const { sample, name } of samples) if (sample) cpSync(join('examples', sample), join(folder, name))
  await page.evaluate((rootPath) => lumacrest.projects.create({ name: 'Pilot', rootPath }), folder)
  await page.evaluate(`location.hash = '#/meus-dados'`)
  // The tree must have listed the files before the folder moves; otherwise there would be nothing
  // to select.
  await page.getByRole('treeitem', { name: /^clinica\.tsv/ }).waitFor()
  renameSync(folder, away)
  await page.getByRole('button', { name: 'Select the visible files' }).click()
  await page.getByRole('button', { name: 'Open in the viewer' }).click()

  // All the tabs have a panel at once, so the hidden ones are left out.
  const card = page.locator('.panel:not([hidden]) .not-opened')
  for (const { name, shows } of samples) {
    await page.getByRole('tab', { name }).click()
    await card.getByText(join(folder, name), { exact: true }).waitFor()
    expect(await seriousFaults(page), name).toEqual([])
    const again = card.getByRole('button', { name: 'Try again' })
    // Holds on to this very button element. The card looks the same after a failed retry, and the
    // old element leaving the page is what shows that a new attempt was made.
    const pressed = (await again.elementHandle())!
    await again.press('Enter')
    await expect.poll(() => pressed.evaluate((button) => button.isConnected)).toBe(false)
    // The new button must have taken over the focus, since the Enter below is sent to whatever is
    // focused.
    await expect.poll(() => again.evaluate((button) => button.matches(':focus'))).toBe(true)
    renameSync(away, folder)
    await page.keyboard.press('Enter')
    await shows.first().waitFor()
    // Tabs still to come have to fail first, so the folder goes away again.
    renameSync(folder, away)
  }
  await close()
})
