/*
 * Checks the plain functions behind the viewer's documents: tabs and halves, mounted panels,
 * conversion, file endings, modality and element ids. Nothing is rendered. An Arrangement goes
 * into arrange and the result into the next call, so the cases build on the order in which
 * documents were shown.
 */
import { expect, test } from 'vitest'
import { type Arrangement, arrange, mountedDocuments, putInHalf, split } from './arrange'
import { precisaConverter } from './conversion'
import { detectarModalidade, domId, extensaoDe } from './document'

const NONE: Arrangement = { active: null, halves: null, usage: [] }

/** Opens documents one after the other, each shown as it comes. */
function shown(...paths: string[]): Arrangement {
  let last = NONE
  // Step i opens only the first i + 1 paths and carries the earlier usage along, so the last path
  // ends up as the one shown most recently.
  for (const [i, active] of paths.entries()) last = arrange(paths.slice(0, i + 1), { ...last, active })
  return last
}

test('the split view always shows the active document', () => {
  const open = ['a', 'b', 'c', 'd']
  // Going back to b makes d the one shown just before it, which is why the split pairs these two.
  const before = arrange(open, { ...shown(...open), active: 'b' })
  const halves = split(open, before)!
  expect(halves).toEqual(['b', 'd'])
  const divided = arrange(open, { ...before, halves })
  // Each case starts from b active with halves b and d, and lays its change over that. `after`
  // names only the fields that matter, as toMatchObject ignores the rest.
  const cases: [what: string, open: string[], change: Partial<Arrangement>, after: Partial<Arrangement>][] = [
    ['another tab takes the half in use', open, { active: 'a' }, { active: 'a', halves: ['a', 'd'] }],
    ['a half that is used', open, { active: 'd' }, { active: 'd', halves: ['b', 'd'] }],
    ['the half in use is closed', ['a', 'c', 'd'], { active: 'd' }, { active: 'd', halves: ['a', 'd'] }],
    ['the other half is closed', ['a', 'b', 'c'], {}, { active: 'b', halves: ['b', 'a'] }],
    ['one document remains', ['c'], { active: 'c' }, { active: 'c', halves: null }],
    ['none remains', [], { active: null }, { active: null, halves: null, usage: [] }],
  ]
  for (const [what, left, change, after] of cases)
    expect(arrange(left, { ...divided, ...change }), what).toMatchObject(after)
  // The last tab becomes active, but it stands in neither half.
  const last = arrange(['a', 'b', 'd', 'z'], {
    ...divided,
    halves: ['c', 'd'],
    active: 'z',
    usage: ['c', 'd'],
  })
  // c is closed, so a takes its half and becomes active in place of z.
  expect(last).toMatchObject({ active: 'a', halves: ['a', 'd'] })
  // d already stands in the other half, so the two change places and no document is shown twice.
  expect(putInHalf(['b', 'd'], 0, 'd')).toEqual(['d', 'b'])
  expect(putInHalf(['b', 'd'], 1, 'a')).toEqual(['b', 'a'])
})

test('ten panels stay, those shown last, and besides them all that have something to lose', () => {
  const paths = 'abcdefghijklm'.split('')
  const { usage } = shown(...paths)
  // Of thirteen documents the last ten shown remain, newest first: m down to d.
  expect(mountedDocuments(usage, [])).toEqual('mlkjihgfed'.split(''))
  // a comes back at the end although it is older, and m, which is there already, is not repeated.
  expect(mountedDocuments(usage, ['a', 'm'])).toEqual('mlkjihgfeda'.split(''))
})

test('only what R alone can read is held back, and a recording never', () => {
  // Only `needsConversion` is filled in, hence the cast.
  const entry = (needsConversion: boolean) => ({ needsConversion }) as Parameters<typeof precisaConverter>[2]
  // Without an entry the ending decides, whatever its case. With one, the entry overrules the
  // ending, except for a recording.
  expect(precisaConverter('/a/t1.MGZ', 'nifti', null)).toBe(true)
  expect(precisaConverter('/a/t1.nii.gz', 'nifti', null)).toBe(false)
  expect(precisaConverter('/a/t1.mgz', 'nifti', entry(false))).toBe(false)
  expect(precisaConverter('/a/lh.liso', 'surface', entry(true))).toBe(true)
  expect(precisaConverter('/a/x.snirf', 'fnirs', entry(true))).toBe(false)
})

// Dots in folder names do not count, and neither does a leading dot. An ending before .gz is kept
// with it, but not one of nine letters.
test.each([
  ['/a.b/lh.pial', 'pial'],
  ['scan.NII.gz', 'nii.gz'],
  ['dados.tar.gz', 'tar.gz'],
  ['a.ninechars.gz', 'gz'],
  ['.nii.gz', 'gz'],
  ['.bashrc', ''],
  ['fim.', ''],
  ['C:\\dados\\a.tsv', 'tsv'],
])('the extension of %s is "%s"', (path, extension) => {
  expect(extensaoDe(path)).toBe(extension)
})

test('the nearest folder tells the modality, else the name of the file', () => {
  // anat is nearer to the file than func, and a folder outranks the modality passed in.
  expect(detectarModalidade('/x/func/anat/t1.nii', { modality: 'dwi' })).toBe('anat')
  expect(detectarModalidade('C:\\s\\EEG\\r.edf', null)).toBe('eeg')
  expect(detectarModalidade('/x/r.nii', { modality: 'PET' })).toBe('pet')
  // Here anat is the file and not a folder. `constructor` is a name that every plain object
  // inherits, so a careless table look-up would find something for it.
  expect(detectarModalidade('/constructor/anat', { modality: 'outra' })).toBeNull()
})

test('an element is known by the whole path', () => {
  // Worked out with Java's own String.hashCode.
  expect(domId('doc-tab', 'hello')).toBe(`doc-tab-${(99162322).toString(36)}`)
  // The hash of this word is -2147483648, the lowest 32-bit integer. Its absolute value does not
  // fit a signed 32-bit integer, so forcing it back into one would bring the minus sign back into
  // the id.
  expect(domId('doc-panel', 'polygenelubricants')).toBe(`doc-panel-${(2147483648).toString(36)}`)
})
