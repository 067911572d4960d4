import { expect, test } from 'vitest'
import {
  type ChannelKind,
  classificarCanal,
  type FileContext,
  precisaConverter,
  unidadeDoCanal,
} from './kinds'

const cases: [context: FileContext, type: string, label: string, unit: string, kind: ChannelKind][] = [
  ['eeg', 'EEG', 'ECG', 'fT', 'EEG'],
  ['meg', 'EEG', 'MEG 0113', 'T', 'MEG_GRAD'],
  ['meg', 'EEG', 'MEG 0111', 'T', 'MEG_MAG'],
  ['eeg', 'meg-mag', '', '', 'MEG_MAG'],
  ['eeg', 'NIRS CW amplitude', '', '', 'NIRS_OD'],
  ['eeg', 'MISC', 'EKG', '', 'ECG'],
  ['eeg', 'MISC', 'Fp1', 'µV', 'MISC'],
  ['eeg', '', 'Fp1', 'µV', 'MISC'],
  ['eeg', '', 'deoxy-Hb S1-D1', 'µM', 'NIRS_HBR'],
  ['eeg', '', 'S1-D1 HbO', 'μM', 'NIRS_HBO'],
  ['fnirs', '', 'S1-D1', 'µM', 'NIRS_HBO'],
  ['eeg', '', 'S1-D1', 'µM', 'MISC'],
  ['fnirs', '', 'S1_D2 760', '', 'NIRS_OD'],
  ['eeg', '', 'S1_D2 760', '', 'MISC'],
  ['eeg', '', 'S1_D2 760', 'a.u.', 'NIRS_OD'],
  ['meg', '', 'MLC12', 'T', 'MEG_GRAD'],
  ['meg', '', 'BG1', 'T', 'MEG_REF'],
  ['meg', '', 'A101', '', 'MEG_MAG'],
  ['desconhecido', '', 'planar', 'fT / cm', 'MEG_GRAD'],
  ['eeg', '', 'Status', '', 'TRIG'],
  ['meg', '', 'STI 014', 'T', 'MEG_MAG'],
  ['meg', '', 'STI 014', 'V', 'TRIG'],
  ['eeg', '', 'EDF Annotations', 'T', 'ANNOT'],
  ['eeg', '', 'EOG-L', '', 'EOG'],
  ['eeg', '', 'block', '', 'MISC'],
]
test.each(cases)('in %s: "%s" "%s" in "%s" is %s', (context, type, label, unit, kind) => {
  expect(classificarCanal({ type, label, unit }, context)).toBe(kind)
})

test('a unit that says nothing gives way to that of the kind', () => {
  const units = ['uV', ' n/a ', 'Unknown', '?', undefined].map((unit) => unidadeDoCanal({ unit }, 'EEG'))
  expect(units).toEqual(['uV', 'µV', 'µV', 'µV', 'µV'])
})

test('only what an R reader knows is converted', () => {
  const asked: [string | undefined, string][] = [
    ['needs-conversion', '/d/a.xyz'],
    ['unknown-format', '/d/a.fif'],
    ['unknown-format', '/d/a.edf'],
    [undefined, '/d/a.fif'],
  ]
  expect(asked.map(([code, path]) => precisaConverter(code, path))).toEqual([true, true, false, false])
})
