import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '../app'
import { cellsThatStay } from './cells'
import { confirmacoes, consumirConfirmacao, digestoDoEnvio } from './confirmations'
import { identifiesPeople } from './headings'
import { descreverAchados, varrerEnvioDoAssistente, varrerSaida, varrerTexto } from './outgoing'
import { disguise, oneOf, personOf } from './people'
import { lerPerfil, PERFIL } from './profile'
import { pseudonimoDe } from './pseudonyms'

let userData: string
let file: string
const start = () => useHost(createFakeHost({ folders: { userData } }))

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'privacy-'))
  file = join(userData, 'desidentificacao.json')
  start()
})

const SEED = Buffer.from(Uint8Array.from({ length: 32 }, (_, i) => i)).toString('hex')
const withSeed = (semente: string, participantes = {}) =>
  writeFileSync(file, JSON.stringify({ estudos: { lobo: { semente, participantes } } }))

describe('pseudonyms', () => {
  test('follow from the seed, whatever the letter case, and differ between studies', () => {
    withSeed(SEED)
    // Worked out with Python's hmac: datasets that are out already rely on them.
    const expected = { origem: 'SUBJ01', pseudonimo: 'LMC-8DVKPYB3', deslocamentoDias: -1551 }
    expect(pseudonimoDe('lobo', ' SUBJ01 ')).toMatchObject(expected)
    start()
    expect(pseudonimoDe('lobo', 'subj01', 'pre')).toMatchObject({ ...expected, sessoes: ['pre'] })
    expect(pseudonimoDe('outro', 'SUBJ01').pseudonimo).not.toBe(expected.pseudonimo)
    expect(statSync(file).mode & 0o777).toBe(0o600)
  })

  test('outlive a seed that is no good', () => {
    withSeed('curta', { ana: { pseudonimo: 'LMC-33333333', sessoes: [] } })
    expect(pseudonimoDe('lobo', 'Ana').pseudonimo).toBe('LMC-33333333')
  })

  test('are not given when they cannot be kept', () => {
    mkdirSync(join(`${file}.tmp`, 'x'), { recursive: true })
    expect(() => pseudonimoDe('lobo', 'SUBJ01')).toThrow(file)
    rmSync(`${file}.tmp`, { recursive: true })
    const { pseudonimo } = pseudonimoDe('lobo', 'SUBJ01')
    start()
    expect(pseudonimoDe('lobo', 'SUBJ01').pseudonimo).toBe(pseudonimo)
  })

  test('stay with those who had them before codes in their names told them apart', () => {
    const told = (name: string) => personOf({ name, number: 'AVC', birthDate: '19700105', sex: 'F' })
    const earlier = (...names: string[]) => {
      const { words, sex, ...person } = disguise(oneOf(names.map(told))!, SEED)
      return { person, sessoes: [] }
    }
    withSeed(SEED, {
      avc: { pseudonimo: 'LMC-33333333', ...earlier('AVC_S01') },
      'avc (2)': { pseudonimo: 'LMC-44444444', ...earlier('Miguel^Ana', 'Miguel Müller^Ana') },
    })
    const given = (name: string) => pseudonimoDe('lobo', 'AVC', '', told(name)).pseudonimo
    for (const name of ['Miguel^Ana', 'Müller^Ana', 'Miguel^Ana']) expect(given(name)).toBe('LMC-44444444')
    expect(given('AVC_S01')).toBe('LMC-33333333')
    expect(given('AVC_S02')).not.toBe('LMC-33333333')
    expect(given('AVC S1')).toBe('LMC-33333333')
  })

  test('a damaged file stays as it is, and nothing may leave', async () => {
    writeFileSync(file, '{"estudos": {')
    expect(() => pseudonimoDe('lobo', 'SUBJ01')).toThrow(file)
    await expect(varrerSaida('texto')).rejects.toThrow(file)
    expect(readFileSync(file, 'utf8')).toBe('{"estudos": {')
  })
})

describe('what must not leave', () => {
  test.each<[string, string | null, string?]>([
    ['CPF 529.982.247-25', 'cpf', '52•.98•.24•-25'],
    ['529.982.247-24 e 111.111.111-11', null],
    ['529982247\t25', null],
    ['x SILVA^Maria João', 'nome_dicom', 'SI•••^Ma•••'],
    ["d'Ávila-Souza^Ana", 'nome_dicom', 'Áv•••-So•••^An•'],
    ['silva^Maria, a^B, 2^A', null],
    ['nascido em 03/04/1980', 'data_nascimento'],
    ['1980-04-03 (date  of birth)', 'data_nascimento'],
    ['nascimento\n03/04/1980', null],
    [`nascimento${' '.repeat(31)}03/04/1980`, null],
    ['Prontuário nº 12345', 'prontuario'],
    ['sumrn 12345, prontuário 123', null],
    ["Patient's Birth Date = 1980", 'identificador_dicom'],
    ['(0010, 0020)', 'identificador_dicom'],
    ['patient id:', null],
  ])('%j: %s', (text, padrao, trecho) => {
    const expected = padrao ? [expect.objectContaining({ padrao, ...(trecho && { trecho }) })] : []
    expect(varrerTexto(text, 'a')).toEqual(expected)
  })

  test('listed texts and identifiers that have a pseudonym, in any letter case, but not what stands for everybody', async () => {
    writeFileSync(file, JSON.stringify({ canarios: ['Projeto Lobo', 5, 'curto'] }))
    for (const id of ['Ab-123', 'Ab-12', 'ANONYMOUS']) pseudonimoDe('lobo', id)
    expect(await varrerSaida({ a: ['anonymous ab-12 curto', 'projeto lobo AB-1234'] })).toEqual([
      { padrao: 'canario', campo: 'a[1]', trecho: 'pr••••• lo••' },
      { padrao: 'mapa', campo: 'a[1]', trecho: 'AB-12•' },
    ])
  })

  test('names of members too, and what is too deep or too much to look at', async () => {
    const deep = JSON.parse(`${'['.repeat(13)}"x"${']'.repeat(13)}`)
    const many = Array.from({ length: 200_001 }, () => 1)
    expect(await varrerSaida({ 'SOUZA^ANA': 1, deep, many, last: 'x' })).toMatchObject([
      { padrao: 'nome_dicom', campo: 'SO•••^AN•' },
      { padrao: 'nao_conferido', campo: `deep${'[0]'.repeat(12)}` },
      { padrao: 'nao_conferido', campo: 'last' },
    ])
    expect(await varrerSaida(Array(20).fill('(0010,0010)'))).toHaveLength(12)
  })

  test('columns that tell who a row is about, with values or sample rows', async () => {
    const colunas = [
      { nome: ' Nome ', niveis: ['x'] },
      { nome: 'cpf' },
      { nome: 'name recall', niveis: ['y'] },
    ]
    const found = await varrerEnvioDoAssistente({
      contexto: { tabelas: [{ colunas }, { colunas, amostra: ['1'] }] },
    })
    expect(found.map(({ campo }) => campo)).toEqual([
      'contexto.tabelas[0].colunas[0].niveis',
      'contexto.tabelas[1].colunas[0].niveis',
      'contexto.tabelas[1].amostra',
    ])
    // Whatever its heading says, and whatever "name" is said of.
    const asked = async (colunas: object[], amostra: string[]) =>
      (await varrerEnvioDoAssistente({ contexto: { tabelas: [{ colunas, amostra }] } })).length
    expect(await asked([{ nome: 'caso' }], ['caso', 'Jussara Prado', 'Otávio Lins'])).toBe(1)
    // What people write is no column of names.
    expect(await asked([{ nome: 'motivo', niveis: ['Ana veio tarde', 'ligar para Rui'] }], [])).toBe(0)
    expect(await asked([{ nome: 'motivo', niveis: ['ana souza', 'rui lima'] }], [])).toBe(1)
    for (const nome of ['município', 'Lugar de nacimiento']) {
      expect(await asked([{ nome, niveis: ['Olinda', 'Vitória'] }], [nome, 'Olinda', 'Vitória'])).toBe(0)
    }
    const channel = [{ nome: 'name', niveis: ['Cz', 'Fp1'] }, { nome: 'type' }, { nome: 'units' }]
    expect(await asked(channel, ['Cz\tEEG\tuV'])).toBe(0)
    // Codes that stay here, beside missing ones, and where the line of headings is cut before theirs.
    const animals = [{ nome: 'peso' }, { nome: 'nome "x"' }]
    expect(await asked(animals, ['peso; "nome ""x""" ', '3;…', '4;', '5;NA', '6'])).toBe(0)
    expect(await asked(animals, ['pes', '3;…', '4;…'])).toBe(0)
    expect(await asked(animals, ['pes', '3;…', '4;KX'])).toBe(1)
    expect(await asked(animals, ['peso|nome "x"', '3|KX'])).toBe(1)
    const record = (max: number) => ({ nome: 'record_id', tipo: 'numero', faixa: { min: 1, max } })
    const tabelas = [{ linhas: 30, colunas: [record(31)], amostra: ['1'] }]
    expect(await varrerEnvioDoAssistente({ contexto: { tabelas } })).toEqual([])
    // Two of the numbers stand in their range.
    const records = { contexto: { tabelas: [{ linhas: 30, colunas: [record(48213)] }] } }
    expect(await varrerEnvioDoAssistente(records)).toHaveLength(1)
    expect(descreverAchados(found.slice(2))).toBe(
      'contexto.tabelas[1].amostra: coluna que identifica pessoas (No••, cp•)',
    )
  })
})

test('headings identify people whatever stands beside the word, unless it is said of something else', () => {
  const telling = `Nome completo|E-mail|Date of birth|First name|Nº do prontuário|nomeCompleto|NOMEPACIENTE|DT_NASC|Patient’s name
    |Correo electrónico|Nombre y apellidos|ID do paciente|Celular/WhatsApp|Responsável legal|NHC|Qual é o seu nome?|Nome/Prontuário
    |Nome do acompanhante|PatientsName|Hospital number|D.N.|Patient name test|Nome no exame|Geburtsdatum|Date de naissance|患者氏名
    |Дата рождения|record_id|DoB|WhatsApp|nome1|Ф.И.О.|Geb. Datum|Digite seu e-mail|Social security number|Nombre de la madre
    |Nº celular|Contato|Código postal|Born on|Chart #|Expediente|Usuário|Pacjent|المريض`
  const plain = `tempo de nomeação|name recall|birth_weight|peso ao nascer|idade do paciente|uso de celular|file name|nome do teste
    |nome da escala|Indicator Name|expName|birth_rate|dirección de la mirada|participant_id|recording_length|mother_education|d'|id|número de lesões|redcap_event_name
    |number of hospital admissions|ano_nascimento|NAc_left|830 nm|data do registro|memória por telefone|StructName|hospital_id
    |nombre de lésions|nom de la tâche|preterm birth|phone_model|país de nascimento|contact time|${'a'.repeat(101)}`
  const wrong = (headings: string, expected: boolean) =>
    headings
      .split('|')
      .map((heading) => heading.trim())
      .filter((heading) => identifiesPeople(heading) !== expected)
  expect([...wrong(telling, true), ...wrong(plain, false)]).toEqual([])
})

test('what people write in their own words and addresses stay here, and so do categories that tell of somebody', () => {
  const stays = (nome: string, values: string) => [...cellsThatStay({ nome }, [nome], 9, values.split('|'))]
  expect(stays('queixa', 'dor|dor|veio com a rosa|dor nas costas|dor nas costas|Ana|3')).toEqual([
    'Ana',
    'veio com a rosa',
  ])
  expect(stays('queixa', 'dor|febre|tosse|K11')).toEqual([])
  expect(stays('queixa', 'dor|dor|bem|bem|Vitória')).toEqual(['Vitória'])
  expect(stays('notas', 'dor|dor|Kauã')).toEqual(['dor', 'Kauã'])
  const telling =
    "falar com Yorrana|see Dr Ashworth|联系王芳|tel 98877-1234|ligar 81988771234|call 07700 900123|636 38 54 75|a@b.pt|M. Goikoetxea|Tari's data"
  const plain = 'Usou óculos|Review in March|MS Excel|2021-03-04 10:30|2019-2020|男|なし|ذكر|beta power|Skyra'
  const again = (value: string) => stays('queixa', `${value}|${value}|x|y|z`).includes(value)
  expect(`${telling}|${plain}`.split('|').filter(again).join('|')).toBe(telling)
  // Nothing leaves of a table in which names are found, but not all first lines show them.
  const people = ['Jussara Prado', 'Otávio Lins', 'Hope Marsh']
  const left = (first: string[]) => cellsThatStay({ nome: 'caso' }, ['caso'], 90, people, first).size
  expect([left(people), left(['Hope Marsh'])]).toEqual([0, 3])
  expect(stays('turno', 'A|B|C|Vanderlei')).toEqual(['Vanderlei'])
  expect(stays('aparelho', 'Skyra|Vida|Diego|San Diego')).toEqual(['Diego'])
  expect(stays('centro', 'Porto|Braga|San Diego|casa da Maria')).toEqual(['casa da Maria'])
  for (const nome of ['turno', 'equipe']) expect(stays(nome, 'Hope|Callum|Violet')).toHaveLength(3)
  for (const nome of ['examiner', 'scored by']) expect(stays(nome, 'Hill|Rose')).toHaveLength(2)
  expect(stays('WHO class', 'Astrocytoma|Meningioma')).toEqual([])
  const told = ['Idade quando adoeceu', 'Sexo que declarou']
  expect(cellsThatStay({ nome: 'descrição' }, ['variável', 'descrição'], 2, told).size).toBe(0)
  expect(stays('descrição', told.join('|'))).toEqual(told)
  expect(stays('local', 'Distrito 12|Olinda')).toEqual([])
  expect(stays('local', 'Rua Direita, 5|Olinda')).toHaveLength(2)
  expect(stays('local', '12 Main Street|Olinda')).toHaveLength(2)
})

test.each([
  // Towns are called after people, and "estado" is "status", too.
  ['estado', 'João Pessoa|São José dos Campos|Vitória|Natal', 'Dr. Palacios'],
  ['estado', 'San Carlos|pendiente|Lima', 'Dr. Palacios|ok - Carlos|Llamar a María García|avisar a ernesto'],
  [
    'estado',
    'Nuevo León|Rio Grande do Norte|são josé dos campos|SANTA CATARINA',
    'derivado por la dra. medina|ana no vino|HABLAR CON VICENTE',
  ],
  ['município', 'são josé dos campos|santa maria|Vitória', ''],
  ['estado', 'pendiente', 'marina no vino|hija (Flor) respondió'],
  ['local', '', 'Rui Lima|Ana Prado|Olinda'],
  ['local', 'Olinda|Recife|Natal', 'UBS Vila Nova 2'],
  ['site', '', 'Anna|Arthur|Amanda'],
  ['site', 'Charlotte|Boston|Madison', ''],
  // Staff who are called by words, and words among others of their kind.
  ['grupo 2', '', 'Cooper|Baker|Trethewey'],
  ['grupo 2', 'A|B|C', 'Mason'],
  ['equipe', '', 'Leite|Rocha|outro'],
  ['colour', 'Black|White', ''],
  ['visit', 'Day 0|Day 28', ''],
  ['evento', 'tosse|perda de apetite', 'veio com a esposa Charan'],
  ['cirurgião', '', 'Ackermann|Dittrich|rjohnson'],
  ['neurologista', '', 'Hill|Rose'],
  ['equipe', '', 'lcastro|rjohnson|xqz'],
  ['participant_id', '', 'sub-anasouza|sub-pedrolima|sub-03'],
  ['id', '', 'SOUZAA|LIMAP|REISM'],
  ['code', '', 'jwilson2|mkim1|alee'],
  ['turno', 'marina|grupal|ANAL|aberta', ''],
  ['arquivo', 'rec1.edf|sub-01_T1w.nii.gz|analise.csv', 'joaosouza.edf'],
])('below %j leaves %j, and %j stays', (nome, leaves, stays) => {
  const [told, held] = [leaves, stays].map((cells) => cells.split('|').filter(Boolean))
  expect([...cellsThatStay({ nome }, [nome], 9, [...told!, ...held!])]).toEqual(held)
})

test('one remark at each visit, or written twice, is no category', () => {
  const [remark, category] = ['veio com a esposa Charan', 'suspenso com Bactrim']
  const cells = [remark, remark, category, category]
  expect([...cellsThatStay({ nome: 'evento' }, ['evento'], 9, cells, [], [1, 1, 1, 2])]).toEqual([remark])
  const answers = ['mal', 'teste refeito, luz cansada', 'dor de cabeça']
  expect([...cellsThatStay({ nome: 'queixa' }, [], 6, [...answers, ...answers])]).toEqual([answers[1]])
})

test('a consent serves once, and for a time', () => {
  const body = digestoDoEnvio({ a: 1 })
  confirmacoes.set(body, Date.now() + 1e6).set('old', 0)
  const answers = [` ${body.toUpperCase()} `, body, 'old'].map(consumirConfirmacao)
  expect(answers).toEqual([true, false, false])
})

test('the profile says what happens to each attribute', () => {
  const count = (acao: string) => PERFIL.filter((entry) => entry.acao === acao).length
  expect(['remover', 'zerar', 'uid', 'pseudonimo', 'marcar'].map(count)).toEqual([50, 10, 7, 2, 2])
  const refused = [
    '(0008,002a)|a|DA|X|remover||',
    '(0008,002A)|a|DA|X|remover|datas|',
    '(0008,002A)|a|DA|X|remover',
  ]
  for (const row of refused) expect(() => lerPerfil(`# nota\n\n${row}`)).toThrow('[privacidade]')
})
