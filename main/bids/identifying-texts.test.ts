/*
 * Tests which texts the Recogniser takes for identifying, given what a DICOM file says of its
 * patient, staff, places and dates. Each case writes a small file, scans it as the application
 * would, and asks the resulting function about texts that must be caught and near misses that must
 * pass. The field name is part of the question, since the same kind of text is judged differently
 * in a description and in a device field.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '../app'
import { dicomFile, type Elements } from '../imaging/dicom/fixture'
import { Recogniser } from './identifying-texts'
import { scanSeries } from './series'

/** What the files say, and what stays in a description or not. */
const CASES: [string, Elements, named: string[], free: string[]][] = [
  [
    'a short name and a number with zeros',
    { x00100010: 'Lima^Ana', x00100020: 'HC0048213' },
    [
      'T1 ANA2021',
      't1_ana_1',
      'T1AnaLima',
      'lima,a',
      'ALIMA t1',
      'HC0048213',
      'hc 0048213',
      'pront. 48213',
      'x48.213',
    ],
    ['anatomia', 'clima2d', 'b1048213', 'T1 mprage p2 1mm', 'AAL 3'],
  ],
  [
    'two letters, and Chinese characters',
    { x00080005: 'ISO_IR 192', x00100010: 'Li^Na=李^娜' },
    ['T1 Li', 'NA t2', 'LiNa', '头部 李娜', '李娜T1'],
    ['linear', 'T1 final', '头部'],
  ],
  [
    'other spellings',
    { x00100010: 'Müller-Strauß^Jörg', x00080005: 'ISO_IR 192' },
    ['mueller', 'MULLER', 'strauss', 'Joerg 2', 'JORG', 'jms'],
    ['jorge'],
  ],
  [
    'dates',
    { x00100030: '19700105', x00080020: '20210614', x0008002a: '20210615093000.123-0300' },
    [
      '05.01.70',
      '5/1/1970',
      '1970-01-05',
      'rest 050170',
      '140621',
      '14-JUN-2021',
      '14 de junho de 2021',
      'Jun 14, 2021',
      't1_20210614',
      '20210614101500',
      'jun21',
      '06/2021',
      '14/06',
      'rest_0614',
      '15jun',
    ],
    ['v2021', '1.4 mm', 'TR2300 TE30', 'b1000 64 dir', '1970', '2106 4'],
  ],
  [
    'other people, numbers and places',
    {
      x00080050: 'ACC-7731',
      x00080080: 'Hospital das Clínicas',
      x00080081: 'Rua Azaleia 45, Jaú',
      x00081010: 'MRC35111',
      x00081050: 'Brito^Caio',
      x00081070: 'Acme Service\\Reis^Ivo',
      x00080070: 'Acme',
      x00101000: 'ZX-90\\CNS 700501',
      x00101060: 'Prado^Eva',
      x00102154: '+55 (11) 91234-5678',
      x00104000: 'chora muito, repetir T1 com sedação',
      x00321032: 'Dr. Neves',
    },
    [
      'acc7731',
      '7731',
      'HC t1',
      'clinicas',
      'azaleia',
      'jau',
      '35111',
      'caio',
      'T1 REIS',
      'zx90',
      '700501',
      'eva',
      'fone 91234-5678',
      'sedacao',
      'neves',
    ],
    ['acme t1', 'T1 repetir', 'com contraste', 'hospital', 'evaluation'],
  ],
]

/**
 * The fake host is set before anything is scanned. Only one file goes into the new folder, so
 * there is one series and series[0] exists. The case's elements are spread last and may replace
 * the default series UID.
 */
async function identifying(elements: Elements) {
  useHost(createFakeHost())
  const folder = mkdtempSync(join(tmpdir(), 'textos-'))
  writeFileSync(join(folder, 'im.dcm'), dicomFile({ x0020000e: '1.2.3', ...elements }))
  const series = await scanSeries(folder)
  return (await Recogniser.of(series)).forSeries(series[0]!)
}

// The filter keeps the order of the list, so equality with named proves both halves at once: a
// missed text shortens the result, and a free one that is caught, such as anatomia, lengthens it.
// The manufacturer's name must pass in its own field in each case, including the one whose file
// holds Acme.
test.each(CASES)('%s', async (_, elements, named, free) => {
  const identifies = await identifying(elements)
  const found = [...named, ...free].filter((text) => identifies('SeriesDescription', text))
  expect(found).toEqual(named)
  expect(identifies('Manufacturer', 'Acme')).toBe(false)
})

// The same two-letter name is caught in the description "T1 Li" above, but in a coil name LI-8
// must pass as a code, while the full name in Chinese characters is still caught.
test('what the device says of itself may hold a short name in Chinese, and short codes', async () => {
  const identifies = await identifying({ x00080005: 'ISO_IR 192', x00100010: 'Li^Na=李^娜' })
  const found = ['头部 李娜', '头部', 'LI-8'].filter((text) => identifies('ReceiveCoilName', text))
  expect(found).toEqual(['头部 李娜'])
})
