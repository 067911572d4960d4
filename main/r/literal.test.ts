import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { toRLiteral } from './literal'

test('each kind of value has its form', () => {
  const circle: Record<string, unknown> = { a: 1 }
  circle.itself = circle
  const cases: [unknown, string][] = [
    [{ a: 1, b: [true, false], c: null }, 'list(a = 1L, b = c(TRUE, FALSE), c = NULL)'],
    [[1, 2.5], 'c(1L, 2.5)'],
    [[1, true, null], 'list(1L, TRUE, NULL)'],
    [[], 'list()'],
    [[2147483647, 2147483648, -2147483648, 1e21], 'c(2147483647L, 2147483648, -2147483648, 1e+21)'],
    [
      { if: 1, 'my param': 1, '2x': 1, _x: 1, '.5a': 1 },
      'list(`if` = 1L, `my param` = 1L, `2x` = 1L, `_x` = 1L, `.5a` = 1L)',
    ],
    [{ '.x': 1, 'a.b_c': 1, '': 1, 'a\0': 1 }, 'list(.x = 1L, a.b_c = 1L)'],
    ['ação\v', String.raw`"a\u{e7}\u{e3}o\u{b}"`],
    ['C:\\dados\v', String.raw`"C:\\dados\x0b"`],
    ['\ud800', String.raw`"\u{fffd}"`],
    [circle, 'list(a = 1L, itself = NULL)'],
    [new Date('2024-05-01T12:00:00Z'), '"2024-05-01T12:00:00.000Z"'],
    [new Map([['a', new Float32Array([0.5, 1])]]), 'list(a = c(0.5, 1L))'],
  ]
  for (const [value, expected] of cases) expect(toRLiteral(value)).toBe(expected)
})

test('random values come back from R as they were', () => {
  const text = fc.string({ unit: 'binary', maxLength: 12 })
  const { value } = fc.letrec((tie) => ({
    value: fc.oneof(
      { maxDepth: 4 },
      fc.constant(null),
      fc.boolean(),
      fc.integer(),
      fc.double(),
      text,
      fc.array(fc.double()),
      fc.array(text),
      fc.array(tie('value'), { maxLength: 5 }),
      fc.dictionary(text, tie('value'), { maxKeys: 5 }),
    ),
  }))
  const values = fc.sample(value, { numRuns: 2000, seed: 4 })
  const folder = mkdtempSync(join(tmpdir(), 'literal-'))
  writeFileSync(join(folder, 'values.R'), `values <- ${toRLiteral(values)}\n`)
  writeFileSync(join(folder, 'script.R'), ENCODE)
  const output = execFileSync('Rscript', ['script.R'], {
    cwd: folder,
    env: { ...process.env, LC_ALL: 'C.UTF-8' },
    maxBuffer: 1e9,
    encoding: 'utf8',
  })
  const answered = output
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line, (_, part) => (typeof part === 'string' ? Number(part) : part)))
  expect(answered).toHaveLength(values.length)
  for (const [i, answer] of answered.entries()) expect(answer).toEqual(asRSeesIt(values[i]))
})

function asRSeesIt(value: unknown): unknown {
  if (value === null) return null
  if (Array.isArray(value)) {
    const atomic = value.every((member) => member !== null && typeof member === typeof value[0])
    return atomic && typeof value[0] !== 'object' ? value.map(scalar) : value.map(asRSeesIt)
  }
  if (typeof value !== 'object') return [scalar(value)]
  const entries = Object.entries(value).filter(([name]) => name && !name.includes('\0'))
  if (entries.length === 0) return []
  return { names: entries.map(([name]) => scalar(name)), members: entries.map(([, one]) => asRSeesIt(one)) }
}

function scalar(value: unknown): unknown {
  // R reads one decimal number in thousands with its last bit off.
  if (typeof value === 'number') return Number(value.toPrecision(15)) + 0
  if (typeof value !== 'string') return value
  return Array.from(value.replaceAll('\0', ''), (character) => character.codePointAt(0))
}

/** Texts as their code points, and everything that is a vector in R as a list. */
const ENCODE = `
source("values.R", encoding = "UTF-8")
join <- function(texts) paste0("[", paste(texts, collapse = ","), "]")
text <- function(x) join(vapply(x, function(one) join(utf8ToInt(one)), ""))
encode <- function(x) {
  if (is.null(x)) return("null")
  if (is.character(x)) return(text(x))
  if (is.logical(x)) return(join(ifelse(x, "true", "false")))
  if (is.numeric(x)) return(join(sub("Inf", "Infinity", sprintf('"%.15g"', x))))
  members <- join(vapply(x, encode, ""))
  if (is.null(names(x))) members else paste0('{"names":', text(names(x)), ',"members":', members, "}")
}
for (value in values) cat(encode(value), "\\n")
`
