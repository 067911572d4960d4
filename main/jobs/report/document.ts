/*
 * Renders one job as a single HTML page, handed out piece by piece. montarRelatorio sets the order
 * of the sections and leaves out most of those with nothing to show, while the helpers below it
 * turn records, metrics, tables and outputs into markup. Text from the job passes through hide,
 * which takes out what may not be named, and then through esc on its way into the markup. Files
 * are read with the unhidden artefacts, one at a time, as the reader of the generator asks for
 * more.
 */
import { APP_NAME, ORG } from '../../../shared/constants'
import type { Artifact, ArtifactTable, ArtifactType, JobRecord } from '../../../shared/jobs'
import { numberWriters, writerByName } from '../../../shared/table-numbers'
import type { ResultsFile } from '../results'
import { lerConteudoDoArtefato, PictureEmbedder } from './files'
import { CSS_RELATORIO } from './style'
import { descreverValor, esc, formatarDataHora, formatarDuracao, reportState } from './values'

/**
 * Rows written per table; renderizarTabela adds a note when there are more.
 */
const LIMITE_LINHAS_TABELA = 300

// Nothing may be fetched from outside, also not by an HTML output, whose frame inherits this.
const CONTENT_POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; form-action 'none'; base-uri 'none'"

export interface ReportSource {
  record: JobRecord
  /** Takes out what the report may not name. */
  hide: <T>(value: T) => T
  /**
   * Null leaves the report with what the record itself holds.
   */
  results: ResultsFile | null
  /** The end of the console and of the code. */
  console: string
  code: string
  jobDir: string
}

/** The document in pieces: with its pictures it can be too large to hold twice. */
export async function* montarRelatorio(source: ReportSource): AsyncGenerator<string> {
  const { results, jobDir, hide } = source
  // What is shown comes from this copy. The untouched record stays in use for finding files, since
  // a path changed by hide might no longer open.
  const record = hide(source.record)
  // The files of these are yet to be read.
  const of = (...types: ArtifactType[]) => source.record.artifacts.filter(({ type }) => types.includes(type))
  yield head(record)
  yield section('Dados da execução', executionData({ record, results, jobDir }))
  yield section('Parâmetros', parameters(record))
  yield section('Arquivos de entrada', inputFiles(record))

  const metrics = coletarMetricas(record, results)
  if (metrics.length)
    yield section('Métricas', `<div class="metricas">${metrics.map(metricCard).join('\n')}</div>`)

  const pictures = of('plot', 'image')
  if (pictures.length) {
    // One embedder serves all pictures of the report, because its budget is for their sum.
    const embedder = new PictureEmbedder(jobDir)
    yield '<section><h2>Gráficos</h2>\n'
    // Each figure is yielded before the next picture is read, so their bytes needn't be held
    // together. The embedder gets the real path, the caption the hidden one.
    for (const picture of pictures) yield figure(hide(picture), await embedder.embutirImagem(picture))
    yield '</section>\n'
  }

  // Artefacts without a table are dropped here, which is what the non-null assertion below relies
  // on.
  const tables = hide(of('table')).filter(({ table }) => table)
  if (tables.length) {
    yield section(
      'Tabelas',
      tables.map((artifact) => titled(artifact, renderizarTabela(artifact.table!))).join('\n'),
    )
  }

  const texts = of('text', 'html')
  if (texts.length) {
    yield '<section><h2>Saídas em texto</h2>\n'
    // Hidden twice on purpose: once for the title and description, once for the content, which may
    // come from a file that the record doesn't include.
    for (const text of texts) yield textOutput(hide(text), hide(await lerConteudoDoArtefato(text, jobDir)))
    yield '</section>\n'
  }

  const files = hide(of('file', 'model'))
  if (files.length) {
    yield section(
      'Arquivos gerados',
      fileList(files.map(({ title, path }) => [title, path ?? 'sem arquivo associado'])),
    )
  }
  yield section(
    'Console',
    source.console.trim()
      ? `<pre class="console">${esc(hide(source.console))}</pre>`
      : empty('Nenhuma saída registrada no console.'),
  )
  if (source.code.trim()) {
    yield `<section><details><summary>Código R executado</summary>\n<pre>${esc(hide(source.code))}</pre></details></section>\n`
  }
  yield foot()
}

function head({ label, scriptTitle, state }: JobRecord): string {
  // A name of one word leaves the span empty.
  const [first, ...rest] = APP_NAME.split(' ')
  const { label: stateLabel, badge } = reportState(state)
  return `<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${CONTENT_POLICY}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Relatório — ${esc(label)}</title>
<style>${CSS_RELATORIO}</style>
</head>
<body>
<header>
<div class="faixa"></div>
<p class="marca">${esc(first)} <span>${esc(rest.join(' '))}</span></p>
<h1>${esc(label)}</h1>
<p class="subtitulo">${esc(scriptTitle)} · <span class="selo ${badge}">${stateLabel}</span></p>
</header>
<main>
`
}

function foot(): string {
  return `</main>
<footer>
<p class="autoria">${esc(ORG)}</p>
<p>Relatório gerado por ${esc(APP_NAME)} em ${formatarDataHora(new Date().toISOString())}.</p>
</footer>
</body>
</html>
`
}

/**
 * Heading and content go in as markup, so callers must have escaped whatever comes from a job.
 */
function section(heading: string, content: string): string {
  return `<section><h2>${heading}</h2>\n${content}\n</section>\n`
}

function empty(sentence: string): string {
  return `<p class="vazio">${sentence}</p>`
}

function executionData({
  record,
  results,
  jobDir,
}: Pick<ReportSource, 'record' | 'results' | 'jobDir'>): string {
  const seconds = results?.durationSec
  // The record's own duration wins, even when it is 0. Else the seconds from the results are
  // converted: 2.5 becomes 2500 ms. With neither it stays undefined.
  const duration = record.durationMs ?? (seconds === undefined ? undefined : seconds * 1000)
  const items = [
    ['Script', `${record.scriptTitle} (${record.scriptId})`],
    ...(record.codeEdited ? [['Código', 'editado: não é o do cartão']] : []),
    ['Identificador', record.id],
    ['Início', formatarDataHora(record.startedAt)],
    ['Término', formatarDataHora(record.finishedAt)],
    ['Duração', formatarDuracao(duration)],
    ['Situação', reportState(record.state).label],
    ['Código de saída', record.exitCode ?? '—'],
    ['Versão do R', results?.rVersion ?? '—'],
    ['Pasta da execução', jobDir],
  ]
  // The names are fixed texts from the list above; the values are escaped here, so the list must
  // hold them raw.
  const list = items.map(([name, value]) => `<div><dt>${name}</dt><dd>${esc(value)}</dd></div>`).join('\n')
  const error = record.error ? `\n<p class="erro"><strong>Erro:</strong> ${esc(record.error)}</p>` : ''
  return `<dl>\n${list}\n</dl>${error}`
}

function parameters({ params }: JobRecord): string {
  const rows = Object.entries(params).map(
    ([name, value]) =>
      `<tr><td class="parametro">${esc(name)}</td><td>${esc(descreverValor(value))}</td></tr>`,
  )
  if (rows.length === 0) return empty('Este script foi executado sem parâmetros.')
  return table('<th>Parâmetro</th><th>Valor</th>', rows)
}

/**
 * Takes finished header cells and finished rows; nothing is escaped here.
 */
function table(header: string, rows: string[]): string {
  return `<div class="tabela"><table>\n<thead><tr>${header}</tr></thead>\n<tbody>\n${rows.join('\n')}\n</tbody>\n</table></div>`
}

function inputFiles({ inputFiles }: JobRecord): string {
  if (inputFiles.length === 0) return empty('Nenhum arquivo de entrada foi informado.')
  // Splits at both kinds of separator and takes the last piece that isn't empty: "/dados/coorte/"
  // gives "coorte". A path of separators alone is shown whole.
  return fileList(inputFiles.map((path) => [path.split(/[/\\]/).findLast(Boolean) ?? path, path]))
}

function fileList(files: [name: string, path: string][]): string {
  const items = files.map(([name, path]) => `<li>${esc(name)}<span class="caminho">${esc(path)}</span></li>`)
  return `<ul>\n${items.join('\n')}\n</ul>`
}

/**
 * A metric ready to show: its value is already written out as text, but not yet escaped.
 */
interface Metric {
  name: string
  value: string
  description?: string
}

/** Announced metrics first; of two with one name, the first counts. */
function coletarMetricas(record: JobRecord, results: ResultsFile | null): Metric[] {
  const metrics = new Map<string, Metric>()
  // Sets a metric only if its name is new. The map keeps the order of insertion, so the cards
  // follow the artefacts and then the results.
  const add = (metric: Metric) => metrics.has(metric.name) || metrics.set(metric.name, metric)
  for (const { type, title, value, description } of record.artifacts) {
    if (type === 'metric') add({ name: title, value: metricValue(title, value), description })
  }
  for (const [name, value] of results?.metrics ?? []) add({ name, value: metricValue(name, value) })
  return [...metrics.values()]
}

function metricValue(name: string, value: unknown): string {
  // The name can decide how a number is written. Values that aren't numbers, and names without a
  // writer, fall to descreverValor.
  const write = typeof value === 'number' && writerByName(name, [value], 'pt-BR')
  return write ? write(value as number) : descreverValor(value)
}

function metricCard({ name, value, description }: Metric): string {
  const more = description ? `<p class="descricao">${esc(description)}</p>` : ''
  return `<div class="metrica"><span class="nome">${esc(name)}</span><strong>${esc(value)}</strong>${more}</div>`
}

/**
 * Without an address the figure still appears, with a sentence and the path in place of the
 * picture, so a reader learns that it exists.
 */
function figure({ title, path, description }: Artifact, address: string | null): string {
  const missing = `<p class="vazio">Imagem não incorporada${path ? ` — arquivo em ${esc(path)}` : ''}.</p>`
  const picture = address ? `<img src="${address}" alt="${esc(title)}">` : missing
  const caption = esc(title) + (description ? ` — ${esc(description)}` : '')
  return `<figure>${picture}<figcaption>${caption}</figcaption></figure>\n`
}

function titled({ title, description }: Artifact, content: string): string {
  return `<h3>${esc(title)}</h3>\n${description ? `<p class="descricao">${esc(description)}</p>\n` : ''}${content}\n`
}

function renderizarTabela({ columns, rows, totalRows }: ArtifactTable): string {
  // The writers see every row that the record holds, not just those shown, and are found by column
  // index.
  const writers = numberWriters({ columns, rows }, 'pt-BR')
  const header = columns
    .map((name, i) => {
      // The first value that isn't null decides the header's alignment: null, null, 3.2 makes a
      // numeric column. Each cell below goes by its own type.
      const numeric = typeof rows.find((row) => row[i] != null)?.[i] === 'number'
      return `<th${numeric ? ' class="numero"' : ''}>${esc(name)}</th>`
    })
    .join('')
  const cell = (value: ArtifactTable['rows'][number][number], column: number) =>
    typeof value === 'number'
      ? `<td class="numero">${esc(writers[column]!(value))}</td>`
      : `<td>${esc(value ?? '')}</td>`
  const shown = rows
    .slice(0, LIMITE_LINHAS_TABELA)
    .map((row) => `<tr>${columns.map((_, i) => cell(row[i] ?? null, i)).join('')}</tr>`)
  const cut =
    totalRows > shown.length
      ? `\n<p class="descricao">Exibindo ${shown.length} de ${totalRows} linhas.</p>`
      : ''
  return table(header, shown) + cut
}

function textOutput(artifact: Artifact, text: string): string {
  return titled(
    artifact,
    artifact.type === 'html'
      ? `<iframe sandbox="" srcdoc="${esc(text)}" title="${esc(artifact.title)}"></iframe>`
      : `<pre>${esc(text)}</pre>`,
  )
}
