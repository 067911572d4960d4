/*
 * Draws squares of labels on the slices of a small grid, fills between them, and compares the
 * whole grid with one drawn from the same squares plus those that should have been added. Squares
 * are painted in order and later ones overwrite earlier ones, which is how hollow shapes and holes
 * come about. The table holds the cases with a single label; the tests after it deal with classes,
 * locks and the labels of others.
 */
import { expect, test } from 'vitest'
import type { Triple } from '../../../../shared/imaging'
import { preencherEntreFatias } from './interpolation'

/**
 * `drawn` has these sizes written into its arithmetic, so both must change together.
 */
const DIMS: Triple = [24, 12, 24]

/**
 * The same square on each of the slices named at the end: [1, 2, 3, 3, 1, 2] puts label 1 on x 2
 * to 4 and y 3 to 5 of slices 1 and 2.
 */
type Square = [label: number, x: number, y: number, width: number, ...slices: number[]]

/** One voxel wide. */
function rim(x: number, y: number, width: number, ...slices: number[]): Square[] {
  // The square of zeros must come second, as it clears the inside. A rim of width 4 keeps 16 - 4 =
  // 12 voxels per slice.
  return [
    [1, x, y, width, ...slices],
    [0, x + 1, y + 1, width - 2, ...slices],
  ]
}

/** Lacks a voxel at its right side. */
function openRim(x: number, y: number, width: number, ...slices: number[]): Square[] {
  return [...rim(x, y, width, ...slices), [0, x + width - 1, y + 1, 1, ...slices]]
}

function halfRim(x: number, y: number, width: number, ...slices: number[]): Square[] {
  // The clearing square is as wide as the rim but starts at its middle, so it also wipes what was
  // drawn just right of it. From width 4 at x 4, only x 4 and 5 remain: six voxels, open to the
  // right. Widths are even to keep x whole.
  return [...rim(x, y, width, ...slices), [0, x + width / 2, y, width, ...slices]]
}

function drawn(...squares: Square[]): Uint8Array {
  const labels = new Uint8Array(24 * 12 * 24)
  for (const [label, x, y, width, ...slices] of squares) {
    for (const z of slices) {
      for (let row = y; row < y + width; row++) {
        // Where the row begins in the flat array: x 2, y 3, slice 1 gives 2 + 24 * (3 + 12) = 362.
        // Nothing is clipped, so a square reaching past x 23 would run on into the next row.
        const first = x + 24 * (row + 12 * z)
        labels.fill(label, first, first + width)
      }
    }
  }
  return labels
}

// Each row gives what is drawn, what must be added, and on how many slices something is added. An
// empty list with 0 means that the labels must stay untouched. Slices are counted once, however
// many squares they gain: the several lesions get twelve squares on slices 1 to 9, which makes 9,
// and the seven squares of the fork all lie on slice 1. In the first row the square moves from x 2
// on slice 2 to x 6 on slice 6, so slices 3, 4 and 5 get it at x 3, 4 and 5.
test.each<[string, Square[], added: Square[], slices: number]>([
  [
    'a drawing that moved from slice to slice is carried along',
    [
      [1, 2, 3, 3, 1, 2],
      [1, 6, 3, 3, 6, 9],
    ],
    [
      [1, 3, 3, 3, 3],
      [1, 4, 3, 3, 4],
      [1, 5, 3, 3, 5],
      [1, 6, 3, 3, 7, 8],
    ],
    5,
  ],
  [
    'a lone structure is filled whatever the gap',
    [[1, 2, 3, 2, 1, 20]],
    [[1, 2, 3, 2, ...between(1, 20)]],
    18,
  ],
  [
    'of several lesions each is filled for itself, also where others are drawn',
    [
      [1, 1, 1, 3, 0, 4, 8],
      [1, 8, 1, 3, 2, 6, 10],
      [1, 15, 1, 3, 1, 2, 3, 4, 5],
    ],
    [
      [1, 1, 1, 3, 1, 2, 3, 5, 6, 7],
      [1, 8, 1, 3, 3, 4, 5, 7, 8, 9],
    ],
    9,
  ],
  [
    'lesions whose slices do not meet stay apart',
    [
      [1, 1, 1, 3, 1, 2, 3],
      [1, 12, 7, 3, 7, 8, 9],
    ],
    [],
    0,
  ],
  [
    'also where the one lies nearly above the other',
    [
      [1, 1, 1, 3, 1, 2, 3],
      [1, 5, 1, 3, 12, 13, 14],
    ],
    [],
    0,
  ],
  [
    'and so do those that lie far above one another',
    [
      [1, 1, 1, 3, 1, 2, 10, 11],
      [1, 12, 7, 3, 1],
    ],
    [],
    0,
  ],
  [
    'nor does the end of one lesion go on to the beginning of another beside it',
    [
      [1, 1, 1, 4, 0, 2, 4],
      [1, 6, 1, 4, 7, 9, 11],
      [1, 15, 1, 4, 0, 2],
    ],
    [
      [1, 1, 1, 4, 1, 3],
      [1, 6, 1, 4, 8, 10],
      [1, 15, 1, 4, 1],
    ],
    4,
  ],
  [
    'nor past a slice on which only others are drawn',
    [
      [1, 1, 1, 4, 1],
      [1, 6, 1, 4, 5],
      [1, 15, 1, 4, 1, 3, 5],
    ],
    [[1, 15, 1, 4, 2, 4]],
    2,
  ],
  [
    'both branches of a fork are reached',
    [
      [1, 4, 2, 7, 0],
      [1, 3, 4, 3, 2],
      [1, 9, 4, 3, 2],
      [1, 20, 1, 2, 5],
    ],
    [
      [1, 4, 3, 3, 1],
      [1, 8, 3, 3, 1],
      [1, 3, 4, 3, 1],
      [1, 6, 4, 3, 1],
      [1, 9, 4, 3, 1],
      [1, 4, 5, 3, 1],
      [1, 8, 5, 3, 1],
    ],
    1,
  ],
  [
    'a rim stays hollow where a smaller one lies below and above it, and another lesion gets its slice',
    [...rim(3, 3, 4, 1, 3), ...rim(1, 1, 8, 2), [1, 15, 1, 3, 1, 3]],
    [[1, 15, 1, 3, 2]],
    1,
  ],
  [
    'an open rim is as hollow as a closed one',
    [...openRim(4, 4, 4, 1, 5), ...openRim(3, 3, 6, 2, 4), ...openRim(2, 2, 8, 3), [1, 15, 1, 3, 1, 2, 4, 5]],
    [[1, 15, 1, 3, 3]],
    1,
  ],
  [
    'and so is half a rim',
    [...halfRim(4, 4, 4, 1, 5), ...halfRim(3, 3, 6, 2, 4), ...halfRim(2, 2, 8, 3)],
    [],
    0,
  ],
  [
    'a rim that lacks a slice gets one, which grows with it',
    [...rim(3, 3, 4, 1), ...rim(1, 1, 8, 3)],
    rim(2, 2, 6, 2),
    1,
  ],
  [
    'what was drawn slice by slice ended where several slices show others alone',
    [
      [1, 2, 2, 4, 1, 2, 5, 6],
      [1, 15, 2, 4, 1, 2, 3, 4, 5, 6],
    ],
    [],
    0,
  ],
  [
    'also where a few of the slices between show nothing',
    [
      [1, 2, 2, 4, 1, 2, 8, 9],
      [1, 15, 2, 4, 4, 5, 6],
    ],
    [],
    0,
  ],
  [
    'one forgotten slice is filled, however far its drawings went aside',
    [1, 2, 4, 5].flatMap((slice): Square[] => [
      [1, 2 * slice, 0, 5, slice],
      [1, 2 * slice, 6, 5, slice],
    ]),
    [
      [1, 6, 0, 5, 3],
      [1, 6, 6, 5, 3],
    ],
    1,
  ],
  [
    'what goes on aside, as ribs do, is not joined with the next one above it',
    [1, 2, 3, 4, 5, 6].flatMap((slice): Square[] => [
      [1, 2 * slice + 7, 2, 4, slice],
      [1, 2 * slice, 2, 4, slice],
    ]),
    [],
    0,
  ],
  [
    'nor where its drawings only touch from slice to slice',
    [0, 1, 2, 3, 4, 5, 6].map((slice): Square => [1, 2 * slice, 2, 2, slice, slice + 4, slice + 8]),
    [],
    0,
  ],
  [
    'nor where only every other slice is drawn: what lies between is filled',
    [0, 2, 4, 6, 8].map((slice): Square => [1, slice, 2, 4, slice, slice + 8]),
    [1, 3, 5, 7].map((slice): Square => [1, slice, 2, 4, slice, slice + 8]),
    8,
  ],
  [
    'a lesion drawn on every fourth slice goes on past another that is drawn on each',
    [
      [1, 2, 2, 5, 0, 4, 8, 12],
      [1, 20, 2, 3, 9, 10, 11],
    ],
    [[1, 2, 2, 5, 1, 2, 3, 5, 6, 7, 9, 10, 11]],
    9,
  ],
  [
    'vessels are filled though their drawings only touch',
    [0, 2, 4].flatMap((slice): Square[] => [
      [1, 2 * slice, 0, 4, slice],
      [1, 2 * slice, 6, 4, slice],
    ]),
    [1, 3].flatMap((slice): Square[] => [
      [1, 2 * slice, 0, 4, slice],
      [1, 2 * slice, 6, 4, slice],
    ]),
    2,
  ],
  [
    'finished lesions stay apart though nothing is drawn between them',
    [
      [1, 2, 2, 5, 1, 2, 3, 4, 5],
      [1, 6, 3, 5, 10, 11, 12, 13, 14],
      [1, 20, 2, 4, 1, 2, 3],
    ],
    [],
    0,
  ],
  [
    'nor across a forgotten slice',
    [
      [1, 4, 2, 4, 1],
      [1, 8, 2, 4, 2],
      [1, 16, 2, 4, 4],
      [1, 20, 2, 4, 5],
      [1, 6, 2, 4, 4],
      [1, 10, 2, 4, 5],
    ],
    [],
    0,
  ],
  [
    'nor where it ends, though the next one begins right above',
    [
      [1, 5, 2, 4, 0],
      [1, 2, 2, 4, 1],
      [1, 6, 2, 4, 2],
      [1, 3, 2, 4, 3],
    ],
    [],
    0,
  ],
  [
    'what touches the left border is nowhere near what touches the right one',
    [
      [1, 0, 2, 4, 1, 3],
      [1, 20, 2, 4, 2],
    ],
    [[1, 0, 2, 4, 2]],
    1,
  ],
  [
    'stray voxels beside a finished structure lack nothing',
    [
      [1, 2, 2, 6, 0, 1],
      [1, 9, 9, 1, 0],
      [1, 2, 2, 8, 2],
    ],
    [],
    0,
  ],
  [
    'a branch gets the slice that it lacks where it leaves',
    [
      [1, 4, 2, 7, 0],
      [1, 3, 4, 3, 2, 3],
      [1, 9, 4, 3, 1, 2, 3],
    ],
    [[1, 3, 3, 5, 1]],
    1,
  ],
])('%s', (_, squares, added, slices) => {
  const labels = drawn(...squares)
  expect(preencherEntreFatias(labels, DIMS, [1, 1, 1], 1, 2)).toBe(slices)
  // The added squares are painted last, so those with label 0, as in an added rim, demand a hollow
  // inside as well.
  expect(labels).toEqual(drawn(...squares, ...added))
  // A second run must find nothing more to do: what was filled may not give rise to new gaps.
  expect(preencherEntreFatias(labels, DIMS, [1, 1, 1], 1, 2)).toBe(0)
})

test('lesions of a class stay apart where they lie above one another, and a locked one stays as it is', () => {
  // Both lie at the same place, so only their labels 3 and 4 tell them apart. Slice 4 between them
  // has to stay empty.
  const lesions: Square[] = [
    [3, 2, 2, 4, 1, 3],
    [4, 2, 2, 4, 5, 7],
  ]
  const labels = drawn(...lesions)
  const fill = (bloqueados: number[]) =>
    preencherEntreFatias(labels, DIMS, [1, 1, 1], 1, 2, bloqueados, { labels, ids: [1, 3, 4] })
  // The locked run comes first because both work on the same array; after a successful fill, a 0
  // would prove nothing about the lock.
  expect(fill([1])).toBe(0)
  expect(fill([])).toBe(2)
  // The gaps on slices 2 and 6 are filled with 1, not with the label of the lesion around them.
  expect(labels).toEqual(drawn(...lesions, [1, 2, 2, 4, 2, 6]))
})

test('what others drew inside a rim stays theirs, and what lies around it makes room', () => {
  const slices: Square[] = [...rim(3, 3, 6, 1, 3), [3, 1, 1, 10, 2], [2, 3, 4, 4, 2]]
  const labels = drawn(...slices)
  expect(preencherEntreFatias(labels, DIMS, [1, 1, 1], 1, 2)).toBe(1)
  // The rim takes its place from label 3 around it, while the inside stays 3. Label 2 keeps its
  // whole square, even the four voxels at x 3 where the rim would pass, so 20 - 4 = 16 voxels
  // become 1.
  expect(labels).toEqual(drawn(...slices, [1, 3, 3, 6, 2], [3, 4, 4, 4, 2], [2, 3, 4, 4, 2]))
})

/**
 * Both ends are left out: 1 and 20 give 2 to 19, and two adjacent slices give an empty list. The
 * table above calls this while the module loads, which works because a function declaration is
 * hoisted; a constant down here would not be set yet.
 */
function between(first: number, last: number): number[] {
  return Array.from({ length: last - first - 1 }, (_, i) => first + 1 + i)
}
