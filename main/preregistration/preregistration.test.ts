import { lstatSync, mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import canonicalize from 'canonicalize'
import fc from 'fast-check'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { IpcResult } from '../../shared/result'
import { dataOf, paths, useHost } from '../app'
import { gravarLote, obterLote } from '../batches/store'
import { jobDirFor, newRecord, saveJob } from '../jobs'
import { emendar, selar } from './amendments'
import { canonico } from './canonical'
import { dataValida } from './dates'
import { rotular } from './labels'
import { listarPlanos, obterPlano, removerPlano, salvarRascunho } from './plans'
import type { PlanContent, SealedPlanDocument } from './records'
import { blocoDeRelatorio, registrarExecucao } from './report'
import { exportarSelado, verificarArquivoSelado } from './sealed-files'
import { conferirDocumento } from './seals'
import { indiceDaConfirmatoria, passoDeProtocolo } from './universes'

beforeEach(() => useHost(createFakeHost()))

const CONTENT = {
  titulo: 'Volume do hipocampo',
  hipoteses: [
    { id: 'h1', texto: 'O volume é menor nos pacientes.', desfecho: 'volume', direcao: 'menor' },
    { id: 'h2', texto: 'A espessura muda.', tipo: 'exploratoria', desfecho: 'espessura' },
  ],
  desfechos: [{ id: 'volume', unidade: 'mm³' }, { id: 'espessura' }],
  exclusoes: [{ criterio: 'Movimento acima de 0,5 mm', motivo: 'Borra a segmentação' }],
  multiverso: {
    scriptId: 'analise',
    mapeamento: { T1w: 'imagem' },
    base: { alfa: 0.05 },
    eixos: [
      { nome: 'ajuste', valores: ['nenhum', 'idade', 'todas'] },
      { nome: 'limiar', valores: [2, 3] },
    ],
    confirmatoria: { ajuste: 'idade', limiar: 3 },
  },
}

async function saved(conteudo: unknown = CONTENT, id?: string) {
  return dataOf(await salvarRascunho({ id, projectId: 'p1', conteudo }))
}

async function sealed(): Promise<string> {
  const { id } = await saved()
  dataOf(await selar(id))
  return id
}

function amended(id: string, changes: Partial<PlanContent>) {
  const { conteudo, emendas } = obterPlano(id)!
  const now = emendas.at(-1)?.conteudo ?? conteudo
  return emendar(id, { justificativa: 'Engano na coleta', conteudo: { ...now, ...changes } })
}

async function codeOf(answer: Promise<IpcResult<unknown>>) {
  const result = await answer
  return result.ok ? 'ok' : result.code
}

test('the canonical text is that of RFC 8785, whatever the order of members', () => {
  fc.assert(
    fc.property(fc.jsonValue({ maxDepth: 4 }), (value) => {
      expect(canonico(value)).toBe(canonicalize(value))
    }),
    { numRuns: 3000 },
  )
  expect(canonico({ b: 1, a: [true, null, undefined], c: undefined })).toBe('{"a":[true,null,null],"b":1}')
})

test('a draft keeps what is usable, and names the rest', async () => {
  const { id, conteudo, descartados } = await saved({
    titulo: ' Plano ',
    hipoteses: [
      { id: 'h1', texto: 'x'.repeat(4001) },
      { id: 'h1', texto: 'A segunda fica com o nome.', desfecho: 'nenhum', tipo: 'Exploratoria' },
    ],
    desfechos: [{ id: 'd' }, { id: 'constructor' }],
    familias: [{ id: 'f', correcao: 'holm', nTestes: 3 }],
    multiverso: {
      scriptId: 's',
      eixos: [{ nome: 'a', valores: [1, '1', 1, true, null, Number.NaN] }],
      confirmatoria: { a: 2 },
    },
  })
  expect(conteudo.titulo).toBe('Plano')
  expect(conteudo.hipoteses).toMatchObject([{ id: 'h1', tipo: 'confirmatoria', desfecho: '' }])
  expect(conteudo.multiverso).toMatchObject({ eixos: [{ valores: [1, '1', true] }], confirmatoria: {} })
  expect(descartados).toEqual([
    'hipoteses.h1.texto',
    'hipoteses.h1.desfecho',
    'hipoteses.h1.tipo',
    'desfechos.constructor',
    'multiverso.eixos.a.valores[6]',
    'multiverso.confirmatoria.a',
  ])

  const again = await saved(CONTENT, id)
  expect(again).toMatchObject({ id, descartados: [], criadoEm: obterPlano(id)!.criadoEm })
  expect(listarPlanos('p1')).toHaveLength(1)
  expect(listarPlanos('other')).toEqual([])
  expect(await codeOf(salvarRascunho({ projectId: 'p1', conteudo: { titulo: 'x'.repeat(401) } }))).toBe(
    'TITULO_AUSENTE',
  )
})

test('a sealed plan changes only through amendments that lose nothing', async () => {
  const draft = await saved({ titulo: 'Só um título', hipoteses: [{ id: 'h', texto: 'x' }] })
  expect(await codeOf(selar(draft.id))).toBe('SEM_DESFECHO')
  const id = await sealed()
  const { hipoteses } = obterPlano(id)!.conteudo
  const cases = [
    [selar(id), 'JA_SELADO'],
    [salvarRascunho({ id, projectId: 'p1', conteudo: CONTENT }), 'JA_SELADO'],
    [amended(id, {}), 'EMENDA_SEM_MUDANCA'],
    [amended(id, { hipoteses: hipoteses.toReversed() }), 'EMENDA_SEM_MUDANCA'],
    [amended(id, { hipoteses: [{ ...hipoteses[0]!, texto: 'x'.repeat(4001) }] }), 'EMENDA_INVALIDA'],
    [emendar(id, { conteudo: CONTENT }), 'SEM_JUSTIFICATIVA'],
  ] as const
  for (const [answer, code] of cases) expect(await codeOf(answer)).toBe(code)
  expect(obterPlano(id)!.emendas).toEqual([])

  const { emendas } = dataOf(await amended(id, { hipoteses: [{ ...hipoteses[0]!, direcao: 'maior' }] }))
  expect(emendas[0]!.alteracoes.map(({ campo, para }) => [campo, para === ''])).toEqual([
    ['hipoteses.h1', false],
    ['hipoteses.h2', true],
  ])
})

test('any change to an exported plan is found, at the right link of its chain', async () => {
  const id = await sealed()
  for (const notas of ['1', '2', '3']) dataOf(await amended(id, { notas }))
  const { caminho } = dataOf(await exportarSelado(id, null))
  expect(caminho).toBe(join(paths.workspaceDir(), 'pre-registro', `${id}.plano-selado.json`))
  expect(dataOf(await verificarArquivoSelado(caminho))).toMatchObject({ ok: true, emendas: 3, quebra: null })

  // A file that is there keeps its mode, and a link stays one.
  const copy = join(paths.workspaceDir(), 'plano.json')
  const link = join(paths.workspaceDir(), 'atalho.json')
  writeFileSync(copy, '', { mode: 0o600 })
  writeFileSync(`${copy}.tmp`, 'de outra pessoa')
  symlinkSync(copy, link)
  dataOf(await exportarSelado(id, link))
  expect(readFileSync(copy, 'utf8')).toBe(readFileSync(caminho, 'utf8'))
  expect([lstatSync(link).isSymbolicLink(), statSync(copy).mode & 0o777]).toEqual([true, 0o600])
  expect(readFileSync(`${copy}.tmp`, 'utf8')).toBe('de outra pessoa')

  const change = (edit: (document: SealedPlanDocument) => void) => {
    const document = JSON.parse(readFileSync(caminho, 'utf8'))
    edit(document)
    return conferirDocumento(document).quebra
  }
  const cases: [Parameters<typeof change>[0], unknown][] = [
    [(plan) => (plan.conteudo.hipoteses[0]!.texto += '.'), { onde: 'plano', indice: 0, tipo: 'conteudo' }],
    [
      (plan) => (plan.selo.seladoEm = plan.criadoEm.replace(/^..../, '2020')),
      { onde: 'plano', tipo: 'conteudo' },
    ],
    [(plan) => (plan.emendas[1]!.alteracoes[0]!.de = 'x'), { onde: 'emenda', indice: 2, tipo: 'conteudo' }],
    [(plan) => (plan.emendas[1]!.indice = 3), { onde: 'emenda', indice: 2, tipo: 'conteudo' }],
    [(plan) => (plan.emendas[1]!.selo.encadeadoDe = 'x'), { onde: 'emenda', indice: 2, tipo: 'corrente' }],
    [(plan) => plan.emendas.shift(), { onde: 'emenda', indice: 2, tipo: 'corrente' }],
    [
      (plan) => (plan.emendas[1]!.criadaEm = '2020-01-01T00:00:00.000Z'),
      { onde: 'emenda', indice: 2, encontrado: '2020-01-01T00:00:00.000Z' },
    ],
    [(plan) => (plan.emendas[2]!.selo = {} as never), { onde: 'emenda', indice: 3, esperado: '' }],
  ]
  for (const [edit, quebra] of cases) expect(change(edit)).toMatchObject(quebra as object)

  writeFileSync(caminho, '{"formato":"outro"}')
  expect(await codeOf(verificarArquivoSelado(caminho))).toBe('FORMATO_DESCONHECIDO')
  expect(await codeOf(verificarArquivoSelado(`${caminho}.x`))).toBe('ARQUIVO_ILEGIVEL')
  expect(await codeOf(exportarSelado((await saved(CONTENT, '../x')).id, null))).toBe('NAO_SELADO')
  dataOf(await selar('../x'))
  expect(await codeOf(exportarSelado('../x', null))).toBe('DESTINO_INVALIDO')
})

test('each result is labelled with the first reason that holds', async () => {
  const draft = await saved(CONTENT, 'rascunho')
  const id = await sealed()
  const planned = { ajuste: 'idade', limiar: 3, alfa: 0.05 }
  dataOf(
    await amended(id, {
      hipoteses: [
        ...obterPlano(id)!.conteudo.hipoteses,
        { ...obterPlano(id)!.conteudo.hipoteses[0]!, id: 'h3' },
      ],
    }),
  )
  const before = new Date(Date.parse(obterPlano(id)!.selo!.seladoEm) - 1).toISOString()
  const cases = [
    [draft.id, { hipotese: 'h1' }, 'nao_selado'],
    [id, { desfecho: 'memoria' }, 'nao_previsto'],
    [id, { desfecho: 'espessura', executadaEm: before }, 'declarada_exploratoria'],
    [id, { hipotese: 'h3', executadaEm: before }, 'registrada_depois'],
    [id, { desfecho: 'volume', especificacao: { ...planned, limiar: '3' } }, 'outra_especificacao'],
    [id, { desfecho: 'volume', especificacao: { ...planned, alfa: 0.1 } }, 'outra_especificacao'],
    [id, { desfecho: 'volume', scriptId: 'outra' }, 'outra_especificacao'],
    [id, { hipotese: 'h1', desfecho: 'espessura' }, 'nao_previsto'],
    [
      id,
      { desfecho: 'volume', especificacao: { ...planned, cor: 'azul' }, scriptId: 'analise' },
      'confirmatoria',
    ],
    [id, { desfecho: 'volume', especificacao: planned, executadaEm: '2999-01-01' }, 'confirmatoria'],
    [id, { desfecho: 'volume' }, 'confirmatoria'],
  ] as const
  for (const [plan, target, motivo] of cases) {
    expect(dataOf(await rotular(plan, target))).toMatchObject({
      motivo,
      frase: expect.stringMatching(/^\S.+\.$/),
    })
  }

  const run = { batchId: 'b', scriptId: 'analise', desfecho: 'volume', iniciadaEm: '03/04/2026' }
  dataOf(await registrarExecucao(id, run))
  dataOf(await registrarExecucao(id, { ...run, especificacao: planned }))
  const report = dataOf(await blocoDeRelatorio(id, undefined))
  expect(report).toMatchObject({ confirmatorios: 1, exploratorios: 0, linhas: [{ especificacao: planned }] })
  expect(report.paragrafos).toHaveLength(3)

  // Choices that are fixed once their result is known confirm nothing.
  const chosen = { ajuste: 'todas', limiar: 2 }
  const multiverso = { ...obterPlano(id)!.conteudo.multiverso!, confirmatoria: chosen }
  vi.setSystemTime('2998-01-01')
  dataOf(await amended(id, { multiverso }))
  vi.useRealTimers()
  for (const [executadaEm, motivo] of [
    ['2997-01-01', 'outra_especificacao'],
    ['2999-01-01', 'confirmatoria'],
  ]) {
    const target = { desfecho: 'volume', especificacao: chosen, executadaEm }
    expect(dataOf(await rotular(id, target)).motivo).toBe(motivo)
  }

  // Neither does an outcome that is put in the other's place afterwards, or put back there.
  const desfechos = obterPlano(id)!.conteudo.desfechos
  vi.setSystemTime('2999-01-01')
  dataOf(await amended(id, { desfechos: [{ ...desfechos[0]!, nome: 'Espessura cortical' }, desfechos[1]!] }))
  const about = async (executadaEm: string) =>
    dataOf(await rotular(id, { hipotese: 'h1', executadaEm })).motivo
  expect([await about('2998-06-01'), await about('2999-06-01')]).toEqual([
    'registrada_depois',
    'confirmatoria',
  ])
  vi.setSystemTime('3000-01-01')
  dataOf(await amended(id, { desfechos }))
  vi.useRealTimers()
  expect(await Promise.all(['2998-06-01', '2999-06-01', '3000-06-01'].map(about))).toEqual([
    'confirmatoria',
    'registrada_depois',
    'confirmatoria',
  ])

  // Somebody edits the store itself.
  obterPlano(id)!.conteudo.hipoteses[0]!.texto = 'Outra'
  expect(dataOf(await rotular(id, { hipotese: 'h1' })).motivo).toBe('selo_quebrado')
  expect(await codeOf(amended(id, { notas: 'x' }))).toBe('SELO_QUEBRADO')
})

test('of a batch its own record tells when it ran and with which parameters', async () => {
  const card = (alfa: number) =>
    `#' id: analise\n#' title: Análise\n#' category: preparacao\n#' param: alfa | Alfa | number | ${alfa} | min=0\n`
  const id = await sealed()
  const { seladoEm } = obterPlano(id)!.selo!
  const told = {
    scriptId: 'analise',
    desfecho: 'volume',
    iniciadaEm: '2999-01-01',
    especificacao: { ajuste: 'idade', limiar: 3 },
  }
  const cases = [
    // The card's default counts for what a batch leaves out.
    [{ ajuste: 'idade', limiar: 3 }, 0.05, '2998-01-01', 'confirmatoria'],
    [{ ajuste: 'idade', limiar: 3 }, 0.1, '2998-01-01', 'outra_especificacao'],
    [{ ajuste: 'idade', limiar: 2 }, 0.05, '2998-01-01', 'outra_especificacao'],
    [
      { ajuste: 'idade', limiar: 3 },
      0.05,
      new Date(Date.parse(seladoEm) - 1).toISOString(),
      'registrada_depois',
    ],
  ] as const
  mkdirSync(paths.scriptsUserDir(), { recursive: true })
  for (const [i, [params, alfa, criadoEm, motivo]] of cases.entries()) {
    writeFileSync(join(paths.scriptsUserDir(), 'analise.R'), card(alfa))
    const batchId = `b${i}`
    gravarLote({
      id: batchId,
      cohortId: 'c',
      cohortNome: 'c',
      scriptId: 'analise',
      scriptTitulo: 'A',
      criadoEm,
      estado: 'concluido',
      itens: [],
      params,
    })
    dataOf(await registrarExecucao(id, { ...told, batchId }))
    const { linhas } = dataOf(await blocoDeRelatorio(id, undefined))
    expect(linhas.at(-1)!.rotulo.motivo).toBe(motivo)
  }

  // One that found its results ready, by the card as it was then.
  const ran = newRecord({
    id: 'j',
    scriptId: 'analise',
    scriptTitle: 'A',
    label: 'A',
    inputFiles: [],
    jobDir: jobDirFor('j'),
  })
  mkdirSync(ran.jobDir, { recursive: true })
  writeFileSync(join(ran.jobDir, 'script.R'), card(0.05))
  for (const [startedAt, motivo] of [
    ['2998-01-01T00:00:00.000Z', 'confirmatoria'],
    ['2020-01-01T00:00:00.000Z', 'registrada_depois'],
  ] as const) {
    writeFileSync(join(paths.scriptsUserDir(), 'analise.R'), card(0.2))
    saveJob({ ...ran, startedAt, state: 'succeeded' })
    const item = { participanteId: 'p', sessaoId: null, jobId: 'j', estado: 'pulado' } as const
    gravarLote({ ...obterLote('b0')!, itens: [item] })
    dataOf(await registrarExecucao(id, { ...told, batchId: 'b0' }))
    const { linhas } = dataOf(await blocoDeRelatorio(id, undefined))
    expect(linhas.at(-1)!.rotulo.motivo).toBe(motivo)
  }
})

test('the multiverse becomes a step of a protocol', async () => {
  const { id, conteudo } = await saved()
  expect(indiceDaConfirmatoria(conteudo.multiverso)).toBe(4)
  expect(dataOf(await passoDeProtocolo(id))).toEqual({
    scriptId: 'analise',
    params: { alfa: 0.05 },
    mapeamento: { T1w: 'imagem' },
    rotulo: 'Volume do hipocampo',
    grade: { ajuste: ['nenhum', 'idade', 'todas'], limiar: [2, 3] },
  })
  const eixos = ['a', 'b', 'c'].map((nome) => ({ nome, valores: [1, 2, 3, 4, 5, 6, 7, 8, 9] }))
  const large = await saved({ ...CONTENT, multiverso: { scriptId: 's', eixos } })
  expect(await codeOf(passoDeProtocolo(large.id))).toBe('MULTIVERSO_GRANDE')
})

test('what cannot be stored is not answered as done, and a store that cannot be read stays', async () => {
  const { id } = await saved()
  const file = join(paths.userDataDir(), 'pre-registros.json')
  mkdirSync(`${file}.tmp`) // the temporary file can't be written
  for (const change of [selar, removerPlano]) expect(await codeOf(change(id))).toBe('FALHA_AO_GRAVAR')
  expect(obterPlano(id)).toMatchObject({ estado: 'rascunho' })

  const userData = paths.userDataDir()
  writeFileSync(file, '{')
  useHost(createFakeHost({ folders: { userData } }))
  expect(await codeOf(salvarRascunho({ projectId: 'p1', conteudo: CONTENT }))).toBe('ARQUIVO_ILEGIVEL')
  expect(readFileSync(file, 'utf8')).toBe('{')
})

test('only unmistakable dates are taken', () => {
  const cases = [
    ['2026-04-03', '2026-04-03T00:00:00.000Z'],
    ['2026-04-03T10:00:00+02:00', '2026-04-03T08:00:00.000Z'],
    ['2026-02-30', null],
    ['03/04/2026', null],
    [20260403, null],
  ]
  for (const [given, instant] of cases) expect(dataValida(given)).toBe(instant)
})
