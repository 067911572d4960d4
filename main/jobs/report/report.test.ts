import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../../host/fake'
import type { JobRecord } from '../../../shared/jobs'
import { useHost } from '../../app'
import { exportReport, jobDirFor, saveJob } from '..'
import { descreverValor, formatarDuracao } from './values'

const record: JobRecord = {
  id: 'a1',
  scriptId: 'teste',
  scriptTitle: 'Teste <b>',
  label: '<script>alert(1)</script>',
  state: 'pending',
  startedAt: '2024-12-24T17:46:05.000Z',
  inputFiles: [],
  params: {},
  jobDir: '',
  artifacts: [],
  progress: 0,
}
const PNG = Buffer.from('iVBORw0KGgo=', 'base64')

beforeEach(() => useHost(createFakeHost()))

async function reportOf(changes: Partial<JobRecord>): Promise<string> {
  saveJob({ ...record, jobDir: jobDirFor(record.id), ...changes })
  const report = await exportReport(record.id)
  if (!report.ok) throw new Error(report.error)
  return readFileSync(report.data.path, 'utf8')
}
const headings = (html: string) => [...html.matchAll(/<h2>(.*?)<\/h2>/g)].map((match) => match[1])

test('a job that has done nothing yet has its four sections, and names are never markup', async () => {
  const html = await reportOf({})
  expect(headings(html)).toEqual(['Dados da execução', 'Parâmetros', 'Arquivos de entrada', 'Console'])
  expect(html).not.toContain('<script')
  expect(html).toContain('Teste &lt;b&gt; (teste)')
})

test('outputs stand in their sections; pictures only from the job’s own folder', async () => {
  const folder = jobDirFor(record.id)
  mkdirSync(folder, { recursive: true })
  const inside = join(folder, 'a.png')
  const outside = join(folder, '../fora.png')
  for (const path of [inside, outside]) writeFileSync(path, PNG)
  writeFileSync(join(folder, 'console.txt'), 'x'.repeat(400_001))
  writeFileSync(join(folder, 'script.R'), 'x <- 1')
  writeFileSync(join(folder, 'results.json'), '{"r_version":"4.2","metrics":{"p":0.04,"n":12}}')
  const html = await reportOf({
    state: 'failed',
    error: 'Coluna ausente',
    params: { ativo: true, itens: ['a', 'b'], limiar: 0.5 },
    artifacts: [
      { type: 'plot', title: 'Dentro', path: inside },
      { type: 'plot', title: 'Fora', path: outside },
      { type: 'metric', title: 'p', value: 0.01 },
      {
        type: 'table',
        title: 'T',
        table: { columns: ['a', 'b'], rows: [[24.694], [null, 'x']], totalRows: 500 },
      },
      { type: 'html', title: 'H', content: '<p onclick="x">' },
    ],
  })
  expect(headings(html).slice(3)).toEqual(['Métricas', 'Gráficos', 'Tabelas', 'Saídas em texto', 'Console'])
  expect(html).toContain(`<img src="data:image/png;base64,${PNG.toString('base64')}" alt="Dentro">`)
  expect(html).toContain(`Imagem não incorporada — arquivo em ${outside}.`)
  expect(html.match(/class="metrica"/g)).toHaveLength(2)
  expect(html).toContain('<strong>0,010</strong>')
  expect(html).toContain('<tr><td class="numero">24,69</td><td></td></tr>')
  expect(html).toContain('Exibindo 2 de 500 linhas.')
  expect(html).toContain('<iframe sandbox="" srcdoc="&lt;p onclick=&quot;x&quot;&gt;"')
  expect(html).toContain(`[…trecho inicial omitido…]\n${'x'.repeat(400_000)}</pre>`)
  for (const text of ['sim', 'a, b', '0,5', '<strong>Erro:</strong> Coluna ausente', 'Código R executado']) {
    expect(html).toContain(text)
  }
})

test('unknown jobs and folders elsewhere are refused', async () => {
  expect(await exportReport('nenhum')).toMatchObject({ ok: false, code: 'JOB_NAO_ENCONTRADO' })
  saveJob({ ...record, jobDir: '/tmp' })
  expect(await exportReport(record.id)).toMatchObject({ ok: false, code: 'CAMINHO_INVALIDO' })
})

test.each([
  [999.6, '1000 ms'],
  [59_500, '1 min 0 s'],
  [3_725_000, '1 h 2 min 5 s'],
  [12_400, '12 s'],
  [undefined, '—'],
])('%s ms is written %s', (ms, expected) => {
  expect(formatarDuracao(ms)).toBe(expected)
})

test('numbers are written the Brazilian way', () => {
  expect([1200000.5, Number.NaN, 0.0000015, 7.2e-21].map(descreverValor)).toEqual([
    '1.200.000,5',
    'NaN',
    '0,000002',
    '7,20e-21',
  ])
})
