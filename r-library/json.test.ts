import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'
import { expect, test } from 'vitest'

const lib = resolve('r-library/lib')
const wholes = [
  String.raw`{"Name": "ação \ud83d\ude00", "Authors": ["\u00e7", ", b #"], "n": [1, -2.5e-3, null], "o": {"": []}}`,
  '[[{"a":true},{}],[-1,0.5,-0],"x\\\\"]',
]
const pieces = [...'"\\{}[]:,-.;()#=\'`0e', '\\uD8a', '\\ud83d', '\\x', '"a"', 'system("id")', '->', '::', 'null', ' ']

/** Texts with up to three damages, the same ones each time. */
function damagedTexts(count: number): string[] {
  let state = 1
  const below = (limit: number) => {
    state = (state * 48271) % 0x7fffffff
    return state % limit
  }
  return Array.from({ length: count }, (_, i) => {
    const characters = [...wholes[i % wholes.length]!]
    for (let damages = below(4); damages > 0; damages--) {
      characters.splice(below(characters.length), below(3), pieces[below(pieces.length)]!)
    }
    return characters.join('')
  })
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

test('R takes a damaged text for JSON when it still is, and never else', () => {
  const texts = damagedTexts(4000)
  const code = `source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
    texts <- file("stdin")
    for (text in readLines(texts, encoding = "UTF-8")) {
      cat(!inherits(try(tv_from_json(text), silent = TRUE), "try-error"), "")
    }
    close(texts)`
  const env = { ...process.env, TV_LIB_DIR: lib, LC_ALL: 'C.UTF-8' }
  const answer = execFileSync('Rscript', ['-e', code], { env, input: `${texts.join('\n')}\n`, encoding: 'utf8' })
  const taken = answer.trim().split(' ')
  expect(taken).toHaveLength(texts.length)
  expect(texts.filter((text, i) => (taken[i] === 'TRUE') !== isJson(text))).toEqual([])
  expect(new Set(taken).size).toBe(2)
})
