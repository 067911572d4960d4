/*
 * Runs three signal models, one after the other, in one application on made-up EEG recordings.
 * Each entry of `trials` says how its weights are written, which channels and rate its recording
 * has, and what the form is given. `recording` builds the EDF bytes, and `writeStudy` wraps ten of
 * them in a study for the model that learns from groups. Models that mark the recording are
 * followed further, until a mark shows beside the trace; the other one ends with the checksums of
 * its weights.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { test } from 'vitest'
import { edfFile, int16 } from '../main/signals/fixture'
import { openWithModels } from './models'
import { startStandIn } from './stand-in'
import { publishFiles } from './stand-in/weights'

const SCALP = 'Fp1 F3 C3 P3 O1 F7 T3 T5 Fz Cz Pz Fp2 F4 C4 P4 O2 F8 T4 T6'.split(' ')

interface Trial {
  model: string
  title: string
  /** Writes small weights in the published layout. */
  program: string
  /**
   * All of these are published, but the program is told only the path of the first.
   */
  weights: string[]
  electrodes: string[]
  rateHz: number
  /** What the form is given, by its label. */
  fields: Record<string, string>
  /** What it marks in the recording; one without marks learns from a study that the recording belongs to. */
  marks?: string
  /**
   * Must be given wherever `marks` is, as the test uses it then without asking.
   */
  mark?: RegExp
}

const trials: Trial[] = [
  {
    model: 'seizure-transformer',
    title: 'Epileptic seizures in EEG (SeizureTransformer)',
    program: 'seizure.py',
    weights: ['model.safetensors'],
    electrodes: SCALP,
    rateHz: 256,
    fields: { 'Threshold of the probability': '0.3' },
    marks: 'Crises propostas',
    mark: /^crise proposta/,
  },
  {
    model: 'sleepfm-stager',
    title: 'Sleep stages (SleepFM)',
    program: 'sleep.py',
    weights: ['model.safetensors', 'base.safetensors'],
    electrodes: ['C4', 'M1'],
    rateHz: 128,
    fields: {},
    marks: 'Estágios do sono',
    mark: /^(W|N1|N2|N3|R)\b/,
  },
  {
    model: 'labram-eeg',
    title: 'EEG descriptors (LaBraM)',
    program: 'eeg-networks.py',
    weights: ['model.safetensors'],
    electrodes: SCALP,
    rateHz: 200,
    fields: { 'Diagnosis column': 'diagnosis' },
  },
]

/** Two minutes and a half whose rhythm changes every half minute, and even more slow channels that are no EEG. */
function recording({ electrodes, rateHz }: Trial, height = 9000): Buffer {
  const signals = electrodes.map((name) => ({ label: `EEG ${name}-Ref`, perRecord: rateHz }))
  // The added empty name makes one more slow channel than there are electrodes: 20 beside 19, or 3
  // beside 2. A model that took the commonest rate or kind of channel for the EEG would choose
  // wrongly.
  for (const _ of [...electrodes, '']) signals.push({ label: 'Thorax', perRecord: 10 })
  const records = Array.from({ length: 150 }, (_, second) => {
    // Second 75 gives index 2 and so 5 Hz; the last second, 149, gives index 4 and 1 Hz.
    const hertz = [2, 10, 5, 14, 1][Math.floor(second / 30)]!
    // Time counts on from the start of the recording, so the wave has no jump between records of
    // the same rhythm. The channel number shifts the phase by one radian each, which keeps
    // channels from being equal. Heights stay far below the 32767 that 16 bits can hold.
    const wave = (channel: number, perRecord: number) =>
      Array.from({ length: perRecord }, (_, i) =>
        Math.round(height * Math.sin(2 * Math.PI * hertz * (second + i / perRecord) + channel)),
      )
    // Within a record, EDF keeps all samples of one channel together before those of the next.
    return Buffer.concat(signals.map(({ perRecord }, channel) => int16(...wave(channel, perRecord))))
  })
  return edfFile({ signals, records })
}

/** Ten people, every second of them a patient with a weaker rhythm. Gives the first one's recording. */
function writeStudy(folder: string, trial: Trial): string {
  // Odd indexes are patients, so sub-2, sub-4 and so on up to sub-10: five in each group.
  const people = Array.from({ length: 10 }, (_, i) => ({ id: `sub-${i + 1}`, isPatient: i % 2 === 1 }))
  const pathOf = (id: string) => join(folder, id, 'eeg', `${id}_task-rest_eeg.edf`)
  for (const [i, { id, isPatient }] of people.entries()) {
    mkdirSync(dirname(pathOf(id)), { recursive: true })
    // The small addition makes no two people alike: sub-1 has 9000, sub-2 has 3050, sub-3 has
    // 9100. The groups stay far apart.
    writeFileSync(pathOf(id), recording(trial, (isPatient ? 3000 : 9000) + 50 * i))
  }
  const rows = people.map(({ id, isPatient }) => `${id}\t${isPatient ? 'patient' : 'control'}\n`)
  // The second column's name must be the one that the trial enters under "Diagnosis column".
  writeFileSync(join(folder, 'participants.tsv'), `participant_id\tdiagnosis\n${rows.join('')}`)
  return pathOf('sub-1')
}

test('models read open recordings, and their marks are reviewed over the trace', async () => {
  const standIn = await startStandIn()
  const models = trials.map(({ model, program, weights }) => {
    const folder = join(mkdtempSync(join(tmpdir(), 'weights-')), model)
    mkdirSync(folder)
    const paths = weights.map((name) => join(folder, name))
    // The program runs in another working directory, so the library's path is made absolute here,
    // while `program` is found relative to that directory. `-B` keeps Python from leaving compiled
    // files among the tests.
    const python = ['-B', program, paths[0]!, resolve('r-library/lib/python')]
    execFileSync('/usr/bin/python3', python, { cwd: 'r-library/tests' })
    return publishFiles(standIn, model, paths)
  })
  const folder = mkdtempSync(join(tmpdir(), 'apply-signal-model-'))
  // Each entry is keyed by its model, so they merge into one catalogue without covering each
  // other.
  const app = await openWithModels(standIn, Object.assign({}, ...models))
  try {
    const { page } = app
    for (const [i, trial] of trials.entries()) {
      const path = trial.marks ? join(folder, `${trial.model}.edf`) : writeStudy(join(folder, 'study'), trial)
      if (trial.marks) writeFileSync(path, recording(trial))
      await page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(path)}'`)
      await page.getByRole('tab', { name: trial.marks ? trial.model : 'sub-1' }).waitFor()
      await page.evaluate(`location.hash = '#/visualizador?acao=aplicar-ia'`)
      const dialog = page.getByRole('dialog')
      await dialog.locator('.rows > *', { hasText: trial.title }).getByRole('button', { name: 'Run' }).click()
      await dialog.getByRole('checkbox').first().waitFor()
      // `all()` takes the boxes present at that moment and doesn't wait, hence the wait for the
      // first one above.
      for (const affirmed of await dialog.getByRole('checkbox').all()) await affirmed.check()
      await dialog.getByRole('button', { name: /^Download/ }).click()
      // Asking for a button that isn't disabled makes the click wait until the form can be
      // reached.
      await dialog.getByRole('button', { name: 'Run', exact: true, disabled: false }).click()
      for (const [label, value] of Object.entries(trial.fields)) await page.getByLabel(label).fill(value)
      await page.getByRole('button', { name: 'Run', exact: true }).click()
      for (const { sha256 } of models[i]![trial.model]!.arquivos) {
        await page.getByText(`SHA-256 ${sha256}`).first().waitFor()
      }
      // Without marks there is nothing to open over the trace, so the checksums are the last thing
      // asked of this model.
      if (!trial.marks) continue

      await page.evaluate(`location.hash = '#/resultados'`)
      await page.getByRole('button', { name: 'Export report', disabled: false }).waitFor()
      const marks = page.locator('.files > div', { has: page.getByText(trial.marks, { exact: true }) })
      await marks.getByRole('button', { name: `Open ${trial.model}.edf with these annotations` }).click()
      await page.getByRole('tab', { name: /^Markers/ }).click()
      await page.getByRole('button', { name: trial.mark! }).first().waitFor()
    }
  } finally {
    await app.close()
    await standIn.close()
  }
})
