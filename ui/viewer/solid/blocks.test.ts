import { expect, test } from 'vitest'
import { visibleBlocks } from './blocks'
import { construirCoresRotulo } from './colours'
import { construirTabela, novoPonto } from './transfer'
import { prepararVolume } from './volume'

const WINDOW = { baixo: 0, alto: 1 }

/** 20 × 10 × 9 voxels in 3 × 2 × 2 blocks, dark but for one. */
function withBright(x: number, y: number, z: number, labels: Uint8Array | null = null) {
  const data = new Float32Array(1800)
  data[x + 20 * (y + 10 * z)] = 100
  return prepararVolume(
    data,
    [20, 10, 9],
    [1, 1, 1],
    { min: 0, max: 100 },
    labels,
    ['R', 'A', 'S'],
    512,
    true,
  ).blocos
}

const fog = construirTabela([novoPonto(0.5, 0, '#000000'), novoPonto(0.6, 1, '#ffffff')])

test('a ray steps over blocks in which the curve shows nothing', () => {
  const seen = (x: number, y: number, z: number, window = WINDOW) =>
    visibleBlocks(withBright(x, y, z), 'composicao', window, fog, null).join(' ')
  expect(seen(12, 3, 3)).toBe('0 255 0 0 0 0 0 0 0 0 0 0')
  // Half a texel of it reaches into the next block.
  expect(seen(7, 3, 3)).toBe('255 255 0 0 0 0 0 0 0 0 0 0')
  expect(seen(19, 9, 8)).toBe('0 0 0 0 0 255 0 0 0 0 0 255')
  expect(seen(12, 3, 3, { baixo: 0, alto: 2.1 })).toBe(Array(12).fill(0).join(' '))
  expect(seen(12, 3, 3, { baixo: -1, alto: 0 })).toBe(Array(12).fill(255).join(' '))
})

test('a label that is shown is seen, whatever lies below it', () => {
  const labels = new Uint8Array(1800)
  labels[0] = 3
  labels[1799] = 255
  const blocks = withBright(12, 3, 3, labels)
  const seen = (...hidden: number[]) =>
    visibleBlocks(
      blocks,
      'composicao',
      WINDOW,
      fog,
      construirCoresRotulo([3, 255], {}, new Set(hidden)),
    ).join(' ')
  expect(seen()).toBe('255 255 0 0 0 0 0 0 0 0 0 255')
  expect(seen(3)).toBe('0 255 0 0 0 0 0 0 0 0 0 255')
  expect(seen(3, 255)).toBe('0 255 0 0 0 0 0 0 0 0 0 0')
})

test('projections know the most that a block can add', () => {
  const blocks = withBright(12, 3, 3)
  const most = (mode: 'mip' | 'minip', window = WINDOW) => [...visibleBlocks(blocks, mode, window, fog, null)]
  expect(most('mip').slice(0, 3)).toEqual([0, 255, 0])
  expect(most('mip', { baixo: 0, alto: 3 }).slice(0, 3)).toEqual([0, 85, 0])
  expect(most('minip', { baixo: -1, alto: 3 })).toEqual(Array(12).fill(192))
})
