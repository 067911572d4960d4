/*
 * Checks the formatters, with many values chosen where rounding moves them into the next unit or
 * notation. A table of calls and expected texts covers Portuguese, one test repeats some formats
 * in English, and one fixes the clock for relative times.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  baseName,
  cellNumber,
  dateShort,
  dateTime,
  dirName,
  duration,
  fileSize,
  kindLabel,
  number,
  relativeTime,
  sci,
  shortPath,
} from './format'
import { definirIdiomaDaTela } from './language'

// The language and the clock outlive a single test, so without this the English or the fixed time
// would leak into the next one.
afterEach(() => {
  definirIdiomaDaTela('pt')
  vi.useRealTimers()
})

// Each call is wrapped in a function so that it runs inside its test, not while the table is
// built. 59,970 ms would read as 60.0 s, so it is told in minutes; 3,599,700 ms rounds to 3600 s
// and is told as an hour, though only 59 whole minutes have passed.
test.each([
  [() => fileSize(1023), '1023 B'],
  [() => fileSize(-2048), '2,00 KB'],
  [() => fileSize(10240), '10,0 KB'],
  [() => fileSize(5 * 1024 ** 6), '5120,0 PB'],
  [() => fileSize(Number.NaN), '—'],
  [() => number(1234.5, 1), '1.234,5'],
  [() => number(null), '—'],
  [() => sci(0), '0'],
  [() => sci(3.14189), '3,142'],
  [() => sci(0.0001), '0,0001'],
  [() => sci(99999.5), '100.000'],
  [() => sci(-123456), '-1,23e+5'],
  [() => cellNumber(1234.5678912), '1.234,567891'],
  [() => cellNumber(-2.076e-15), '-2,08e-15'],
  [() => duration(0), '—'],
  [() => duration(250), '250 ms'],
  [() => duration(999.7), '1,0 s'],
  [() => duration(59_970), '1 min 0 s'],
  [() => duration(119_600), '2 min 0 s'],
  [() => duration(3_599_700), '1 h 0 min'],
  [() => duration(3_900_000), '1 h 5 min'],
  [() => dateShort('sem data nenhuma'), 'sem data n'],
  [() => dateTime('2024-12-25T14:05:00'), '25/12/2024, 14:05'],
  [
    () => shortPath('C:\\dados\\estudos\\memoria-de-trabalho\\2026\\sub-01\\anat\\sub-01_T1w.nii.gz'),
    '…/anat/sub-01_T1w.nii.gz',
  ],
  [() => shortPath(`/a/${'b'.repeat(60)}`, 10), `…${'b'.repeat(10)}`],
  [() => baseName('a/b/'), 'a/b/'],
  [() => baseName('C:\\d\\f.txt'), 'f.txt'],
  [() => dirName('/x'), ''],
  [() => dirName('C:\\d\\f.txt'), 'C:\\d'],
  [() => kindLabel('unknown'), 'Desconhecido'],
])('%s gives %s', (format, text) => {
  expect(format()).toBe(text)
})

test('numbers and dates follow the language of the screen', () => {
  definirIdiomaDaTela('en')
  expect([fileSize(1536), number(1234.5, 1), sci(123456), dateShort('2024-12-25T14:05:00')]).toEqual([
    '1.50 KB',
    '1,234.5',
    '1.23e+5',
    '12/25/2024',
  ])
})

test('times near now are told in words', () => {
  vi.useFakeTimers({ now: new Date('2026-03-10T12:00:00Z') })
  const ago = (minutes: number) => relativeTime(new Date(Date.now() - minutes * 60_000).toISOString())
  // Half a minute rounds to 1, 59.5 minutes to 60 and so to an hour, and 23 h 40 min to 24 hours
  // and so to yesterday. A time still to come gives less than 1 and reads as now.
  expect([-60, 0.4, 0.5, 59.5, 23 * 60 + 40, 36 * 60, 30 * 24 * 60].map(ago)).toEqual([
    'agora',
    'agora',
    'há 1 min',
    'há 1 h',
    'ontem',
    'há 2 dias',
    '08/02/2026',
  ])
})
