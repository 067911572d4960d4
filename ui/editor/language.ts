/*
 * Teaches the editor widget to colour R code and to close, match and indent its brackets. The word
 * lists go into the Monarch grammar, which looks a matched name up in them to choose its class.
 * BRACKETS feeds the lists of pairs in the editing configuration, while the grammar has its own
 * table with token classes. Grammar and configuration are registered under the same LANGUAGE_ID
 * when the widget is loaded.
 */
import type { languages } from 'monaco-editor/editor'

export const LANGUAGE_ID = 'r'

/**
 * Looked up by the whole name, with case: TRUE is a keyword, T stays an identifier. Names with
 * dots, such as on.exit, work because the grammar's name pattern takes dots too.
 */
export const R_KEYWORDS = words(`
  function if else for while repeat break next return in library require requireNamespace source
  suppressWarnings suppressMessages on.exit invisible stop warning tryCatch
  TRUE FALSE NULL NA NA_integer_ NA_real_ NA_character_ Inf NaN`)

/** What the support library of the analysis cards offers. */
export const TV_FUNCTIONS = words(`
  tv_init tv_run tv_param tv_param_num tv_param_int tv_param_lgl tv_plot tv_table tv_metric tv_text tv_print
  tv_log tv_progress tv_require tv_read_nifti tv_read_table tv_fail tv_warn tv_file tv_files tv_input
  tv_save_model tv_theme tv_palette tv_has tv_out_dir tv_finish tv_numeric_cols tv_df_to_table`)

/**
 * The lists start with a line break, so without trim the split would put an empty word first.
 */
function words(list: string): string[] {
  return list.trim().split(/\s+/)
}

/**
 * In `"a#\"b"` the run takes a#, the escape rule takes the backslash together with its quote, and
 * the run takes b. Only then does a bare quote reach the closing rule, which pops back to root. So
 * run must stop at backslashes as well as at the closing quote.
 */
const quoted = (end: RegExp, run: RegExp): languages.IMonarchLanguageRule[] => [
  [run, 'string'],
  [/\\./, 'string.escape'],
  [end, { token: 'string.quote', bracket: '@close', next: '@pop' }],
]

/** The first rule that fits wins. Strings and names in backticks may go on over several lines. */
export const R_LANGUAGE: languages.IMonarchLanguage = {
  defaultToken: '',
  tokenPostfix: '.r',
  keywords: R_KEYWORDS,
  functions: TV_FUNCTIONS,
  brackets: [
    { open: '{', close: '}', token: 'delimiter.curly' },
    { open: '[', close: ']', token: 'delimiter.bracket' },
    { open: '(', close: ')', token: 'delimiter.parenthesis' },
  ],
  tokenizer: {
    root: [
      [/#.*$/, 'comment'],
      [/[ \t\r\n]+/, 'white'],
      [/0[xX][0-9a-fA-F]+[Li]?/, 'number.hex'],
      [/(?:\d+\.\d*|\.\d+|\d+)(?:[eE][+-]?\d+)?[Li]?/, 'number'],
      [/"/, { token: 'string.quote', bracket: '@open', next: '@stringDupla' }],
      [/'/, { token: 'string.quote', bracket: '@open', next: '@stringSimples' }],
      [/`/, { token: 'identifier', next: '@nomeCrase' }],
      [
        /[A-Za-z.][A-Za-z0-9._]*/,
        { cases: { '@keywords': 'keyword', '@functions': 'type.identifier', '@default': 'identifier' } },
      ],
      [/[{}()[\]]/, '@brackets'],
      [/%[^%\r\n]*%/, 'operator'],
      [/<<-|->>|<-|->|:::|::|\|>/, 'operator'],
      [/==|!=|<=|>=|&&|\|\||[-+*/^<>=!&|~?:@$]/, 'operator'],
      [/[;,]/, 'delimiter'],
    ],
    stringDupla: quoted(/"/, /[^\\"]+/),
    stringSimples: quoted(/'/, /[^\\']+/),
    nomeCrase: [
      [/[^`]+/, 'identifier'],
      [/`/, { token: 'identifier', next: '@pop' }],
    ],
  },
}

const BRACKETS = [
  ['{', '}'],
  ['[', ']'],
  ['(', ')'],
] as const
const pair = ([open, close]: readonly [string, string]) => ({ open, close })
/**
 * A quote typed inside a string, such as an apostrophe, isn't doubled.
 */
const outsideStrings = (quote: string) => ({ open: quote, close: quote, notIn: ['string'] })

/**
 * A line such as `if (x) {` indents the next one, but `{ x }` doesn't, as no closing brace or
 * quote may follow the opening one. `} else {` fits both patterns: it moves out itself, and what
 * follows moves in.
 */
export const R_CONFIGURATION: languages.LanguageConfiguration = {
  comments: { lineComment: '#' },
  brackets: BRACKETS.map(([open, close]) => [open, close]),
  autoClosingPairs: [...BRACKETS.map(pair), ...['"', "'", '`'].map(outsideStrings)],
  surroundingPairs: [...BRACKETS, ['"', '"'] as const, ["'", "'"] as const].map(pair),
  indentationRules: {
    increaseIndentPattern: /^.*\{[^}"'`]*$/,
    decreaseIndentPattern: /^\s*\}/,
  },
}
