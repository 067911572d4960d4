import { expect, test } from 'vitest'
import {
  type ChannelKind,
  channelQuantity,
  classificarCanal,
  classifyChannels,
  type FileContext,
  precisaConverter,
  unidadeDoCanal,
  unitScale,
} from './kinds'

const cases: [context: FileContext, type: string, label: string, unit: string, kind: ChannelKind][] = [
  ['eeg', 'EEG', 'ECG', 'contagens', 'EEG'],
  ['eeg', 'EEG', 'O2', '%', 'MISC'],
  ['eeg', 'EEG', 'ACC1', 'g', 'MISC'],
  ['eeg', 'SEEG', 'T1', 'º C', 'MISC'],
  ['eeg', 'ECG', 'ECG', 'bpm', 'MISC'],
  ['eeg', 'EEG', 'MLC12', 'fT', 'MEG_GRAD'],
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
  ['eeg', '', 'Oximetria', '%', 'MISC'],
  ['meg', 'EEG', 'P10', 'µV', 'EEG'],
  ['meg', 'EEG', 'ECG', 'µV', 'ECG'],
  ['meg', 'EEG', 'DIN1', 'V', 'TRIG'],
]
test.each(cases)('in %s: "%s" "%s" in "%s" is %s', (context, type, label, unit, kind) => {
  expect(classificarCanal({ type, label, unit }, context)).toBe(kind)
})

test('a FIF file is one of MEG when it has such a channel', () => {
  const electrodes = ['A1', 'E1', 'E3', 'GSR1'].map((label) => ({ label, type: 'EEG', unit: 'µV' }))
  const tipos = ['EEG', 'EEG', 'EEG', 'MISC']
  expect(classifyChannels(electrodes, '/d/a.fif')).toEqual({ contexto: 'eeg', tipos })
  const sensor = { label: 'MEG 0111', type: 'MEG_MAG', unit: 'T' }
  expect(classifyChannels([...electrodes, sensor], '/d/a.fif')).toEqual({
    contexto: 'meg',
    tipos: [...tipos, 'MEG_MAG'],
  })
})

test('a unit that says nothing gives way to that of the kind', () => {
  const units = ['uV', ' n/a ', 'Unknown', '?', undefined].map((unit) => unidadeDoCanal({ unit }, 'EEG'))
  expect(units).toEqual(['uV', 'µV', 'µV', 'µV', 'µV'])
})

test('units of voltage have their size in microvolts, however they are written', () => {
  const scales = {
    nV: 1e-3,
    uVolt: 1,
    µV: 1,
    Microvol: 1,
    mV: 1e3,
    mVolt: 1e3,
    Millivol: 1e3,
    milivolts: 1e3,
    Volt: 1e6,
    V: 1e6,
    mT: 1,
  }
  const found = Object.keys(scales).map((unit) => [unit, unitScale({ unit }, 'EEG')])
  expect(Object.fromEntries(found)).toEqual(scales)
  expect(channelQuantity({ unit: 'Millivol' }, 'EEG')).toBe('EEG')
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
