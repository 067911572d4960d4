/*
 * Checks which texts become absolute paths, and whether a path counts as inside a folder once its
 * links are followed. The second test builds a real folder with links that lead in, out, nowhere
 * and in a circle.
 */
import { mkdirSync, mkdtempSync, realpathSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isPathInside, safeResolve } from './containment'

test('only usable texts become paths', () => {
  for (const refused of [7, null, '', '  ', 'a\0b', `/${'x'.repeat(4096)}`]) {
    expect(safeResolve(refused)).toBeNull()
  }
  // The slash and 4,095 letters make exactly the longest path allowed; the one refused above has a
  // letter more.
  expect(safeResolve(`/${'x'.repeat(4095)}`)).toHaveLength(4096)
  expect(safeResolve(' /data/Estudo ')).toBe('/data/Estudo ')
  expect(safeResolve('data/../x')).toBe(join(process.cwd(), 'x'))
})

test('a path is judged by the place that it stands for', () => {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'inside-')))
  const run = join(root, 'run')
  // Its name begins with "run", so comparing the paths as plain text would take it for inside.
  const outside = join(root, 'runs')
  mkdirSync(join(run, 'deep/er'), { recursive: true })
  mkdirSync(outside)
  writeFileSync(join(run, 'file'), '')
  // "to-deeper" leads to run/deep/er, so "dangling-up" climbs from there to run/new, inside.
  // "dangling-far" climbs one folder further and ends outside.
  const links = {
    'to-outside': outside,
    'to-inside': join(run, 'deep'),
    // Writing to a dangling link creates its target.
    'dangling-out': join(outside, 'new'),
    'dangling-in': 'deep/new',
    'dangling-up': 'to-deeper/../../new',
    'to-deeper': 'deep/er',
    'dangling-far': 'to-deeper/../../../new',
    chain: 'dangling-out',
    loop: 'loop',
    'to-blank ': outside,
  }
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(run, name))

  const inside = [
    '.',
    '..x',
    'new',
    'new/er/file',
    'deep/../new',
    'to-inside/new',
    'dangling-in',
    'dangling-up',
  ]
  const notInside = [
    '..',
    '../runs',
    'to-outside',
    'to-outside/new',
    `to-outside/${'n/'.repeat(70)}new`,
    'dangling-out',
    'dangling-out/new',
    'dangling-far',
    'chain',
    'loop',
    'to-blank ',
    'file/new',
  ]
  // Put together as text, because join would resolve ".." before the links are followed.
  const answers = [...inside, ...notInside].map((path) => [path, isPathInside(`${run}/${path}`, `${run}/`)])
  expect(answers).toEqual([...inside.map((path) => [path, true]), ...notInside.map((path) => [path, false])])
  expect(isPathInside(null, run)).toBe(false)
})
