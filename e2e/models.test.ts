import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openWithModels } from './models'
import { madeUpBytes, startStandIn } from './stand-in'

const BYTES = 5000
/**
 * Logs the files of the model whose name contains "bin" and the licence on record. Either one
 * missing would change the line that the test waits for.
 */
const CARD = `#' title: Meu cartão
#' models: sleepfm-stager
#' inputs: any | 0 | 1 | Nada
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
id <- "sleepfm-stager"
tv_log(paste(list.files(tv_modelo(id), "bin"), "aceito:", tv_modelo_procedencia(id)$aceite$licenca))
`

test('from a card that names a model to the terms, the weights and the run that finds both', async () => {
  const standIn = await startStandIn()
  // The address contains the repo and the path listed below, so these have to be changed together.
  standIn.answer('https://huggingface.co/made-up/weights/resolve/main/a.bin', { content: BYTES })
  const sha256 = createHash('sha256').update(madeUpBytes(BYTES)).digest('hex')
  const arquivos = [{ path: 'a.bin', bytes: BYTES, sha256 }]
  const models = { 'sleepfm-stager': { repo: 'made-up/weights', arquivos } }
  const app = await openWithModels(standIn, models)
  try {
    const { page } = app
    const card = await page.evaluate((code) => lumacrest.scripts.create({ code }), CARD)
    // If the card were refused, the address would say 'false' instead of an id, and the steps
    // below would find no card.
    await page.evaluate(`location.hash = '#/laboratorio?script=${card.ok && card.data.id}'`)
    await page.getByRole('tab', { name: 'About' }).click()
    await page.getByRole('button', { name: 'Read the terms' }).waitFor()
    expect(await seriousFaults(page)).toEqual([])
    await page.getByRole('button', { name: 'Read the terms' }).click()
    await page.getByRole('dialog').waitFor()
    expect(await seriousFaults(page)).toEqual([])
    await page.getByRole('button', { name: /^Accept and download/ }).click()
    await page.getByRole('button', { name: 'Ready', exact: true }).waitFor()
    await page.getByText('No acceptance pending.').waitFor()
    await page.getByRole('button', { name: 'Run', exact: true }).click()
    await page.getByText('a.bin aceito: CC BY-NC 4.0').waitFor()
  } finally {
    // The application goes first, so that it doesn't lose its download server while still running.
    await app.close()
    await standIn.close()
  }
})
