import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { t } from '../../shell'
import { montarCsv, nomeDoCsv } from './csv'
import type { DisplayTrace } from './traces'

// Seven digits of the time would give neighbouring rows the same one.
const START = 28_800
const times = [0, 1, 2, 3].map((row) => START + row / 256)

const trace = (rotulo: string, unidade: string, taxa: number, inicio: number, dados: number[]) =>
  ({ rotulo, unidade, taxa, inicio, dados: Float32Array.from(dados) }) as DisplayTrace
const traces = [
  trace('=SUM(A1)', 'µV', 256, START, [0.5, -2, Number.NaN, 1.234e-7]),
  // The first of the slow samples was taken before the window.
  trace('C3;"a",\n#1', 'T', 128, START - 1 / 256, [2e7, 3, 4]),
]

const PANDAS = `
import json, sys, pandas
table = pandas.read_csv(sys.argv[1], comment='#', sep=sys.argv[2], decimal=sys.argv[3])
print(json.dumps([list(table.columns), table.astype(object).where(table.notna(), None).values.tolist()]))`
const R = `
a <- commandArgs(TRUE)
table <- (if (a[2] == ";") read.csv2 else read.csv)(a[1], comment.char = "#", check.names = FALSE)
cat(sprintf("%.9g", unlist(table)))`

test.each([
  [false, ',', '.'],
  [true, ';', ','],
])('pandas and R read the exported table (decimal comma: %s)', (decimalVirgula, separator, point) => {
  const path = join(mkdtempSync(join(tmpdir(), 'csv-')), 'traços.csv')
  const options = { decimalVirgula, incluirTempo: true }
  const filters = { passaAlta: 0.5, passaBaixa: null, notch: 60 }
  const text = montarCsv(traces, START, 4 / 256, '/d/a\nb.edf', 'original', filters, options, t)
  writeFileSync(path, text)

  const names = ['tempo_s', "'=SUM(A1) [µV]", 'C3  a    1 [T]']
  const values = [times.map((time) => expect.closeTo(time, 4)), [0.5, -2, null, 1.234e-7], [2e7, 3, 3, 4]]
  const pandas = JSON.parse(
    execFileSync('/usr/bin/python3', ['-c', PANDAS, path, separator, point], { encoding: 'utf8' }),
  )
  expect(pandas).toEqual([names, times.map((_, row) => values.map((column) => column[row]))])

  const numbers = execFileSync('Rscript', ['-e', R, path, separator], { encoding: 'utf8' }).split(' ')
  expect(numbers.map((number) => (number === 'NA' ? null : Number(number)))).toEqual(values.flat())
})

test('files are named after the recording and the window', () => {
  expect([
    nomeDoCsv('/d/sub-01_task-rest_eeg.edf', 120, 10),
    nomeDoCsv('/d/Sessão 2 (noite).vhdr', 3.6, 30),
  ]).toEqual(['sub-01_task-rest_eeg_00120s-00130s.csv', 'Sess_o_2_noite__00004s-00034s.csv'])
})
