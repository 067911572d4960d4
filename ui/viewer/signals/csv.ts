import { withoutEnding } from '../../../shared/files'
import type { DisplayFilters } from '../../../shared/signals'
import { baseName, sci, type Translate } from '../../shell'
import { algumFiltroAtivo, descreverFiltros } from './filters'
import { clock } from './scale'
import { type DisplayTrace, type Montage, rotuloMontagem } from './traces'

export interface CsvOptions {
  /** Then semicolons stand between the columns. */
  decimalVirgula: boolean
  incluirTempo: boolean
}

/**
 * A row for each sample of the fastest trace, and above them what was done to the traces. The others stand in each row with
 * the value that they had then.
 */
export function montarCsv(
  traces: DisplayTrace[],
  startSeconds: number,
  durationSeconds: number,
  path: string,
  montage: Montage,
  filters: DisplayFilters,
  { decimalVirgula, incluirTempo }: CsvOptions,
  t: Translate,
): string {
  const separator = decimalVirgula ? ';' : ','
  const written = (value: number, digits = 7) => {
    if (!Number.isFinite(value)) return ''
    const text = value.toPrecision(digits)
    return decimalVirgula ? text.replace('.', ',') : text
  }
  const fastest = traces.reduce((one, other) => (other.taxa > one.taxa ? other : one))
  const step = 1 / fastest.taxa
  const timeDigits = digitsToTell(step, startSeconds + durationSeconds)

  const notes = [
    t('sinal.csv.cabecalho'),
    t('sinal.csv.arquivo', { arquivo: path }),
    t('sinal.csv.trecho', {
      inicio: clock(startSeconds),
      fim: clock(startSeconds + durationSeconds),
      duracao: sci(durationSeconds, 4),
    }),
    t('sinal.csv.montagem', { montagem: rotuloMontagem(t, montage) }),
    t('sinal.csv.filtros', { filtros: descreverFiltros(t, filters) }) +
      (algumFiltroAtivo(filters) ? `. ${t('sinal.filtros.alcance')}` : ''),
    t('sinal.csv.aviso'),
    t('sinal.csv.sem_decimacao'),
  ]
  const heads = traces.map(({ rotulo, unidade }) => columnName(`${rotulo} [${unidade}]`))
  const lines = [
    ...notes.map((note) => `# ${oneLine(note)}`),
    (incluirTempo ? ['tempo_s', ...heads] : heads).join(separator),
  ]
  for (let row = 0; row < fastest.dados.length; row++) {
    const time = fastest.inicio + row * step
    const cells = traces.map((trace) => written(valueAt(trace, time)))
    if (incluirTempo) cells.unshift(written(time, timeDigits))
    lines.push(cells.join(separator))
  }
  return `${lines.join('\r\n')}\r\n`
}

function valueAt({ dados, inicio, taxa }: DisplayTrace, time: number): number {
  const sample = Math.floor((time - inicio) * taxa + 1e-6)
  return dados[Math.min(sample, dados.length - 1)] ?? Number.NaN
}

/** So many that neighbouring rows never get the same time, nor steps that seem uneven. */
function digitsToTell(step: number, latest: number): number {
  const magnitude = (value: number) => Math.floor(Math.log10(value))
  return Math.max(7, Math.min(17, magnitude(Math.max(latest, step)) - magnitude(step) + 3))
}

/** Without what separates columns or begins a quotation or a comment, and never a formula to a spreadsheet. */
function columnName(label: string): string {
  const plain = oneLine(label).replace(/[;,"#]/g, ' ')
  return /^\s*[=+@-]/.test(plain) ? `'${plain}` : plain
}

function oneLine(text: string): string {
  return text.replace(/[\r\n\u2028\u2029]+/g, ' ')
}

/** "sub-01_eeg_00120s-00130s.csv" */
export function nomeDoCsv(path: string, startSeconds: number, durationSeconds: number): string {
  const name = withoutEnding(baseName(path))
  const seconds = (value: number) => `${Math.round(value)}`.padStart(5, '0')
  const stem = name.replace(/[^\w.-]+/g, '_') || 'registro'
  return `${stem}_${seconds(startSeconds)}s-${seconds(startSeconds + durationSeconds)}s.csv`
}
