import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '../app'
import { tellerOf } from './cells'
import { confirmacoes, consumirConfirmacao, digestoDoEnvio } from './confirmations'
import { asksWho, saysWhose } from './headings'
import { descreverAchados, varrerEnvioDoAssistente, varrerSaida, varrerTexto } from './outgoing'
import { disguise, oneOf, personOf } from './people'
import { lerPerfil, PERFIL } from './profile'
import { pseudonimoDe } from './pseudonyms'
import { isMadeOfNames } from './usual-names'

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
      contexto: { tabelas: [{ colunas }, { colunas, amostra: ['Nome;cpf', 'KX;1'] }] },
    })
    expect(found.map(({ campo }) => campo)).toEqual([
      'contexto.tabelas[0].colunas[0].niveis',
      'contexto.tabelas[1].colunas[0].niveis',
      'contexto.tabelas[1].amostra',
    ])
    // What stays here is no finding, nor what is missing.
    const asked = async (amostra: string[]) =>
      varrerEnvioDoAssistente({
        contexto: { tabelas: [{ colunas: [{ nome: 'nome "x"' }, { nome: 'paciente' }], amostra }] },
      })
    expect(await asked(['peso; "nome ""x""";paciente', '3;…;NA', '4;;NaN'])).toEqual([])
    expect(await asked(['peso;paciente', '3;…', '4;P1'])).toHaveLength(1)
    expect(descreverAchados(found.slice(2))).toBe(
      'contexto.tabelas[1].amostra: coluna que identifica pessoas (No••, cp•)',
    )
  })
})

test('headings ask who somebody is, say whose a row is, or neither', () => {
  const asking = `Nome completo|nomeCompleto|NOMEPACIENTE|DT_NASC|Patient’s name|E-mail|Date of birth|Street address|Nº do prontuário|ID do paciente
    |Nombre y apellidos|Iniciais|患者氏名|patient_id|record_id|Geburtsdatum|Nom et prénom|Vor- und Nachname|Data di nascita
    |Nome completo, data de nascimento, telefone celular e endereço residencial do paciente`
  const persons = 'participant_id|caso|id|Código do aluno|família'
  const others = `file name|redcap_event_name|name recall|tempo de nomeação|recording_length|site_id|denom|d'|birth_weight|${'nomes'.repeat(39)}x`
  const kinds = [asking, persons, others].map((headings) =>
    headings.split('|').map((heading) => [asksWho, saysWhose].findIndex((is) => is(heading.trim()))),
  )
  expect(kinds.map((found) => [...new Set(found)])).toEqual([[0], [1], [-1]])
})

const told = (heading: string, cells: string[], people: unknown[][] = []) =>
  cells.map(tellerOf(heading, cells, people))

test.each([
  ['queixa', 'dor|febre|tosse|3 dias|K11|High School', 'veio com a rosa|Ana|tel 98877-1234|(11) 3222-0917'],
  ['local', 'São Paulo|Santa Catarina|Recife', 'João Pessoa'],
  ['exame', '#N/D|57,1 kg|18.5-24.9|0.125-4|390 124', 'né le 3/4/51'],
  ['código', 'P03|sub-01_ses-2|F|A1', 'sub-anasouza|HC-48213|HC-48213|HC-48213|39.639-7|JPR'],
  ['nome', '', 'P03|Rex|3'],
  ['grupo', 'caso|controle|outro', ''],
  ['caso', 'caso|controle', ''],
  ['ano', '1951|2010', ''],
  ['avaliado', '', 'Oda Immenhof|Oda Immenhof|Oda Immenhof'],
])('below %j leaves %j, and %j stays', (heading, leaves, stays) => {
  const [leaving, staying] = [leaves, stays].map((cells) => cells.split('|').filter(Boolean))
  const cells = [...leaving!, ...leaving!, ...leaving!, ...staying!]
  expect(cells.filter((cell, i) => told(heading, cells)[i] === cell)).toEqual(
    cells.slice(0, 3 * leaving!.length),
  )
})

test('of a long number only two digits leave, and of a day only how it is written', () => {
  const cells =
    '999|-0,5|390.124|1951,5|4821|48213|81988771234|1423456,5|2021-03-04 10:30|3/4/51|12 Mar 2015'.split('|')
  expect(told('x', cells)).toEqual(
    '999|-0,5|390.124|2000|4800|48000|82000000000|1400000|####-##-## ##:##|#/#/##|## Mar ####'.split('|'),
  )
})

test('what one person has in many rows is no category, and a usual name is none in any case', () => {
  const cells = 'com a esposa Charan|dor|febre|tosse|Souza'.split('|').flatMap((cell) => [cell, cell, cell])
  const people = [[1, 1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13]]
  expect(new Set(told('evento', cells, people))).toEqual(new Set(['…', 'dor', 'febre', 'tosse']))
  const events = 'Yorrana coughed|Eyes open|faces'.split('|')
  expect(told('event', [...events, ...events, ...events]).slice(0, 3)).toEqual(['…', ...events.slice(1)])
  expect(told('participant', ['Yorrana', 'Yorrana', 'Yorrana'])).toEqual(['…', '…', '…'])
})

test('where a third of the texts are usual names or accounts, the others stay, too', () => {
  for (const names of ['Ana Lima|Yorrana Xqrz|V1 Mia', 'asouza|jlopes|yxqrz|xq51'])
    expect(new Set(told('residente', `${names}|${names}`.split('|')))).toEqual(new Set(['…']))
})

test('accounts and files are called by names joined with others and with initials', () => {
  const found = 'anasouza|mariaclarasouza|jpsouza|Souza|normal|label|oddball|insula|rosa'
    .split('|')
    .filter(isMadeOfNames)
  expect(found).toEqual(['anasouza', 'mariaclarasouza', 'jpsouza', 'Souza'])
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
