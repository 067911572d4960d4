// `node tools/r-functions.mjs`: what the cards' support library (r-library/lib) offers, from the comments above its
// functions. With words it shows only what speaks of them all, and then the whole comments.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './setup.mjs'

const folder = join(root, 'r-library/lib')
const words = process.argv.slice(2).map((word) => word.toLowerCase())
const shown = (text) => words.every((word) => text.toLowerCase().includes(word))

const files = readdirSync(folder, { recursive: true }).filter((file) =>
  /^(?!leitores).+[\\/].+\.R$/.test(file),
)
for (const file of files.sort()) {
  const code = readFileSync(join(folder, file), 'utf8')
  const subject = textOf(/^(?:#.*\n)+/.exec(code)?.[0])
  const functions = [...code.matchAll(/^((?:#.*\n)*)(tv_\w+) <- function/gm)]
    .map((match) => ({
      call: match[2] + argumentsAt(code, match.index + match[0].length),
      help: textOf(match[1]),
    }))
    .filter(({ call, help }) => shown(`${file} ${subject} ${call} ${help}`))
  if (functions.length === 0) continue
  console.log(`\n${file}: ${brief(subject)}`)
  for (const { call, help } of functions) console.log(`  ${call}${help && `\n      ${brief(help)}`}`)
}

function textOf(comment = '') {
  return comment.replaceAll(/^# ?/gm, '').replaceAll(/\s+/g, ' ').trim()
}

function brief(text) {
  return words.length ? text : text.replace(/(?<=[^.]{3}\.) (?=[A-Z"“]).*/, '')
}

/** From the opening bracket to the one that closes it. */
function argumentsAt(code, start) {
  let depth = 0
  for (let i = start; i < code.length; i++) {
    if (code[i] === '(') depth++
    if (code[i] === ')' && --depth === 0) return code.slice(start, i + 1).replaceAll(/\s+/g, ' ')
  }
  throw new Error(`An argument list does not end: ${code.slice(start, start + 60)}`)
}
