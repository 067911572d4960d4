import { createHash } from 'node:crypto'
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { test } from 'vitest'
import { openApp } from './app'
import { startStandIn } from './stand-in'

/**
 * The same key names the model in the card and its entry in models.json, so the two have to agree.
 */
const MODEL = 'brats-glioma'
/** The model's card adds up the four sequences, each so many times. */
const WEIGHTS = { t1c: 1, t1: 10, t2: 100, flair: 1000 }
/**
 * With means in the ratio 1:2:3:4 the card reports 1·1 + 10·2 + 100·3 + 1000·4 = 4321, whatever
 * the common scale, as it divides by the mean of t1c. Each digit belongs to one sequence: with T1
 * and T2 swapped it would be 4231. Weights and means are paired by position, so their order
 * matters.
 */
const CARD = `#' title: Soma das sequências
#' category: aprendizado-profundo
#' models: ${MODEL}
#' inputs: nifti | 4 | 4 | As sequências
${Object.keys(WEIGHTS)
  .map((name) => `#' param: mapa_${name} | ${name} | select | auto | options=auto:auto, 1:1, 2:2, 3:3, 4:4`)
  .join('\n')}
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
tv_run({
  weights <- scan(tv_modelo_arquivo("${MODEL}"), quiet = TRUE)
  means <- vapply(tv_sequences(), function(path) mean(tv_read_volume(path)$data), 0)
  tv_metric("Soma", round(sum(weights * means) / means[["t1c"]]))
})
`

/** The head of the examples, so many times as bright. */
function scan(path: string, brightness: number) {
  const head = gunzipSync(readFileSync('examples/cabeca-t1.nii.gz'))
  // In a NIfTI-1 header the float at byte 112 is scl_slope, by which readers multiply the stored
  // values. The voxels themselves stay untouched.
  head.writeFloatLE(brightness, 112)
  writeFileSync(path, gzipSync(head))
}

/** A copy of this application whose library holds the model's card. */
function copyOfApplication(folder: string): string {
  for (const name of readdirSync('.')) {
    // The card is written into r-library below, so that folder must be a real copy: through a link
    // the card would land in the working tree.
    if (name === 'dist' || name === 'r-library') cpSync(name, join(folder, name), { recursive: true })
    else symlinkSync(join(process.cwd(), name), join(folder, name))
  }
  writeFileSync(join(folder, 'r-library/scripts/soma-sequencias.R'), CARD)
  return folder
}

test('four open scans are named, prepared and given to a model', async () => {
  const standIn = await startStandIn()
  // The text "1 10 100 1000", 13 bytes, in the order in which WEIGHTS lists its keys.
  const weights = Buffer.from(Object.values(WEIGHTS).join(' '))
  standIn.answer('https://huggingface.co/made-up/weights/resolve/main/soma.txt', { content: weights })
  const sha256 = createHash('sha256').update(weights).digest('hex')
  const data = mkdtempSync(join(tmpdir(), 'apply-model-'))
  const arquivos = [{ path: 'soma.txt', bytes: weights.length, sha256 }]
  writeFileSync(join(data, 'models.json'), JSON.stringify({ [MODEL]: { repo: 'made-up/weights', arquivos } }))
  mkdirSync(join(data, 'application'))
  const app = await openApp({
    folder: copyOfApplication(join(data, 'application')),
    environment: { LUMACREST_STAND_IN: standIn.address, LUMACREST_MODELS_DATA: join(data, 'models.json') },
  })
  try {
    const { page } = app
    // In the order of WEIGHTS, as the index decides the brightness: t1c gets 1, FLAIR gets 4. The
    // third name doesn't tell its sequence.
    const names = ['sub-07_ce-gd_T1w', 'sub-07_T1w', 'sub-07_serie3', 'sub-07_FLAIR']
    const scans = names.map((name) => join(data, `${name}.nii.gz`))
    scans.forEach((path, i) => {
      scan(path, i + 1)
    })
    // Ends at the larger size again, so that the steps between two pictures all see the same
    // layout.
    const shot = async (name: string) => {
      for (const [w, h] of [
        [1440, 900],
        [1100, 700],
      ] as const) {
        await page.setViewportSize({ width: w, height: h })
        await page.screenshot({ path: `/tmp/c57a/${name}-${w}.png` })
      }
      await page.setViewportSize({ width: 1440, height: 900 })
    }
    await page.evaluate(`1`).catch((e) => console.log(String(e)))
    for (const path of scans) {
      await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(path)}'`)
      // Cutting off the folder and its separator leaves the file's name, which the tab shows.
      // Waiting for it keeps the scans from overtaking each other.
      await page.getByRole('tab', { name: path.slice(data.length + 1) }).waitFor()
    }
    await page.evaluate(`location.hash = '#/visualizador?acao=aplicar-ia'`)
    await page.getByRole('dialog').waitFor()
    await page.waitForTimeout(2000)
    await shot('chooser')
    await page
      .getByRole('button', { name: /4 volumes/ })
      .first()
      .click()
    await page.waitForTimeout(500)
    await shot('reading')
    await page.waitForTimeout(4000)
    await shot('before')
    await page.getByRole('combobox').last().selectOption({ index: 3 })
    await page.waitForTimeout(500)
    await page.locator('.dialog > .body').evaluate((body) => body.scrollTo(0, 500))
    await shot('before-2')
    await page.getByRole('button', { name: /BraTS/ }).first().click()
    await page.waitForTimeout(2000)
    await shot('lab')
    const began = Date.now()
    await page.getByRole('button', { name: 'Run', exact: true }).click()
    await page.getByRole('tab', { name: /Results/, selected: true }).waitFor()
    console.log('preparo', Date.now() - began)
    await shot('prepared')
    for (const name of ['T1 com contraste', 'T1', 'T2', 'FLAIR']) {
      // Opening a file leaves the results, so each round has to go back to them first.
      await page.evaluate(`location.hash = '#/resultados'`)
      await page
        .locator('.files > div')
        .filter({ has: page.getByText(`Sequência ${name}`, { exact: true }) })
        .getByRole('button', { name: 'Open in the viewer' })
        .click()
      // Counting starts at 0, so T2, at index 2, waits until a third prepared tab is there. The
      // mere presence of such a tab would prove nothing after the first round.
      await page
        .getByRole('tab', { name: /desc-brats/ })
        .nth(['T1 com contraste', 'T1', 'T2', 'FLAIR'].indexOf(name))
        .waitFor()
    }
    await page.getByRole('button', { name: 'Apply AI' }).click()
    await page.waitForTimeout(1000)
    await shot('chooser-prepared')
    await page
      .getByRole('button', { name: /4 volumes/ })
      .first()
      .click()
    await page
      .getByRole('checkbox', { name: /I confirm/ })
      .first()
      .waitFor()
    await page.waitForTimeout(1000)
    await shot('before-prepared')
    // all() takes the boxes that exist at this moment and doesn't wait, hence the wait for the
    // first one above.
    for (const box of await page.getByRole('checkbox', { name: /I confirm/ }).all()) await box.check()
    await page.getByRole('button', { name: /^Download/ }).click()
    await page.getByText('weights on this machine').waitFor()
    await shot('before-ready')
    await page.getByRole('button', { name: 'Run', exact: true }).click()
    await page.getByRole('heading', { name: 'Soma das' }).first().waitFor()
    await page.waitForTimeout(1000)
    await shot('lab-model')
    await page.getByRole('button', { name: 'Run', exact: true }).click()
    await page.getByRole('tab', { name: /Results/, selected: true }).waitFor()
    await page.waitForTimeout(1000)
    await shot('lab-result')
    const jobs = JSON.parse(await page.evaluate(`lumacrest.jobs.list().then(JSON.stringify)`))
    console.log(jobs[0], readdirSync(jobs[0].jobDir))
    for (const f of ['decisao-pre-execucao.json', 'ficha-modelo.json'])
      console.log(readFileSync(join(jobs[0].jobDir, f), 'utf8'))
  } finally {
    // The application goes first, so that it never runs without the server it was pointed to.
    await app.close()
    await standIn.close()
  }
})
