/*
 * Checks how dialogs are shared out between a desktop program and the page, and how names get
 * their extensions. The first two tests put a fake zenity on the PATH and play the page with a
 * small object; the others call the pure functions directly.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { type HostTexts, passes, withExtension } from './dialog-data'
import { createDialogs } from './dialogs'
import type { AppWindow } from './window'

afterEach(() => {
  vi.unstubAllEnvs()
})

/** The dialogs of a desktop whose program answers every question with this path. */
function desktopThatAnswers(path: string) {
  // The folder becomes the whole PATH, so no dialog program installed on the machine can be found
  // there. The script still runs, as it names its shell by full path. PATH has to be set before
  // createDialogs, which looks for programs at once.
  const programs = mkdtempSync(join(tmpdir(), 'programs-'))
  writeFileSync(join(programs, 'zenity'), `#!/bin/sh\necho '${path}'`, { mode: 0o755 })
  vi.stubEnv('PATH', programs)
  const texts = { replaceQuestion: 'Replace {name}?' } as HostTexts
  return createDialogs({ headless: false, texts: async () => texts, startFolder: () => '/' })
}

test.skipIf(process.platform === 'win32')(
  'zenity is asked for files, but never for folders, as it could make some',
  async () => {
    const dialogs = desktopThatAnswers('/data/scan.nii')
    // The page's answer differs from zenity's, so each result below tells who was asked.
    const window = { cover() {}, ask: async () => ({ folder: '/data', names: ['bids'] }) }
    const choose = (kind: 'file' | 'folder') => dialogs.open(window as unknown as AppWindow, { kind })
    expect(await choose('file')).toEqual(['/data/scan.nii'])
    expect(await choose('folder')).toEqual(['/data/bids'])
  },
)

test.skipIf(process.platform === 'win32')(
  'a completed name is asked about before it replaces a file',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'masks-'))
    writeFileSync(join(folder, 'ventricles.nii.gz'), '')
    // The proposed name ends in .nii.gz, so the lone .gz counts as cut off and the name becomes
    // ventricles.nii.gz. That file exists, which is why the question comes up.
    const dialogs = desktopThatAnswers(join(folder, 'ventricles.gz'))
    // 0 is the index of the replace button. Any other answer would open the file dialog again, and
    // as this desktop repeats its path, save would never end.
    const ask = vi.fn(async () => 0)
    const options = {
      defaultPath: 't1_mask.nii.gz',
      filters: [{ name: 'NIfTI', extensions: ['nii', 'gz'] }],
      confirmOverwrite: true,
    }
    const path = await dialogs.save({ cover() {}, ask } as unknown as AppWindow, options)
    expect(path).toBe(join(folder, 'ventricles.nii.gz'))
    expect(ask).toHaveBeenCalledWith(
      'message',
      expect.objectContaining({ message: 'Replace ventricles.nii.gz?' }),
    )
  },
)

// In "lesion v1.2" the 2 after the dot is no ending, so the proposed one is appended. For "cohort"
// with only tsv allowed, the proposed csv doesn't fit and the filter's first extension is taken.
test.each([
  ['ventricles', 't1_mask.nii.gz', ['nii', 'gz'], 'ventricles.nii.gz'],
  ['ventricles.GZ', 't1_mask.nii.gz', ['nii', 'gz'], 'ventricles.nii.gz'],
  ['ventricles.nii', 't1_mask.nii.gz', ['nii', 'gz'], 'ventricles.nii'],
  ['Ventricles.NII.GZ', 't1_mask.nii.gz', ['nii', 'gz'], 'Ventricles.NII.GZ'],
  ['lesion v1.2', 't1_mask.nii.gz', ['nii', 'gz'], 'lesion v1.2.nii.gz'],
  ['fig 1.2', 'view.png', ['png'], 'fig 1.2.png'],
  ['fig 1.2.PNG', 'view.png', ['png'], 'fig 1.2.PNG'],
  ['cohort', 'table.csv', ['csv'], 'cohort.csv'],
  ['cohort', 'table.csv', ['tsv'], 'cohort.tsv'],
  ['cohort', 'table.csv', ['*'], 'cohort'],
  ['', 'table.csv', ['csv'], ''],
])('"%s", typed over "%s", is saved as one of %j', (name, proposed, extensions, saved) => {
  expect(withExtension(name, proposed, { name: '', extensions })).toBe(saved)
})

test('scans without an ending are shown among the files that can be opened', () => {
  const shown = (extensions: string[]) =>
    ['IM-0001', 'README', 'a.DCM', 'b.nii.gz', 'c.exe'].filter((name) =>
      passes(name, { name: '', extensions }),
    )
  // Names without a dot appear only because dcm is in the list; without it, as in the next line,
  // they are hidden.
  expect(shown(['nii', 'gz', 'dcm'])).toEqual(['IM-0001', 'README', 'a.DCM', 'b.nii.gz'])
  expect(shown(['nii', 'gz'])).toEqual(['b.nii.gz'])
  expect(shown(['*'])).toHaveLength(5)
})
