/*
 * Takes the built application from four raw scans to a reviewed segmentation. The scans are cut
 * from an example head, opened one by one, prepared, and opened again as prepared volumes, on
 * which the model runs. Its weights are written by a Python script and published before the
 * application starts, so the test knows their checksum and can look for it on the page and in the
 * run's records. The steps build on each other: the tabs that one leaves open are the input of the
 * next.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { volume } from '../main/imaging/nifti/fixture'
import { seriousFaults } from './accessibility'
import { openWithModels } from './models'
import { startStandIn } from './stand-in'
import { publishFiles } from './stand-in/weights'

const MODEL = 'brats-glioma'
const SIZE = 40

/** A cube from inside the examples' head, with voxels of 2 mm, so many times as bright. */
function writeScan(path: string, brightness: number) {
  const head = gunzipSync(readFileSync('examples/cabeca-t1.nii.gz'))
  // The first index runs fastest, as NIfTI stores it, so x comes from the remainder and z from
  // whole slices. The cube covers x 24 to 63, y 32 to 71 and z 26 to 65 of the head.
  const voxels = Float32Array.from({ length: SIZE ** 3 }, (_, i) => {
    const [x, y, z] = [24 + (i % SIZE), 32 + (Math.floor(i / SIZE) % SIZE), 26 + Math.floor(i / SIZE ** 2)]
    // Voxels begin at byte 352 and take two bytes each in a grid 88 wide and 104 deep. For i = 0
    // the voxel is 24 + 88 * (32 + 104 * 26) = 240792, read at byte 481936.
    return brightness * head.readInt16LE(352 + 2 * (x! + 88 * (y! + 104 * z!)))
  })
  // These three header fields hold the voxel size along x, y and z. It has to differ from 1 mm,
  // since the test later asks for the preparation that the 1 mm row offers.
  const fields = (header: Buffer) => [80, 84, 88].map((at) => header.writeFloatLE(2, at))
  const scan = { shape: [SIZE, SIZE, SIZE], datatype: 16, fields, voxels: new Uint8Array(voxels.buffer) }
  writeFileSync(path, gzipSync(volume(scan)))
}

test('four open scans are named, prepared and given to a model, and its mask is reviewed', async () => {
  const standIn = await startStandIn()
  const folder = mkdtempSync(join(tmpdir(), 'apply-model-'))
  const network = join(folder, 'model.ts')
  // The script must have written the file before `publishFiles` is given its path.
  execFileSync('/usr/bin/python3', ['r-library/tests/glioma.py', network])
  const models = publishFiles(standIn, MODEL, [network])
  const { sha256 } = models[MODEL]!.arquivos[0]!
  const app = await openWithModels(standIn, models)
  try {
    const { page } = app
    const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click()
    const affirmed = page.getByRole('checkbox', { name: 'I confirm that this volume is without the skull.' })

    // The third name tells no sequence, so that one has to be chosen by hand further down.
    // Brightness runs from 1 to 4, which keeps the four volumes apart in content too.
    for (const [i, name] of ['sub-07_ce-gd_T1w', 'sub-07_T1w', 'sub-07_serie3', 'sub-07_FLAIR'].entries()) {
      const path = join(folder, `${name}.nii.gz`)
      writeScan(path, i + 1)
      // Only the hash changes, so the page isn't loaded anew and the tabs opened before stay.
      // Waiting for the tab keeps the volumes in this order.
      await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(path)}'`)
      await page.getByRole('tab', { name }).waitFor()
    }
    await page.evaluate(`location.hash = '#/visualizador?acao=aplicar-ia'`)
    await page
      .getByText('4 open volumes of 07: T1 with contrast · T1 · sequence not recognised · FLAIR.')
      .waitFor()
    expect(await seriousFaults(page)).toEqual([])

    // Nobody is sent to fetch what this version can't find.
    await press('Weights are missing')
    await page.getByText('it can neither fetch nor verify them').waitFor()
    expect(await page.getByRole('button', { name: /Download/ }).count()).toBe(0)
    await press('Cancel')

    await press('Run with the 4 volumes')
    await page.getByRole('combobox', { name: 'Sequence of sub-07_serie3.nii.gz' }).selectOption('T2')
    await affirmed.waitFor()
    expect(await seriousFaults(page)).toEqual([])
    await page
      .getByRole('row', { name: /1 mm/ })
      .getByRole('button', { name: /^Prepare with/ })
      .click()
    // There is none in this cube.
    await page.getByRole('checkbox', { name: 'Remove the skull' }).uncheck()
    await press('Run')

    const prepared = page.getByRole('tab', { name: /desc-brats/ })
    for (const [i, name] of ['T1 com contraste', 'T1', 'T2', 'FLAIR'].entries()) {
      // A result is found by its exact title: without `exact`, "Sequência T1" would also match the
      // one with contrast.
      const output = page.locator('.files > div', {
        has: page.getByText(`Sequência ${name}`, { exact: true }),
      })
      await page.evaluate(`location.hash = '#/resultados'`)
      // What stands below a run's progress moves up when the run ends, which may be under the click.
      await page.getByRole('button', { name: 'Export report', disabled: false }).waitFor()
      await output.getByRole('button', { name: 'Open in the viewer' }).click()
      // Counting from zero, the tab at `i` exists once `i + 1` prepared volumes are open, so each
      // round waits for its own.
      await prepared.nth(i).waitFor()
    }
    await press('Apply AI')
    await press('Run with the 4 volumes')
    // This time the box is ticked, not just waited for: the model is now given the prepared
    // volumes.
    await affirmed.check()
    await press(/^Download/)
    await press('Run')
    await page
      .getByRole('heading', { name: /^Glioma/ })
      .first()
      .waitFor()
    await press('Run')
    await page.getByText('Volume de cada parte', { exact: true }).first().waitFor()
    await page.getByText(`SHA-256 ${sha256}`).first().waitFor()

    // The mask opens as a proposal, its parts named.
    await page.evaluate(`location.hash = '#/resultados'`)
    const labels = page.locator('.files > div', { has: page.getByText('Rótulos do glioma', { exact: true }) })
    await labels.first().getByRole('button', { name: 'Review' }).click()
    await page.getByText('Enhancing tumour').first().waitFor()

    // The first job listed is taken for the model's run; its folder must hold both records read
    // below.
    const [run] = await page.evaluate(() => lumacrest.jobs.list())
    const kept = (name: string) => JSON.parse(readFileSync(join(run!.jobDir, name), 'utf8'))
    expect(kept('decisao-pre-execucao.json')).toMatchObject({
      modelId: MODEL,
      entradas: run!.inputFiles,
      confirmacoes: [{ chave: 'sem_cranio' }],
    })
    expect(kept('ficha-modelo.json')).toMatchObject({ modelId: MODEL, pesos: [{ sha256Local: sha256 }] })
  } finally {
    // Both are closed even where a step above fails, the application first, while what it fetches
    // from is still there.
    await app.close()
    await standIn.close()
  }
})
