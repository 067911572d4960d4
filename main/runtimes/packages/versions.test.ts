import { expect, test } from 'vitest'
import { compareVersions, fitsPython, fitsR, hasUpdate } from './versions'

test('versions are put in the order in which they were published', () => {
  const inOrder = [
    '1.0.dev0',
    '1.0a1',
    '1.0b1',
    '1.0rc1',
    '1.0.other',
    '1.0',
    '1.0.post1',
    '1.0.1',
    '1.2-3',
    '1.9',
    'v1.10',
    '2.0a1',
    '2.0',
    '1!0.5',
  ]
  expect(inOrder.toReversed().toSorted(compareVersions)).toEqual(inOrder)
  const equal = { '1.2.3': '1.2-3', '1.0': '1', '1.0+cpu': '1.0', '': '1.0' }
  for (const [a, b] of Object.entries(equal)) expect(compareVersions(a, b), a).toBe(0)
  expect([hasUpdate('1.9', '1.10'), hasUpdate('1.10', '1.9'), hasUpdate(null, '1')]).toEqual([
    true,
    false,
    false,
  ])
})

test('what a package needs is compared with the R or Python in use', () => {
  const cases: [fits: typeof fitsR, needs: string, runtime: string, expected: boolean][] = [
    [fitsR, '', '4.2.2', true],
    [fitsR, 'methods, R (>= 4.2.2), Rcpp (>= 99)', '4.2.2', true],
    [fitsR, 'R(>= 4.10.0)', '4.9.1', false],
    [fitsPython, '', '3.11.2', true],
    [fitsPython, '>=3.10,<4', '3.11.2', true],
    [fitsPython, '>= 3.12', '3.11.2', false],
    [fitsPython, '!=3.11.*,>=3.8', '3.11.2', false],
    [fitsPython, '~=3.10', '3.11.2', true],
    [fitsPython, '~=3.10.1', '3.11.2', false],
  ]
  for (const [fits, needs, runtime, expected] of cases) expect(fits(needs, runtime), needs).toBe(expected)
})
