import { expect, test } from 'vitest'
import { MinMaxDecimator } from './decimator'

test('each bucket leaves its extremes in their order, however the samples arrive', () => {
  const samples = Float64Array.from({ length: 1003 }, (_, i) => Math.round(50 * Math.sin(i * i)) / 4)
  samples[7] = Number.NaN
  samples[400] = Infinity
  const expected: number[] = []
  const clean = [...samples].map((value) => (Number.isFinite(value) ? value : 0))
  for (let bucket = 0; bucket < 50; bucket++) {
    const own = clean.filter((_, i) => Math.floor((i * 50) / 1003) === bucket)
    const pair = [Math.min(...own), Math.max(...own)]
    expected.push(...(own.indexOf(pair[0]!) <= own.indexOf(pair[1]!) ? pair : pair.reverse()))
  }
  for (const step of [1, 3, 20, 500, 1003]) {
    const decimator = new MinMaxDecimator(1003, 101)
    if (step === 1) for (const value of samples) decimator.push(value)
    else for (let i = 0; i < 1003; i += step) decimator.pushRun(samples.subarray(i, i + step))
    expect(decimator.finish()).toEqual({ data: Float32Array.from(expected), min: -12.5, max: 12.5 })
  }
})

const few: [string, MinMaxDecimator, number[], object][] = [
  ['as many as fit stay', new MinMaxDecimator(4, 4), [3, NaN, 1, 2], { data: [3, 0, 1, 2], min: 0, max: 3 }],
  [
    'gaps can stay, outside the extremes',
    new MinMaxDecimator(3, 4, 'kept'),
    [3, NaN, 1],
    { data: [3, NaN, 1], min: 1, max: 3 },
  ],
  [
    'a bucket of gaps is 0',
    new MinMaxDecimator(6, 4, 'kept'),
    [NaN, NaN, -Infinity, 5, 2, 2],
    { data: [0, 0, 5, 2], min: 2, max: 5 },
  ],
  ['fewer than announced', new MinMaxDecimator(10, 4), [2, 2, 2], { data: [2, 2], min: 2, max: 2 }],
  ['none', new MinMaxDecimator(10, 4), [], { data: [], min: 0, max: 0 }],
]
test.each(few)('%s', (_, decimator, samples, expected) => {
  decimator.pushRun(Float64Array.from(samples))
  const { data, ...extremes } = decimator.finish()
  expect({ data: [...data], ...extremes }).toEqual(expected)
})
