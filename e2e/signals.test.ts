/*
 * Tests the viewer of signal recordings with a made-up recording of 100 seconds, which the page's
 * `fake` serves in place of a real file. Every test starts with `openRecording`, which sets the
 * answers and waits for the trace. One then moves through the recording by keyboard and compares
 * the stretch shown, and the other follows an export that is cancelled and one that fails. The
 * interface is started once and shared, but each test has its own page.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** A hundred seconds of three channels, in which two things happen. */
const ANSWERS = `fake.answer({
  imgSignalOpen(path) {
    const channel = (label, type, index) => ({ label, type, index, unit: 'uV', samplingRate: 100 })
    return { ok: true, data: {
      filePath: path, format: 'edf', patient: 'P1', recording: '', startDateTime: null, durationSeconds: 100,
      channels: [channel('Fp1', 'EEG', 0), channel('F3', 'EEG', 1), channel('Pulso', 'ECG', 2)],
      annotations: [{ onset: 42, duration: 0, label: 'Piscar' }, { onset: 80, duration: 5, label: 'Dormir' }],
      sampleCountPerChannel: [10000, 10000, 10000],
    } }
  },
  imgSignalWindow({ startSeconds, durationSeconds, channels }) {
    const data = Float32Array.from({ length: 1000 }, (_, i) => 50 * Math.sin(i / 5))
    return { ok: true, data: {
      startSeconds, durationSeconds, samplingRate: 100,
      channels: channels.map((index) => ({ index, label: ['Fp1', 'F3', 'Pulso'][index], data, min: -50, max: 50 })),
    } }
  },
  fsSaveDialog: () => null,
})`

async function openRecording(): Promise<Page> {
  // The viewer is opened without a file first, so that the answers are in place before the change
  // of address makes it ask for the recording.
  const page = await ui.open('#/visualizador')
  await page.evaluate(ANSWERS)
  await page.evaluate(`location.hash = '#/visualizador?path=/d/a.edf'`)
  await page.getByRole('group', { name: 'Traçado' }).waitFor()
  return page
}

test('the keyboard alone leads through a recording, from marker to marker', async () => {
  const page = await openRecording()
  const shown = page.getByTitle('Trecho na tela')
  await page.getByRole('group', { name: 'Traçado' }).focus()
  const places: string[] = []
  // The window is 10 seconds wide, and the arrows and PageDown move it by its full width. With
  // Shift it goes to the next marker and puts its onset in the middle: 42 gives 37 to 47, and 80
  // gives 75 to 85. End stops at 90, so that the window ends with the recording.
  for (const key of [
    'ArrowRight',
    'PageDown',
    'Shift+ArrowRight',
    'Shift+ArrowRight',
    'End',
    'ArrowLeft',
    'Home',
  ]) {
    await page.keyboard.press(key)
    places.push(await shown.innerText())
  }
  expect(places).toEqual([
    '0:10,0 → 0:20,0',
    '0:20,0 → 0:30,0',
    '0:37,0 → 0:47,0',
    '1:15,0 → 1:25,0',
    '1:30,0 → 1:40,0',
    '1:20,0 → 1:30,0',
    '0:00,0 → 0:10,0',
  ])
  expect(await seriousFaults(page)).toEqual([])

  // A list in the toolbar would take its next entry.
  const lowPass = page.getByRole('combobox', { name: 'passa-baixa' })
  // Home left the window at 0, so one step leads to 10 while the filter keeps its '0'.
  await lowPass.press('ArrowRight')
  expect([await lowPass.inputValue(), await shown.innerText()]).toEqual(['0', '0:10,0 → 0:20,0'])

  await page.getByRole('checkbox', { name: 'Espectro' }).press('Space')
  await page.getByRole('img', { name: 'Densidade de potência ao longo do tempo' }).waitFor()
  await page.getByRole('tab', { name: 'Marcadores' }).click()
  // Choosing a marker from the list must lead to the same stretch as reaching it with Shift and
  // the arrow.
  await page.getByRole('button', { name: 'Dormir' }).press('Enter')
  expect(await shown.innerText()).toBe('1:15,0 → 1:25,0')
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})

test('an export is only reported once the file is written', async () => {
  const page = await openRecording()
  const save = async () => {
    await page.getByRole('button', { name: 'Exportar CSV' }).click()
    await page.getByRole('button', { name: 'Salvar CSV' }).click()
  }
  await save()
  // A save dialog answered with null counts as cancelled: nothing is reported, and the export's
  // own dialog is still open to be closed here.
  await page.getByRole('button', { name: 'Cancelar' }).click()
  expect(await page.locator('.toast').count()).toBe(0)

  await page.evaluate(`fake.answer({
    fsSaveDialog: () => '/d/a.csv',
    fsWriteFile: () => ({ ok: false, error: 'O disco está cheio.' }),
  })`)
  await save()
  await page.locator('.toast', { hasText: 'O disco está cheio.' }).waitFor()
  await page.close()
})
