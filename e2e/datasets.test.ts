import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'
import { startStandIn } from './stand-in'
import { madeUpDatasets } from './stand-in/datasets'

test('words lead to a volume in the Viewer and to a whole version whose digests hold', async () => {
  const standIn = await startStandIn()
  standIn.publish(...madeUpDatasets())
  const app = await openApp({ environment: { LUMACREST_STAND_IN: standIn.address } })
  const { page, profile } = app
  await page.getByRole('link', { name: 'Explore' }).click()
  await page.getByRole('textbox', { name: 'Topic' }).fill('four adults')
  await page.keyboard.press('Enter')
  await page.getByText('Showing 1 dataset for “four adults”').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Structural MRI' }).click()

  // Ends by going back, so that it can be run twice from the same dataset page.
  const openVolume = async () => {
    for (const folder of ['sub-01/', 'anat/']) await page.getByRole('button', { name: folder }).click()
    const volume = page.locator('.file', { hasText: 'sub-01_T1w.nii.gz' })
    await volume.getByRole('button', { name: 'Open' }).click()
    const panel = page.getByRole('tabpanel', { name: 'sub-01_T1w.nii.gz' })
    await panel.getByRole('application').first().waitFor()
    await page.goBack()
  }
  await openVolume()
  // Filter makes a new list, so this one stays as it was after the first opening. If the second
  // opening asked the server for the volume again, the two lists would differ.
  const asked = standIn.received.filter(({ address }) => address.includes('T1w'))
  await openVolume()
  expect(standIn.received.filter(({ address }) => address.includes('T1w'))).toEqual(asked)

  await page.getByRole('button', { name: 'Back to the search' }).click()
  await page.getByText('Showing 1 dataset for “four adults”').waitFor()
  await page.goBack()
  // Without the exact match, "Download with the application" would fit this name too.
  await page.getByRole('button', { name: 'Download', exact: true }).first().click()
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Download with the application' }).click()
  await page.getByText('Queued: 17 files.').waitFor()
  const folder = join(profile, 'workspace', 'downloads', 'ds900001', '1.1.0')
  type Register = { arquivos: { caminho: string; sha256: string | null }[] }
  // The register does not exist at first, and an empty list lets the poll below go on waiting
  // instead of failing on a missing file.
  const registered = (): Register['arquivos'] => {
    const path = join(folder, 'lumacrest-acervo.json')
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).arquivos : []
  }
  // Entries without a digest don't count yet, so this waits until all 17 files have one.
  await expect.poll(() => registered().filter(({ sha256 }) => sha256).length).toBe(17)
  for (const { caminho, sha256 } of registered()) {
    const digest = createHash('sha256')
      .update(readFileSync(join(folder, caminho)))
      .digest('hex')
    // The path is in both pairs only so that a failure names the file.
    expect([caminho, digest]).toEqual([caminho, sha256])
  }
  await app.close()
  await standIn.close()
})
