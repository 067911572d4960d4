/*
 * Checks how header text becomes card fields, which faults are collected on the way, and how
 * directives are rewritten. The cases work on plain strings and set up no host or folder. Faults
 * arrive in an array that the caller passes in, so the tests hand over an empty one and compare
 * the reasons in it.
 */
import { expect, test } from 'vitest'
import type { HeaderFault } from '../../shared/scripts'
import { parseScriptHeader } from './header'
import { applyHeaderFields } from './rewrite'

/**
 * The text holds no line of R code, so these cases can't produce a late directive.
 */
const header = (...lines: string[]) => parseScriptHeader(lines.map((line) => `#' ${line}`).join('\n'))

test('a whole header is read, by Portuguese and English keys', () => {
  // An accented key such as Título doesn't match the directive pattern and is skipped. The plain
  // comment before "solta" ends the tags directive, so that word isn't joined to the tags.
  const code = [
    '#!/usr/bin/env Rscript',
    "#' Título: não é chave",
    "#' id: espessura",
    "#' titulo: Espessura",
    "#'   cortical",
    "#' categoria: Machine Learning",
    "#' inputs: volume, xyz, meg | 2 | 1 | Volumes, em par | help=O primeiro, depois o segundo",
    '',
    "#' param: limiar | Limiar | número | 0,5 | required, min=0, max=1, passo=0,05",
    "#' param: x | A | B | inteiro | 3,9",
    "#' param: metodo | Método | select | b | options=a:Um, dois, b:Três, help=Escolha, com calma",
    "#' param: 9x | Nome errado",
    "#' models: seg-a, Seg-B, seg-c",
    "#' tags: eeg, seg-a",
    '# um comentário encerra a diretiva',
    "#' solta",
    "#' tempoLimiteMin: 719,5 minutos",
    'x <- 1',
    "#' summary: fora do cabeçalho",
  ].join('\r\n')
  expect(parseScriptHeader(code)).toEqual({
    id: 'espessura',
    title: 'Espessura cortical',
    category: 'machine-learning',
    inputs: {
      kinds: ['nifti', 'eeg'],
      min: 2,
      max: 2,
      label: 'Volumes, em par',
      help: 'O primeiro, depois o segundo',
    },
    params: [
      {
        name: 'limiar',
        label: 'Limiar',
        type: 'number',
        default: 0.5,
        min: 0,
        max: 1,
        step: 0.05,
        required: true,
      },
      { name: 'x', label: 'A | B', type: 'integer', default: 3 },
      {
        name: 'metodo',
        label: 'Método',
        type: 'select',
        default: 'b',
        help: 'Escolha, com calma',
        options: [
          { value: 'a', label: 'Um, dois' },
          { value: 'b', label: 'Três' },
        ],
      },
    ],
    tags: ['seg-a', 'seg-c', 'eeg'],
    tempoLimiteMin: 720,
  })
})

// In "min=1, required" the value of min runs to the end of the text and isn't a number, so just
// the flag survives. A bar starts no new key, so "min=0 | max=1" loses both bounds.
test.each([
  ['params: nenhum', { params: [] }],
  ['params: a, b', {}],
  ['tempoLimiteMin: 720,4', {}],
  ['inputs: | 0 | 0', { inputs: { kinds: [], min: 0, max: null, label: 'Arquivos de entrada' } }],
  [
    'inputs: nifti',
    { inputs: { kinds: ['nifti'], min: 1, max: null, label: 'Arquivos de entrada (nifti)' } },
  ],
  ['param: x | Rótulo | 5', { params: [{ name: 'x', label: 'Rótulo', type: 'string' }] }],
  [
    'param: x | X | number | | min=1, required',
    { params: [{ name: 'x', label: 'X', type: 'number', required: true }] },
  ],
  ['param: x | X | number | | min=0 | max=1', { params: [{ name: 'x', label: 'X', type: 'number' }] }],
])('%s', (line, expected) => {
  expect(header(line)).toEqual(expected)
})

// The second column is the single reason expected; undefined stands for no fault at all.
test.each([
  ['param: idade-min | Idade | number', 'name'],
  ['param: n | N | numbr | 5', 'type'],
  ['param: n | N | number | 5 | max=muito', 'value'],
  ['param: n | N | number | cinco', 'option'],
  ['param: m | M | select | Alfa | options=a:Alfa, b:Beta', 'option'],
  ['parm: n | N | number | 5', 'key'],
  ['packages: 9bad', 'value'],
  ['param: n | N | number | 5 | min=1, max=9', undefined],
  ['autor: Ana', undefined],
])('whoever writes %j is told of a fault: %s', (line, reason) => {
  const faults: HeaderFault[] = []
  parseScriptHeader(`#' ${line}\nx <- 1`, faults)
  expect(faults.map((fault) => fault.reason)).toEqual(reason ? [reason] : [])
  // Behind code, a directive counts as late if it has a bar and a known key. The line with parm
  // has bars, but parm is no key.
  const late: HeaderFault[] = []
  parseScriptHeader(`x <- 1\n#' ${line}`, late)
  expect(late.map((fault) => fault.reason)).toEqual(line.startsWith('param:') ? ['late'] : [])
})

test('directives are rewritten in place, and added where the header lacks them', () => {
  // The title's continuation line must go with its old value, and the CRLF line ends must stay.
  const code =
    "#!/usr/bin/env Rscript\r\n# nota\r\n#' title: Um\r\n#'  e dois\r\n#' tags: a\r\n\r\nx <- 1\r\n"
  expect(applyHeaderFields(code, { title: 'Três\nlinhas', id: 'tres' })).toBe(
    "#!/usr/bin/env Rscript\r\n# nota\r\n#' title: Três linhas\r\n#' tags: a\r\n#' id: tres\r\n\r\nx <- 1\r\n",
  )
  expect(applyHeaderFields('x <- 1', { id: 'um' })).toBe("#' id: um\n\nx <- 1")
})
