// @ts-expect-error the widget's inner modules come without types
import { compile } from 'monaco-editor/editor/standalone/common/monarch/monarchCompile.js'
// @ts-expect-error
import { MonarchTokenizer } from 'monaco-editor/editor/standalone/common/monarch/monarchLexer.js'
import { expect, test } from 'vitest'
import { LANGUAGE_ID, R_LANGUAGE } from './language'

/**
 * getValue answers 20,000 whatever setting the tokenizer asks for, so no configuration service is
 * needed.
 */
const settings = { getValue: () => 20_000, onDidChangeConfiguration: () => ({ dispose() {} }) }
const tokenizer = new MonarchTokenizer({}, {}, LANGUAGE_ID, compile(LANGUAGE_ID, R_LANGUAGE), settings)

/** "text:class" of each token, blanks aside. */
function tokensOf(code: string): string[] {
  // The state in which one line ends starts the next. Without that, the sample with a line break
  // inside its quotes would read c on the second line as a name, not as a string.
  let state = tokenizer.getInitialState()
  return code.split('\n').flatMap((line) => {
    const { tokens, endState } = tokenizer.tokenize(line, true, state)
    state = endState
    return tokens
      .map(({ offset, type }: { offset: number; type: string }, i: number) => {
        // A token carries its start but no end, so its text runs up to the start of the next one.
        // After the last token the offset is undefined, and slice goes on to the end of the line.
        const text = line.slice(offset, tokens[i + 1]?.offset)
        return text.trim() ? `${text}:${type.replace(/\.r$/, '')}` : ''
      })
      .filter(Boolean)
  })
}

// Neighbouring pieces of one class come out as a single token: the name in backticks is one entry,
// though three rules take part in it.
test.each([
  [
    'x <- c(1L, 2.5e-3, 0x1F)',
    'x:identifier <-:operator c:identifier (:delimiter.parenthesis 1L:number ,:delimiter 2.5e-3:number ,:delimiter 0x1F:number.hex ):delimiter.parenthesis',
  ],
  [
    'tv_plot TRUE on.exit T ifelse ... .5 %>% |>',
    'tv_plot:type.identifier TRUE:keyword on.exit:keyword T:identifier ifelse:identifier ...:identifier .5:number %>%:operator |>:operator',
  ],
  ['#\' title: a "b"', '#\' title: a "b":comment'],
  [
    '"a#\\"b\nc" d',
    '":string.quote a#:string \\":string.escape b:string c:string ":string.quote d:identifier',
  ],
  ['`minha coluna`$x', '`minha coluna`:identifier $:operator x:identifier'],
])('%s', (code, tokens) => {
  expect(tokensOf(code).join(' ')).toBe(tokens)
})
