import { copyFileSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { createFakeHost, type FakeHost } from '../../host/fake'
import type { AssistantContext, AssistantRequest } from '../../shared/assistant'
import type { IpcResult } from '../../shared/result'
import { dataOf, paths, updateSettings, useHost } from '../app'
import { login } from '../portal'
import { type ScriptedPortal, scriptedPortal } from '../portal/scripted-portal'
import { generate, scanFolder, status } from '.'
import { encolherAteCaber } from './shrink'

const examples = resolve(import.meta.dirname, '../../examples')
let host: FakeHost
let folder: string
let portal: ScriptedPortal

beforeAll(async () => {
  portal = await scriptedPortal()
})
afterAll(() => portal.close())
beforeEach(() => {
  host = createFakeHost()
  useHost(host)
  folder = join(paths.workspaceDir(), 'estudo')
})

function write(name: string, content: string | Uint8Array): void {
  const path = join(folder, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

const scan = async (level: AssistantContext['nivel'] = 'estrutura') => {
  updateSettings({ assistantContextLevel: level })
  return dataOf(await scanFolder(folder))
}
const codeOf = async (answer: Promise<IpcResult<unknown>>) => ((await answer) as { code?: string }).code
const latin = (text: string) => Buffer.from(text, 'latin1')

test('a folder is described by its files, tables and BIDS names', async () => {
  write('.oculto/a.txt', 'x')
  write('sub-01/ses-1/eeg/sub-01_ses-1_eeg.json', '{"a":1,"b":2}')
  write('sub-02/ses-1/anat/a..b.txt', 'x')
  copyFileSync(join(examples, 'formatos/lh.white'), join(folder, 'lh.white'))
  // As Excel saves it in Brazil.
  write('clinica.csv', latin('nome;idade;região;nota\r\n"Silva; Ana";34;São Paulo;1,5\r\nJosé;;Rio;NA\r\n'))
  write('medidas.txt', '1,2,3\n4,5,6\n')
  const context = await scan()
  expect(context).toMatchObject({ nivel: 'estrutura', folderPath: folder, amostrado: true })
  expect(context.bids).toEqual({ subjects: 1, sessions: 1, modalities: ['eeg'] })
  expect(context.colunas).toEqual({ 'clinica.csv': ['nome', 'idade', 'região', 'nota'] })
  expect(context).not.toHaveProperty('tabelas')
  expect(Object.fromEntries(context.files.map(({ relPath, resumo }) => [relPath, resumo]))).toEqual({
    'clinica.csv': '4 colunas · 2 linhas',
    'lh.white': undefined,
    'medidas.txt': undefined,
    'sub-01/ses-1/eeg/sub-01_ses-1_eeg.json': '2 chaves no nível raiz',
  })

  const { tabelas } = await scan('completo')
  expect(tabelas).toEqual([
    {
      relPath: 'clinica.csv',
      linhas: 2,
      colunas: [
        { nome: 'nome', tipo: 'fator', niveis: ['José', 'Silva; Ana'], ausentes: 0 },
        { nome: 'idade', tipo: 'numero', faixa: { min: 34, max: 34 }, niveis: ['34'], ausentes: 1 },
        { nome: 'região', tipo: 'fator', niveis: ['Rio', 'São Paulo'], ausentes: 0 },
        { nome: 'nota', tipo: 'numero', faixa: { min: 1.5, max: 1.5 }, niveis: ['1,5'], ausentes: 1 },
      ],
      amostra: ['nome;idade;região;nota', '"Silva; Ana";34;São Paulo;1,5', 'José;;Rio;NA'],
    },
  ])
})

test('nothing is told of what stands below a heading that stays here, nor who is named elsewhere in the table', async () => {
  write('a.csv', 'dia;Yorrana Prado;turno\n1;2;manhã\n2;3;tarde\n')
  write('b.csv', 'dia;Yorrana Prado;maior;carteira\n1;2;Yorrana Prado;K11\n2;3;Uéslei Wolff;K12\n')
  const context = await scan('completo')
  expect(context.files[0]!.resumo).toContain('1 nome de coluna não foi enviado')
  const withheld = { nome: 'coluna 2 (título não enviado)', tipo: 'numero', ausentes: 0 }
  const dia = { nome: 'dia', tipo: 'numero', faixa: { min: 1, max: 2 }, ausentes: 0 }
  expect(context.tabelas!.map(({ colunas }) => colunas)).toEqual([
    [
      { ...dia, niveis: ['1', '2'] },
      withheld,
      { nome: 'turno', tipo: 'fator', niveis: ['manhã', 'tarde'], ausentes: 0 },
    ],
    [
      dia,
      withheld,
      { nome: 'maior', tipo: 'fator', ausentes: 0 },
      { nome: 'carteira', tipo: 'fator', ausentes: 0 },
    ],
  ])
  expect(context.tabelas!.map(({ amostra }) => amostra)).toEqual([
    ['dia;…;turno', '1;…;manhã', '2;…;tarde'],
    undefined,
  ])
})

test('below a heading that asks who somebody is, codes and animals stay here without a word, and names are refused', async () => {
  write('bichos.csv', 'nome;sono\nOnça;10\nTatu;17\n')
  write('escolas.csv', 'escola;alunos\nColégio Joaquim Prado;90\nDom Hélder;80\n')
  write(
    'casos.csv',
    'paciente;aparelho;notas\nP001;Skyra;dormiu\nP002;Vida;avisar Yorrana\nP003;Vida;\nP004;Skyra;saiu\n',
  )
  write('moradas.csv', 'residência;idade\nRua da Aurora, 120;34\nRua Direita, 45;40\n')
  write('turnos.csv', 'turno;Rh\nA;+\nB;-\nMason;+\nA;-\n')
  const told = { tipo: 'fator', ausentes: 0 }
  const { tabelas } = await scan('completo')
  expect(tabelas!.map(({ colunas, amostra }) => [...colunas, amostra])).toEqual([
    [
      { nome: 'nome', ...told },
      expect.objectContaining({ niveis: ['10', '17'] }),
      ['nome;sono', '…;10', '…;17'],
    ],
    [
      { nome: 'paciente', ...told },
      { nome: 'aparelho', ...told, niveis: ['Skyra', 'Vida'] },
      { nome: 'notas', ...told, ausentes: 1 },
      ['paciente;aparelho;notas', '…;Skyra;…', '…;Vida;…', '…;Vida;', '…;Skyra;…'],
    ],
    [
      { nome: 'escola', ...told },
      expect.objectContaining({ niveis: ['80', '90'] }),
      ['escola;alunos', '…;90', '…;80'],
    ],
    [
      { nome: 'residência', ...told },
      expect.objectContaining({ niveis: ['34', '40'] }),
      ['residência;idade', '…;34', '…;40'],
    ],
    // Code that is written for the levels has to know that there are more.
    [
      { nome: 'turno', ...told, niveis: ['A', 'B', '…'] },
      { nome: 'Rh', ...told, niveis: ['-', '+'] },
      ['turno;Rh', 'A;+', 'B;-', '…;+', 'A;-'],
    ],
  ])
  write('pessoas.csv', 'caso;idade\nJussara Prado;34\nOtávio Lins;40\n')
  const contexto = await scan('completo')
  const refused = await generate({ prompt: 'Média', destino: 'playground', contexto })
  expect(refused).toMatchObject({ ok: false, code: 'identificador-encontrado' })
  expect((refused as { error: string }).error).toContain('pessoas.csv, coluna “caso”: coluna que')
})

test('a title above the headings stays here, and so do remarks below none', async () => {
  write('exame.csv', 'Paciente: Jussara Prado;;\nhora;FC;SpO2\n1;70;97\n2;72;98\n')
  write('notas.csv', 'dia;FC\n1;70\n2;72;avisar Jussara Prado\n3;71\n')
  const { tabelas } = await scan('completo')
  expect(tabelas!.map(({ amostra }) => amostra)).toEqual([
    ['hora;FC;SpO2', '1;70;97', '2;72;98'],
    ['dia;FC', '1;70', '2;72;…', '3;71'],
  ])
})

test('of a heading no more leaves than was looked at, and nothing of a file as it is written', async () => {
  const consent = `Aceito participar desta pesquisa. ${'As respostas são anônimas. '.repeat(7)}Dúvidas: Jussara Prado`
  write('formulario.csv', `${consent},idade\nSim,20\nSim,22\n`)
  write('antigo.csv', 'dia;FC\r1;70\r2;72\r3;71\r4;70\r5;72\r6;72;avisar Jussara Prado\r')
  write('linhas.csv', 'id|grupo|resp\n1|A|Ackermann\n2|B|Dittrich\n3|B|Lengauer\n')
  const { tabelas } = await scan('completo')
  expect(tabelas!.map(({ amostra }) => amostra)).toEqual([
    ['dia;FC', '1;70', '2;72', '3;71', '4;70', '5;72'],
    [`${consent.slice(0, 120)},idade`, 'Sim,20', 'Sim,22'],
    ['id|grupo|resp', '…', '…', '…'],
  ])
})

test('numbers of somebody stay here also where they stand too far to the right to be described', async () => {
  const line = (...last: string[]) => [...Array.from({ length: 60 }, (_, i) => `${i}`), ...last].join(';')
  const headings = line('prontuário', 'peso').replace(/\d+/g, 'v$&')
  write('larga.csv', [headings, line('480731', '70'), line('481462', '80')].join('\r\n'))
  const { tabelas } = await scan('completo')
  expect(tabelas![0]!.amostra).toEqual([headings, line('…', '70'), line('…', '80')])
})

test('the reason for telling no headings is the true one', async () => {
  write('lista.csv', 'Jussara Prado;34\nOtávio Lins;40\nAna Lima;41\n')
  write('numeros.csv', '1,2,3\n4,5,6\n')
  const { files } = await scan()
  expect(files.map(({ resumo }) => resumo)).toEqual([
    expect.stringContaining('a primeira linha não foi enviada, porque pode dizer quem é alguém'),
    expect.stringContaining('sem linha de cabeçalho'),
  ])
})

test('volumes and recordings are described by their heads', async () => {
  mkdirSync(folder, { recursive: true })
  for (const name of ['estimulos.edf', 'difusao.nii.gz'])
    copyFileSync(join(examples, name), join(folder, name))
  const summaries = async (level: AssistantContext['nivel']) =>
    Object.fromEntries((await scan(level)).files.map(({ relPath, resumo }) => [relPath, resumo]))
  expect(await summaries('estrutura')).toMatchInlineSnapshot(`
    {
      "difusao.nii.gz": "27×27×19 voxels · 2.5×2.5×2.5 mm · 64 volumes · int16",
      "estimulos.edf": "21 canais · 200 Hz · 90 s · edf",
    }
  `)
  expect((await summaries('completo'))['difusao.nii.gz']).toMatch(
    /orientação \w{3} · afim \[.*; .*; .*\] · qform \d/,
  )
})

test('like tables are told once, and long ones in part', async () => {
  const table = (rows: number) => `a,b\n${'1,x\n'.repeat(rows)}`
  for (const rows of [10, 20, 30]) write(`${rows}.csv`, table(rows))
  write('larga.tsv', `${Array.from({ length: 61 }, () => 'c').join('\t')}\n${'1\t'.repeat(60)}1\n`)
  write('longa.csv', `n\n${'1234567\n'.repeat(600_000)}`)
  write('uma-linha.csv', 'a,'.repeat(2_500_000))
  const { tabelas, colunas, files } = await scan('completo')
  expect(tabelas!.map(({ relPath, linhas }) => [relPath, linhas])).toEqual([
    ['10.csv (e mais 2 com as mesmas colunas)', 60],
    ['larga.tsv', 1],
    ['longa.csv', null],
  ])
  expect(files.find(({ relPath }) => relPath === 'uma-linha.csv')).not.toHaveProperty('resumo')
  expect(colunas!['larga.tsv']).toHaveLength(60)
  expect(files.find(({ relPath }) => relPath === 'larga.tsv')!.resumo).toContain('nomes das 60 primeiras')
  expect(tabelas![2]!.colunas[0]).not.toHaveProperty('ausentes')
})

test('only folders of the application and its projects are read', async () => {
  write('a.txt', 'x')
  const outside = join(paths.userDataDir(), 'outside')
  mkdirSync(join(folder, 'vazia'), { recursive: true })
  mkdirSync(outside)
  symlinkSync(outside, join(folder, 'link'))
  const cases = [
    [outside, 'path-forbidden'],
    [join(folder, 'link'), 'path-forbidden'],
    [join(folder, 'a.txt'), 'not-a-directory'],
    [join(folder, 'b'), 'not-found'],
    [join(folder, 'vazia'), 'empty-folder'],
  ]
  for (const [path, code] of cases) expect(await codeOf(scanFolder(path!))).toBe(code)
})

test('a context that is too large loses its values first, and its files never', () => {
  const files = [{ relPath: 'a.csv', kind: 'table' as const, sizeBytes: 1 }]
  const colunas = [{ nome: 'a', tipo: 'fator' as const, niveis: ['x'.repeat(480_000)] }]
  const tabelas = [{ relPath: 'a.csv', linhas: 1, colunas, amostra: ['1'] }]
  const context = {
    nivel: 'completo' as const,
    folderPath: '/a',
    fileCount: 1,
    files,
    bids: null,
    amostrado: false,
  }
  expect(encolherAteCaber({ ...context, tabelas })).toEqual({
    ...context,
    amostrado: true,
    tabelas: [{ relPath: 'a.csv', linhas: 1, colunas: [{ nome: 'a', tipo: 'fator' }], amostra: ['1'] }],
  })
  const names = { 'a.csv': ['x'.repeat(480_000)] }
  expect(encolherAteCaber({ ...context, tabelas, colunas: names })).toEqual({ ...context, amostrado: true })
})

test('what a request carries, and only after the person has agreed to values of the data', async () => {
  updateSettings({ portalUrl: portal.address })
  portal.answer('/auth/login', [200, { token: 't'.repeat(20), user: { id: 1, email: 'a@b.org' } }])
  dataOf(await login('a@b.org', 'senha-segura', false))
  portal.answer('/assistente/status', [200, { available: 'yes', provider: 'p'.repeat(100), reason: ' ' }])
  expect(dataOf(await status())).toEqual({ available: false, provider: 'p'.repeat(80), model: null })

  write('dados.csv', 'idade\n34\n')
  const request = async (level: AssistantContext['nivel'], more: Partial<AssistantRequest> = {}) =>
    generate({ prompt: 'Média', destino: 'playground', contexto: await scan(level), ...more })
  const sent = () => portal.received.filter(({ call }) => call === 'POST /assistente/gerar')
  const reply = { code: 'mean(x)', titulo: ' Média ', pacotes: ['stats', 5], provider: 'P', extra: 1 }
  portal.answer('/assistente/gerar', [200, reply])
  expect(await request('estrutura', { codigoAtual: ' \n' })).toEqual({
    ok: true,
    data: { code: 'mean(x)', titulo: 'Média', pacotes: ['stats'], avisos: [], provider: 'P', model: '' },
  })
  expect(sent()).toMatchObject([
    { headers: { authorization: `Bearer ${'t'.repeat(20)}` }, body: { contexto: { folderPath: 'estudo' } } },
  ])
  expect(Object.keys(sent()[0]!.body as object)).toEqual(['prompt', 'destino', 'contexto'])

  // The person cancels, agrees, and is asked again the next time.
  const answers = [0, 1, 0]
  const asked: string[] = []
  host.messageBox = async (_, { detail }) => {
    asked.push(detail!)
    return answers.shift()!
  }
  const codes = []
  for (let i = 0; i < 3; i++) codes.push((await request('completo')) as { ok: boolean; code?: string })
  expect(codes.map(({ ok, code }) => code ?? ok)).toEqual([
    'envio-nao-confirmado',
    true,
    'envio-nao-confirmado',
  ])
  expect(asked[0]).toContain('primeiras linhas de 1 tabela(s), com “…” no lugar de textos livres: 2')
  expect(sent()).toHaveLength(2)

  expect(await codeOf(request('estrutura', { prompt: 'CPF 529.982.247-25' }))).toBe(
    'identificador-encontrado',
  )
  expect(sent()).toHaveLength(2)
  const failures = [
    [[200, { code: ' ' }], 'invalid-response'],
    [[200, 'nonsense'], 'invalid-response'],
    [[404], 'http-404'],
  ] as const
  for (const [answer, code] of failures) {
    portal.answer('/assistente/gerar', answer as never)
    expect(await codeOf(request('estrutura'))).toBe(code)
  }
})
