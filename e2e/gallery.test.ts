/*
 * Walks one model through a validation in the running application. A card run as a job first turns
 * six example masks into outputs of the model, and the test then goes from an opened scan to the
 * dashboard's suggestion, the gallery and the command palette. In the validation dialog the same
 * predictions are set against different references: untouched outputs, hand-made masks and
 * reviewed outputs. The resulting Dice has to appear on the model's sheet and in the Lab. The
 * order matters, since each review record written on the way changes what the dialog says next.
 */
import { cpSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { openApp } from './app'

/**
 * The same id goes into the card's header, the review records and the element ids of the gallery,
 * so one change here moves them together.
 */
const MODEL = 'synthstroke'
/** Somebody's own card for the model; here it gives back what it gets. */
const CARD = `#' title: Meu cartão
#' models: ${MODEL}
#' inputs: nifti | 1 | * | Volumes
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
tv_run(for (path in tv_files()) {
  volume <- tv_read_nifti(path)
  tv_save_nifti(basename(path), volume$data, sub("modelo", "auto", basename(path)), volume)
})
`

test('from the dashboard and the palette to a model, which is measured on references that are not its own', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'validation-'))
  cpSync('examples/lesoes', folder, { recursive: true })
  // Builds six paths in the copied folder: 'manual' gives sub-01_manual.nii.gz up to
  // sub-06_manual.nii.gz.
  const masks = (who: string) =>
    Array.from({ length: 6 }, (_, i) => join(folder, `sub-0${i + 1}_${who}.nii.gz`))
  const app = await openApp()
  try {
    const { page } = app
    const dialog = page.getByRole('dialog', { name: /^Validate / })
    const focused = () => page.evaluate<string>('document.activeElement.id')

    // Works the file window: it goes to the folder of the first path and selects the files there
    // by name. The paths must therefore share one folder, and the list can't be empty.
    async function choose(button: string, paths: string[]) {
      await dialog.getByRole('button', { name: button }).click()
      const browser = page.locator('.of-window')
      const place = browser.getByRole('textbox').first()
      await place.fill(dirname(paths[0]!))
      await place.press('Enter')
      const names = paths.map((path) => basename(path))
      // The options arrive after the folder is entered; selecting before the first one exists
      // would act on the previous listing.
      await browser.locator(`option[value="${names[0]}"]`).waitFor({ state: 'attached' })
      await browser.locator('select').first().selectOption(names)
      await browser.getByRole('button', { name: 'Open' }).click()
    }

    // Runs the card inside the page. A refusal comes back as a value, so it is thrown here to fail
    // the test with its own message.
    const { jobDir, scriptId } = await page.evaluate(
      async ([code, inputFiles]) => {
        const card = await lumacrest.scripts.create({ code })
        if (!card.ok) throw new Error(card.error)
        const run = await lumacrest.jobs.run({ scriptId: card.data.id, inputFiles, params: {} })
        if (!run.ok) throw new Error(run.error)
        return run.data
      },
      [CARD, masks('modelo')] as const,
    )
    // Only the file names of masks('auto') are used. The card swaps "modelo" for "auto", so
    // sub-01_modelo.nii.gz comes out as out/sub-01_auto.nii.gz in the job's folder.
    const outputs = masks('auto').map((path) => join(jobDir, 'out', basename(path)))
    const states = () => page.evaluate(async () => (await lumacrest.jobs.list()).map(({ state }) => state))
    // The run is answered before the job is over. One entry is expected, as this profile has had
    // no other job.
    await expect.poll(states).toEqual(['succeeded'])
    await page.reload()

    const scan = join(process.cwd(), 'examples/bids/sub-01/anat/sub-01_T1w.nii.gz')
    await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(scan)}'`)
    await page.getByRole('tab', { name: 'sub-01_T1w' }).waitFor()
    await page.evaluate(`location.hash = '#/painel'`)
    const suggestion = page.getByRole('group').filter({ hasText: 'sub-01_T1w' })
    // parseInt reads the number that the text begins with and ignores the rest; a text beginning
    // otherwise gives NaN, which fails the comparison with the number of cards.
    const promised = Number.parseInt((await suggestion.textContent())!, 10)
    await suggestion.getByRole('button').click()
    await page.getByRole('button', { name: 'Asks for T1' }).waitFor()
    expect(await page.locator('.model').count()).toBe(promised)
    expect(await seriousFaults(page)).toEqual([])

    await page.keyboard.press('Control+k')
    await page.keyboard.type('stroke lesions')
    await page
      .getByRole('option', { name: /SynthStroke/ })
      .first()
      .waitFor()
    await page.keyboard.press('Enter')
    await expect.poll(focused).toBe(`modelo-cartao-${MODEL}`)
    // Right and then left cancel each other out, so the focus has to be back on the card that the
    // palette led to.
    await page.keyboard.press('ArrowRight')
    await page.keyboard.press('ArrowLeft')
    expect(await focused()).toBe(`modelo-cartao-${MODEL}`)
    await page.locator(`#modelo-cartao-${MODEL}`).getByRole('button', { name: 'Validate' }).press('Enter')
    await dialog.waitFor()
    expect(await seriousFaults(page)).toEqual([])

    await choose('Choose predictions', masks('modelo'))
    await choose('Choose references', outputs)
    // These references are the model's own outputs without a record of a review, so validation is
    // refused outright.
    await dialog.getByText(/outputs of this model that nobody has corrected/).waitFor()
    expect(await dialog.getByRole('button', { name: 'Validate' }).isDisabled()).toBe(true)

    // Records a review for each output. With that the same files are accepted as references,
    // though with a warning.
    await page.evaluate(
      async ([modelId, paths]) => {
        const review = { modelId, modelTitulo: '', segmentos: [], ferramentas: [] }
        for (const path of paths) await lumacrest.mask.saveReview(path, review)
      },
      [MODEL, outputs] as const,
    )
    // The hand-made masks have no record yet, so nothing is said against them. Choosing the
    // outputs again then shows the effect of the reviews just saved.
    await choose('Choose references', masks('manual'))
    await dialog.getByText('Nothing suggests that a reference came from a model').waitFor()
    await choose('Choose references', outputs)
    await dialog.getByText('The result will look better than it is').waitFor()

    // The record of a review counts outside of the application's folders, too.
    writeFileSync(join(folder, 'sub-03_manual.revisao.json'), JSON.stringify({ modelId: MODEL }))
    // The record lies beside the mask and shares its name up to the ending, so sub-03 is the one
    // case named in the message.
    await choose('Choose references', masks('manual'))
    await dialog.getByText(/recorded as made with a revised reference\. sub-03_manual/).waitFor()
    expect(await dialog.getByRole('radio', { name: 'Made by hand' }).isChecked()).toBe(true)
    await dialog.getByRole('button', { name: 'Validate' }).click()
    // The dialog shows three decimals and the sheet two: 0.737 here becomes 0.74 below.
    await dialog.getByRole('row', { name: /^Dice 0\.737/ }).waitFor()
    await dialog.getByRole('button', { name: 'Put on the sheet of the model' }).click()
    await dialog.getByRole('button', { name: 'On the sheet' }).waitFor()
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
    const measured = page.getByText(/Dice 0\.74 .* 6 cases · exploratory · revised reference/)
    await measured.waitFor()
    // The card names this model in its header, so its About tab has to show the same measurement
    // as the model's sheet.
    await page.evaluate(`location.hash = '#/laboratorio?script=${scriptId}'`)
    await page.getByRole('tab', { name: 'About' }).click()
    await measured.waitFor()
  } finally {
    await app.close()
  }
})
