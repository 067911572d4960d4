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
  write(
    'clinica.csv',
    latin(
      'nome;idade;região;nota\r\n"Silva; Ana";34;"Sul; São Paulo";1,5\r\nJosé;;"Sul; São Paulo";NA\r\nRui;40;"Sul; São Paulo";2\r\nEva;40;N;2\r\n',
    ),
  )
  write('medidas.txt', '1,2,3\n4,5,6\n')
  const context = await scan()
  expect(context).toMatchObject({ nivel: 'estrutura', folderPath: folder, amostrado: true })
  expect(context.bids).toEqual({ subjects: 1, sessions: 1, modalities: ['eeg'] })
  expect(context.colunas).toEqual({ 'clinica.csv': ['nome', 'idade', 'região', 'nota'] })
  expect(context).not.toHaveProperty('tabelas')
  expect(Object.fromEntries(context.files.map(({ relPath, resumo }) => [relPath, resumo]))).toEqual({
    'clinica.csv': '4 colunas · 4 linhas',
    'lh.white': undefined,
    'medidas.txt': undefined,
    'sub-01/ses-1/eeg/sub-01_ses-1_eeg.json': '2 chaves no nível raiz',
  })

  const { tabelas } = await scan('completo')
  expect(tabelas).toEqual([
    {
      relPath: 'clinica.csv',
      linhas: 4,
      colunas: [
        // One name is enough for the check of what leaves.
        { nome: 'nome', tipo: 'fator', niveis: ['Silva; Ana'], ausentes: 0 },
        { nome: 'idade', tipo: 'numero', faixa: { min: 34, max: 40 }, niveis: ['34', '40'], ausentes: 1 },
        { nome: 'região', tipo: 'fator', niveis: ['N', 'Sul; São Paulo'], ausentes: 0 },
        { nome: 'nota', tipo: 'numero', faixa: { min: 1.5, max: 2 }, niveis: ['1,5', '2'], ausentes: 1 },
      ],
      amostra: [
        'nome;idade;região;nota',
        '…;34;"Sul; São Paulo";1,5',
        '…;;"Sul; São Paulo";NA',
        '…;40;"Sul; São Paulo";2',
        '…;40;N;2',
      ],
    },
  ])
})

test('what may tell who somebody is stays here, and so do all values of theirs', async () => {
  write(
    'casos.csv',
    'paciente;Vacina até 01/03/2021?;turno;notas\nP1;1;A;dormiu\nP2;0;A;avisar Yorrana\nP3;0;B;\nP4;0;B;\n',
  )
  const context = await scan('completo')
  expect(context.files[0]!.resumo).toContain('1 nome de coluna não foi enviado')
  const { colunas, amostra } = context.tabelas![0]!
  expect(colunas).toEqual([
    { nome: 'paciente', tipo: 'fator', ausentes: 0 },
    { nome: 'coluna 2 (título não enviado)', tipo: 'numero', ausentes: 0 },
    { nome: 'turno', tipo: 'fator', niveis: ['A', 'B'], ausentes: 0 },
    { nome: 'notas', tipo: 'fator', ausentes: 2 },
  ])
  expect(amostra).toEqual(['paciente;…;turno;notas', '…;…;A;…', '…;…;A;…', '…;…;B;', '…;…;B;'])
})

test('code that is written for the levels has to know that there are more', async () => {
  write('turnos.csv', 'turno;Rh\nA;+\nB;-\nMason;+\nA;-\n')
  const { tabelas } = await scan('completo')
  expect(tabelas![0]!.colunas.map(({ niveis }) => niveis)).toEqual([
    ['A', 'B', '…'],
    ['-', '+'],
  ])
})

test('a list of people is refused, and it is said where it is', async () => {
  write('pessoas.csv', 'paciente;idade\nJussara Prado;34\nOtávio Lins;40\n')
  const contexto = await scan('completo')
  const refused = await generate({ prompt: 'Média', destino: 'playground', contexto })
  expect(refused).toMatchObject({ ok: false, code: 'identificador-encontrado' })
  expect((refused as { error: string }).error).toContain('pessoas.csv, coluna “paciente”: coluna que')
})

test('of file names only words leave that our texts or the headings use', async () => {
  const names = {
    'Ana.Souza/exame.csv': '‹N›.‹N›/exame.csv',
    'sub-Yorrana/sub-Yorrana_2.csv': 'sub-‹N›/sub-‹N›_2.csv',
    'sub-01/sub-01_WAIS_idade.csv': 'sub-01/sub-01_WAIS_idade.csv',
    'Beck_pre.csv': 'Beck_pre.csv',
    'N_Pettigrew_eeg.csv': 'N_‹N›_eeg.csv',
    'ymartins.xlsx': '‹N›.xlsx',
    'laudo Souza2.csv': 'laudo ‹N›2.csv',
    '48213_T1_scan.csv': '‹N›_T1_scan.csv',
    'ECG 91 2345-6789.csv': 'ECG ‹N›.csv',
    // A recording's day, and a child's birth.
    'ECG_2024-01-05.csv': 'ECG_2024-01-05.csv',
    'Xqrzo 12-03-2019.csv': '‹N› ‹N›.csv',
  }
  for (const name of Object.keys(names)) write(name, 'paciente;Beck\nJussara Prado;34\nOtávio Lins;40\n')
  folder = join(folder, 'Ana.Souza')
  expect((await scan()).folderPath).toMatch(/estudo.‹1›\.‹2›$/)
  folder = dirname(folder)
  const contexto = await scan('completo')
  const told = contexto.files.map(({ relPath }) => relPath.replace(/‹\d+›/g, '‹N›'))
  expect(told.sort()).toEqual(Object.values(names).sort())
  const refused = await generate({ prompt: 'Média', destino: 'playground', contexto })
  expect((refused as { error: string }).error).toContain('48213_T1_scan.csv')
})

test('titles above the headings, remarks beside the last column and long headings stay here', async () => {
  const consent = `Aceito participar desta pesquisa. ${'As respostas são anônimas. '.repeat(7)}Dúvidas: Jussara Prado`
  write('exame.csv', 'Paciente: Jussara Prado;;\nhora;FC;SpO2\n1;70;97\n2;72;98\n')
  write('formulario.csv', `${consent},idade\nSim,20\nSim,22\n`)
  write('notas.csv', 'dia;FC\n1;70\n2;72;avisar Jussara Prado\n3;71\n')
  const { tabelas } = await scan('completo')
  expect(tabelas!.map(({ amostra }) => amostra)).toEqual([
    ['hora;FC;SpO2', '1;70;97', '2;72;98'],
    [`${consent.slice(0, 120)},idade`, 'Sim,20', 'Sim,22'],
    ['dia;FC', '1;70', '2;72', '3;71'],
  ])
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
  write('Souza.txt', '')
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

  // What comes back calls the files that a request tells by a number as the person does, and so goes out again.
  const { relPath } = (await scan()).files.find(({ relPath }) => relPath.endsWith('.txt'))!
  const told = { code: `readLines("${relPath}")`, explicacao: `Lê ${relPath}.` }
  portal.answer('/assistente/gerar', [200, { ...reply, ...told }])
  const codigoAtual = 'readLines("Souza.txt")'
  expect(await request('estrutura', { codigoAtual, prompt: 'Leia Souza.txt: teste de souza' })).toMatchObject(
    {
      data: { code: codigoAtual, explicacao: 'Lê Souza.txt.' },
    },
  )
  expect(sent().pop()!.body).toMatchObject({
    codigo_atual: told.code,
    prompt: `Leia ${relPath}: teste de souza (${relPath.slice(0, -4)})`,
  })
  // So it does when the folder is forgotten.
  await request('estrutura', { codigoAtual, contexto: null })
  expect(sent().pop()!.body).toMatchObject({
    codigo_atual: expect.stringMatching(/^readLines\("‹\d›.txt"\)$/),
  })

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
  expect(sent()).toHaveLength(4)

  expect(await codeOf(request('estrutura', { prompt: 'CPF 529.982.247-25' }))).toBe(
    'identificador-encontrado',
  )
  expect(sent()).toHaveLength(4)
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
