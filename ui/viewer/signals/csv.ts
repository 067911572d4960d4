import { api, baseName, sci, type Traduzir, unwrap } from '../../shell'
import { type DisplayFilters, descreverFiltros } from './filters'
import { clock } from './scale'
import { amostraEm, type DisplayTrace, type Montage, rotuloMontagem } from './traces'

export interface CsvOptions {
  /** Then semicolons stand between the columns. */
  decimalVirgula: boolean
  incluirTempo: boolean
}

/** The traces as they are on the screen, and above them what was done to them. */
export function montarCsv(
  traces: DisplayTrace[],
  startSeconds: number,
  durationSeconds: number,
  path: string,
  montage: Montage,
  filters: DisplayFilters,
  decimated: boolean,
  { decimalVirgula, incluirTempo }: CsvOptions,
  t: Traduzir,
): string {
  const separator = decimalVirgula ? ';' : ','
  const written = (value: number, digits = 7) => {
    if (!Number.isFinite(value)) return ''
    const text = value.toPrecision(digits)
    return decimalVirgula ? text.replace('.', ',') : text
  }
  const rows = Math.max(0, ...traces.map(({ dados }) => dados.length))
  const step = rows > 1 ? durationSeconds / (rows - 1) : 0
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
    t('sinal.csv.filtros', { filtros: descreverFiltros(t, filters) }),
    t('sinal.csv.aviso'),
    t(decimated ? 'sinal.csv.decimado' : 'sinal.csv.sem_decimacao'),
  ]
  const heads = traces.map(({ rotulo, unidade }) => columnName(`${rotulo} [${unidade}]`))
  const lines = [
    ...notes.map((note) => `# ${oneLine(note)}`),
    (incluirTempo ? ['tempo_s', ...heads] : heads).join(separator),
  ]
  for (let row = 0; row < rows; row++) {
    const cells = traces.map(({ dados }) => (dados.length ? written(amostraEm(dados, row, rows)) : ''))
    if (incluirTempo) cells.unshift(written(startSeconds + row * step, timeDigits))
    lines.push(cells.join(separator))
  }
  return `${lines.join('\r\n')}\r\n`
}

/** So many that neighbouring rows never get the same time, nor steps that seem uneven. */
function digitsToTell(step: number, latest: number): number {
  if (step <= 0) return 7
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
  const name = baseName(path).replace(/(?<=.)\.[^.]*$/, '')
  const seconds = (value: number) => `${Math.round(value)}`.padStart(5, '0')
  const stem = name.replace(/[^\w.-]+/g, '_') || 'registro'
  return `${stem}_${seconds(startSeconds)}s-${seconds(startSeconds + durationSeconds)}s.csv`
}

/** Asks where to save the text. Answers the path once it is written, and null when the person changed their mind. */
export async function salvarTexto(name: string, text: () => string): Promise<string | null> {
  const path = await api.fs.saveDialog(name, [{ name: 'CSV', extensions: ['csv'] }])
  if (path) unwrap(await api.fs.writeFile(path, text()))
  return path
}
