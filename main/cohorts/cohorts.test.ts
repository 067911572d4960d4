import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { attributeOf } from '../../shared/cohort-tables'
import type { Cohort, CohortBuildOptions } from '../../shared/cohorts'
import { dataOf, paths, useHost } from '../app'
import { createProject, readTable } from '../workspace'
import {
  build,
  execucoesDe,
  listar,
  obter,
  papelDeArquivo,
  previaRecodificacao,
  registrarExecucao,
  remover,
  salvar,
  serializarTabela,
  sujeitoDaExecucao,
  tabelaAnalitica,
} from '.'
import { abrirJornal } from './journal'

let folder: string

function write(name: string, content: string | Uint8Array = 'x'): string {
  const path = join(folder, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

const scan = (subject: string, session: string, rest = 'T1w.nii.gz') =>
  write(`${subject}/${session}/anat/${subject}_${session}_${rest}`)

async function buildStudy(options?: CohortBuildOptions) {
  const project = dataOf(await createProject({ name: 'Estudo', rootPath: folder }))
  return build(project.id, options)
}

const restart = () => useHost(createFakeHost({ folders: { userData: paths.userDataDir() } }))
const again = async ({ id }: Cohort) => (await obter(id))!
const journals = () => readdirSync(join(paths.userDataDir(), 'estudos'))

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'coorte-'))
  useHost(createFakeHost())
  scan('sub-01', 'ses-01')
  scan('sub-01', 'ses-02')
  scan('sub-02', 'ses-01')
  scan('sub-02', 'ses-01', 'T2w.nii.gz')
  write('participants.tsv', 'participant_id\tidade\tsexo\nsub-01\t34\tM\nsub-02\t41\tF\n')
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

describe('a cohort is built', () => {
  test('from a dataset and a clinical table that writes its identifiers in its own way', async () => {
    write('sub-01/anat/sub-01_T1w.nii.gz')
    write('sub-01/sub-01_sessions.tsv', 'session_id\tacq_time\nses-02\t2024-05-01\nses-2\t2024-06-01\n')
    write('sub-3/sub-3_T1w.nii.gz')
    write(
      'participants.json',
      '\uFEFF{"sexo":{"Description":"Sexo","Levels":{"M":"homem","F":"mulher"}},"idade":[]}',
    )
    const clinica = write(
      'clinica.csv',
      Buffer.from(
        'Sujeito;sexo;__proto__;Centro;sexo\nSUB_02;f;sim;São Paulo;y\n01;m;não;Recife;y\n7;x;x;x\n02;x;x;x\n;;;\n',
        'latin1',
      ),
    )
    const cohort = dataOf(await buildStudy({ tabelaClinica: clinica, nome: 'n'.repeat(200) }))
    expect(cohort).toMatchObject({
      nome: 'n'.repeat(160),
      colunas: ['idade', 'sexo', '__proto__', 'Centro'],
      colunaSitio: 'Centro',
      papeis: ['T1w', 'T2w'],
      avisos: ['fala de "7"', 'da mesma pessoa e sessão', 'de fora: sexo.'].map((text) =>
        expect.stringContaining(text),
      ),
      consultaAtiva: { versao: 1, unidadeObservacional: 'sessao' },
      dicionario: [
        { nome: 'idade', tipo: 'binaria', origem: 'participants.tsv' },
        { nome: 'sexo', rotulo: 'Sexo', niveis: [{ codigo: 'M', rotulo: 'homem' }, { codigo: 'F' }] },
        { nome: '__proto__', nPreenchidos: 2, origem: 'tabela-clinica' },
        { nome: 'Centro', papel: 'sitio' },
      ],
    })
    const path = (name: string) => join(folder, name)
    expect(cohort.participantes).toEqual([
      {
        id: 'sub-01',
        atributos: { idade: 34, sexo: 'm', ['__proto__']: 'não', Centro: 'Recife' },
        sessoes: [
          { id: 'ses-01', arquivos: { T1w: path('sub-01/ses-01/anat/sub-01_ses-01_T1w.nii.gz') } },
          {
            id: 'ses-02',
            arquivos: { T1w: path('sub-01/ses-02/anat/sub-01_ses-02_T1w.nii.gz') },
            data: '2024-05-01',
          },
        ],
      },
      expect.objectContaining({ id: 'sub-02' }),
      {
        id: 'sub-3',
        atributos: {},
        sessoes: [{ id: null, arquivos: { T1w: path('sub-3/sub-3_T1w.nii.gz') } }],
      },
    ])
    restart()
    expect(await again(cohort)).toEqual({ ...cohort, avisos: undefined })
  })

  test('whole, however many its participants', async () => {
    const long = 'x'.repeat(30_000)
    const rows = Array.from({ length: 60 }, (_, i) => `sub-${i}\t${long}`)
    for (let i = 0; i < 60; i++) write(`sub-${i}/sub-${i}_T1w.nii`)
    write('participants.tsv', `participant_id\tnota\n${rows.join('\n')}\n`)
    const cohort = dataOf(await buildStudy())
    expect(cohort.participantes.filter(({ atributos }) => atributos.nota === long)).toHaveLength(60)
    const lines = readFileSync(join(paths.userDataDir(), 'estudos', journals()[0]!), 'utf8').split('\n')
    expect(lines.length).toBeGreaterThan(6)
    expect(Math.max(...lines.map((line) => line.length))).toBeLessThan(2 ** 20)
  })

  test('and says what it could not read, and which files have no role beside others', async () => {
    symlinkSync('nada', join(folder, 'sub-02/ses-01/anat/sub-02_ses-01_PDw.nii'))
    for (const echo of [1, 2, 3]) scan('sub-02', 'ses-01', `echo-${echo}_MEGRE.nii`)
    expect(dataOf(await buildStudy()).avisos).toEqual([
      expect.stringContaining('não pôde ser lida'),
      expect.stringMatching(/^2 arquivos.*echo-2_MEGRE/),
    ])
  })

  const people = { 'sub-01': 'a', 'sub-02': 'b' }
  test.each([
    // An "id" beside codes in several spellings: a count, with and without zeros, and numbers of another register.
    ['id;Código;x\n1;SUB_02;b\n2;01;a\n3;Sub3;c', people],
    ['ID,código,x\n001,sub-02,b\n002,sub-01,a', people],
    ['código,id,x\nsub-02,7001,b\nsub-01,7002,a', people],
    ['id,código,x\n2,sub-02,b\n9,sub-09,c\n1,sub-01,a', people],
    // Here it is the codes that are somebody else's: few, or of nobody in the project.
    ['id,irmão,x\nsub-02,,b\nsub-09,,c\nsub-01,sub-02,a', people],
    ['id,outro,x\n01,sub-71,a\n02,sub-72,b', people],
    [
      'id,código,x\nsub-02,sub-01,b\nsub-01,sub-02,a',
      /"id" e "código".*linha 1: "sub-02" e "sub-01"; linha 2/,
    ],
    ['id,código,x\n2,sub-01,a\n01,sub-02,b', /linha 1: "2" e "sub-01"/],
    ['participant_id,código,x\nsub-01,sub-02,a\nsub-02,sub-01,b', people],
  ])('with the data of its own people, or with none: %j', async (content, expected) => {
    const built = await buildStudy({ tabelaClinica: write('clinica.csv', content) })
    if (expected instanceof RegExp) {
      return expect(built).toMatchObject({ code: 'EAMBIGUOUS', error: expect.stringMatching(expected) })
    }
    const of = dataOf(built).participantes.map(({ id, atributos }) => [id, atributos.x])
    expect(Object.fromEntries(of)).toEqual(expected)
  })

  test('with the values of each visit, of which a whole person has the first', async () => {
    scan('sub-02', 'ses-02')
    scan('sub-03', 'ses-02')
    const tabelaClinica = write(
      'visitas.csv',
      'código;momento;sexo;peso;grupo\n2;2;;64,5;b\n1;2;M;71,5;a\n3;2;F;58,5;b\n1;1;M;70,5;a\n2;1;F;;b\n',
    )
    const cohort = dataOf(await buildStudy({ tabelaClinica }))
    expect(cohort.avisos).toBeUndefined()
    dataOf(await salvar({ ...cohort, recodificacoes: [{ variavel: 'peso', mapa: { 71.5: 'mais' } }] }))
    restart()
    const stored = await again(cohort)
    const valuesBy = async (unidadeObservacional: 'sessao' | 'participante') => {
      const { colunas, linhas } = await tabelaAnalitica(stored, {
        ...stored.consultaAtiva,
        unidadeObservacional,
      })
      return linhas.map((row) =>
        ['momento', 'sexo', 'peso', 'peso_rec'].map((name) => row[colunas.indexOf(name)]),
      )
    }
    expect(await valuesBy('sessao')).toEqual([
      [1, 'M', 70.5, '70.5'],
      [2, 'M', 71.5, 'mais'],
      [1, 'F', null, null],
      [2, 'F', 64.5, '64.5'],
      [2, 'F', 58.5, '58.5'],
    ])
    expect(await valuesBy('participante')).toEqual([
      [1, 'M', 70.5, '70.5'],
      [1, 'F', null, null],
      [2, 'F', 58.5, '58.5'],
    ])
    expect(stored.dicionario.find(({ nome }) => nome === 'peso')).toMatchObject({
      tipo: 'numerica',
      nPreenchidos: 4,
    })
    const preview = previaRecodificacao(stored, stored.recodificacoes[0]!)
    expect(preview).toMatchObject({ nAfetados: 1, naoMapeados: ['58.5', '64.5', '70.5'] })
  })

  test.each([
    ['sujeito;peso\n1;70.5\n1;71.5\n2;64.5', /pela primeira linha/, [70.5, null, 64.5]],
    [
      'sujeito;quando;peso\n1;fim;71.5\n1;meio;72.5\n1;início;70.5\n2;início;64.5',
      /coluna "quando".*sem exame: "fim", "meio", "início"; sem linha.*: ses-01, ses-02/,
      [null, null, null],
    ],
  ])('without guessing which visit a row is of: %j', async (content, said, weights) => {
    const { participantes, avisos } = dataOf(await buildStudy({ tabelaClinica: write('c.csv', content) }))
    expect(avisos).toEqual([expect.stringMatching(said)])
    const found = participantes.flatMap((person) =>
      person.sessoes.map((session) => attributeOf(person, 'peso', session)),
    )
    expect(found).toEqual(weights)
  })

  test('and no empty cell takes the place of a value, nor a column that of the table itself', async () => {
    write(
      'participants.tsv',
      'participant_id\tidade\tnota\tpseudonimo\nsub-01\t34\tn/a\tx\nsub-02\t41\t5\tx\nsub-02\t41\t1\tx\n',
    )
    const tabelaClinica = write('c.csv', 'sujeito;idade;nota;tem_T1w;peso\n01;;7;1;.\n02;42;;1;1,25\n')
    const cohort = dataOf(await buildStudy({ tabelaClinica }))
    expect(cohort.participantes.map(({ atributos }) => atributos)).toEqual([
      { idade: 34, nota: 7, peso: null },
      { idade: 42, nota: 5, peso: 1.25 },
    ])
    expect(cohort.avisos).toEqual([
      expect.stringMatching(/de "participants.tsv".*da mesma pessoa e sessão/),
      expect.stringMatching(/"participants.tsv".*: pseudonimo\.$/),
      expect.stringMatching(/"c.csv".*: tem_T1w\.$/),
    ])
  })

  test('and numbers beside words are written as all others are, codes and words as they were', async () => {
    const people = ['01;1,089;1.480,5;007;57,5 kg;24,1', '02;ND;<0,1;1,5;74.8kg;9,5'].join('\n')
    const tabelaClinica = write('c.csv', `sujeito;creatinina;volume;codigo;peso;nota\n${people}\n`)
    const { participantes } = dataOf(await buildStudy({ tabelaClinica }))
    expect(participantes.map(({ atributos }) => Object.values(atributos).slice(2))).toEqual([
      ['1.089', '1480.5', '007', '57.5 kg', 24.1],
      ['ND', '<0,1', '1,5', '74.8kg', 9.5],
    ])
  })

  test.each([
    ['nobody fits', 'id\tx\n71\ta\n72\tb\n', 'ENOMATCH', /"71".*"sub-01"/],
    ['more rows stand than are read', `id\n${'sub-01\n'.repeat(200_001)}`, 'ELIMIT', /inteira/],
    ['nobody is named', 'grupo\tx\na\tb\n', 'ENOID', /participant_id/],
    ['nothing is in it', '', 'EEMPTY', /clínica/],
  ])('or not at all: a clinical table where %s', async (_, content, code, error) => {
    const tabelaClinica = write('clinica.tsv', content)
    expect(await buildStudy({ tabelaClinica })).toEqual({
      ok: false,
      code,
      error: expect.stringMatching(error),
    })
    expect(await listar()).toEqual([])
  })
})

test.each([
  ['sub-01_task-rest_run-1_bold.nii.gz', 'bold', 'bold_task-rest_run-1'],
  ['sub-01_dwi.bval', 'dwi.bval', 'dwi.bval'],
  ['sub-01_acq-hi_T1w.NII', 'T1w', 'T1w_acq-hi'],
  ['sub-01_ce-gd_run-1_T1w.nii.gz', 'T1w_ce-gd', 'T1w_ce-gd_run-1'],
])('%s has the role %s', (name, base, qualified) => {
  expect(papelDeArquivo(`/d/${name}`)).toEqual({ base, qualified })
})
test.each(['sub-01_T1w.json', 'sub-01_sessions.tsv', 'sub-01_ses-1_scans.tsv', 'sub-01_T1w', 'README'])(
  '%s has none',
  (name) => expect(papelDeArquivo(`/d/${name}`)).toBeNull(),
)

describe('an edited cohort', () => {
  let cohort: Cohort
  beforeEach(async () => {
    cohort = dataOf(await buildStudy())
  })
  const events = async () =>
    (await abrirJornal(cohort.id))
      .eventos()
      .map(({ tipo }) => tipo)
      .slice(4)
  const recodedInto = (variavelDestino: string) => ({
    ...cohort,
    recodificacoes: [{ variavel: 'sexo', variavelDestino, mapa: {} }],
  })
  const exclusion = (participanteId = 'sub-01', motivo = 'Movimento', sessaoId = '') => ({
    participanteId,
    motivo,
    sessaoId,
  })

  test('registers what changed, which a restart finds', async () => {
    expect(dataOf(await salvar(cohort))).toMatchObject({ nSessoes: 3, atualizadaEm: cohort.atualizadaEm })
    expect(await events()).toEqual([])
    const { versao } = cohort.consultaAtiva
    dataOf(
      await salvar({
        ...cohort,
        nome: ' Sono ',
        colunaSitio: 'sexo',
        exclusoes: [{ ...exclusion(), categoria: 'x' }],
        recodificacoes: [{ variavel: 'sexo', mapa: { M: '0', F: 1 } }],
        consultaAtiva: { unidadeObservacional: 'participante' },
      }),
    )
    restart()
    const edited = await again(cohort)
    expect(edited).toMatchObject({
      nome: 'Sono',
      colunaSitio: 'sexo',
      exclusoes: [{ id: expect.stringMatching(/^exc-/), sessaoId: null, categoria: 'outra', ativa: true }],
      recodificacoes: [{ id: expect.stringMatching(/^rec-/), variavelDestino: 'sexo_rec', mapa: { M: '0' } }],
      consultaAtiva: { versao: versao + 1, unidadeObservacional: 'participante', variaveis: [] },
    })
    // A query that says less than all keeps the rest.
    dataOf(await salvar({ id: cohort.id, consultaAtiva: { variaveis: ['idade'] } }))
    expect(await again(cohort)).toMatchObject({
      colunaSitio: null,
      consultaAtiva: { versao: versao + 2, unidadeObservacional: 'participante', variaveis: ['idade'] },
    })
  })

  test('revokes and restores exclusions and recodings, and changes nothing else in them', async () => {
    dataOf(
      await salvar({ ...cohort, exclusoes: [exclusion()], recodificacoes: [{ variavel: 'sexo', mapa: {} }] }),
    )
    const [exclusao] = (await again(cohort)).exclusoes
    const [recodificacao] = (await again(cohort)).recodificacoes
    for (const ativa of [false, true]) {
      const changed = { ativa, motivo: 'outro', mapa: { M: 'x' } }
      dataOf(
        await salvar({
          ...cohort,
          exclusoes: [{ ...exclusao, ...changed }],
          recodificacoes: [{ ...recodificacao, ...changed }],
        }),
      )
      expect(await again(cohort)).toMatchObject({
        exclusoes: [{ ...exclusao, ativa }],
        recodificacoes: [{ ...recodificacao, ativa }],
      })
    }
  })

  test.each([
    [
      'a reason is missing',
      () => ({ ...cohort, exclusoes: [exclusion(), exclusion('sub-02', ' ')] }),
      'EMOTIVO',
    ],
    [
      'a participant is unknown',
      () => ({ ...cohort, exclusoes: [exclusion(), exclusion('sub-9')] }),
      'ENOENT',
    ],
    ['a recoding would hide a variable', () => recodedInto('idade'), 'EEXIST'],
    ['a recoding would hide a measure', () => recodedInto('tem_T2w'), 'EEXIST'],
    ['a recoding would hide who it is', () => recodedInto('pseudonimo'), 'EEXIST'],
    ['its dictionary is none', () => ({ ...cohort, dicionario: [{ nome: 'idade' }] }), 'invalid-argument'],
    ['it is unknown', () => ({ ...cohort, id: 'outra' }), 'ENOENT'],
    ['it is none', () => [cohort], 'EINVAL'],
  ])('is refused whole when %s', async (_, patch, code) => {
    expect(await salvar(patch())).toMatchObject({ ok: false, code })
    expect(await events()).toEqual([])
  })

  test('is gone once it is removed', async () => {
    expect(await listar('outro')).toEqual([])
    expect(await listar(cohort.projectId)).toHaveLength(1)
    expect([await remover(cohort.id), await remover(cohort.id)]).toEqual([true, false])
    expect([await listar(), await obter(cohort.id)]).toEqual([[], null])
    expect(await salvar(cohort)).toMatchObject({ code: 'ENOENT' })
    expect(journals()).toEqual([expect.stringContaining('.removido-')])
  })

  test('knows the runs over its participants', async () => {
    const link = { jobId: 'j1', coorteId: cohort.id, participanteId: 'sub-01', sessaoId: null }
    expect(await registrarExecucao({ ...link, participanteId: 'sub-9' })).toMatchObject({ code: 'ENOENT' })
    expect(await registrarExecucao({ ...link, jobId: ' ' })).toMatchObject({ code: 'EINVAL' })
    const { data } = (await registrarExecucao(link)) as { data: unknown }
    expect(await execucoesDe(cohort.id, 'sub-01')).toEqual([data])
    expect(await execucoesDe(cohort.id, 'sub-02')).toEqual([])
    expect([await sujeitoDaExecucao('j1'), await sujeitoDaExecucao('j2')]).toEqual([data, null])
  })

  test('keeps its state through a compaction', async () => {
    dataOf(await salvar({ ...cohort, exclusoes: [exclusion()] }))
    const before = await again(cohort)
    const journal = await abrirJornal(cohort.id)
    journal.compactar({ ...before, sal: 'x', execucoes: [], removida: false })
    dataOf(await salvar({ ...before, nome: 'Sono', exclusoes: [exclusion('sub-02')] }))
    restart()
    for (let i = 0; i < 2; i++) {
      expect(await again(cohort)).toMatchObject({ nome: 'Sono', exclusoes: [before.exclusoes[0], {}] })
    }
  })

  test('makes the table of its query', async () => {
    const { largo } = await tableOf({
      exclusoes: [
        { ...exclusion('sub-02', 'antes') },
        { ...exclusion('sub-01', 'Movimento', 'ses-02'), categoria: 'tecnica' },
      ],
      recodificacoes: [
        { variavel: 'sexo', mapa: { M: '9' } },
        { variavel: 'sexo', mapa: { M: '0' } },
      ],
    })
    const [p1, p2] = [cohort.pseudonimos['sub-01'], cohort.pseudonimos['sub-02']]
    expect(p1).toMatch(/^P[0-9A-F]{10}$/)
    expect(largo).toMatchObject({ nUnidades: 1, nParticipantes: 1, nSessoes: 1 })
    expect([largo.colunas, ...largo.linhas]).toEqual([
      'participante_id pseudonimo sessao_id sessao_data tem_T1w tem_T2w idade sexo sexo_rec'.split(' '),
      ['sub-01', p1, 'ses-01', null, 1, 0, 34, 'M', '0'],
    ])
    const out = { origem: 'exclusao', categoria: 'outra' }
    expect(largo.excluidos).toEqual([
      {
        ...out,
        participanteId: 'sub-01',
        pseudonimo: p1,
        sessaoId: 'ses-02',
        motivo: 'Movimento',
        categoria: 'tecnica',
      },
      { ...out, participanteId: 'sub-02', pseudonimo: p2, sessaoId: 'ses-01', motivo: 'antes' },
    ])
  })

  test('shows who is out, and what they lack, when asked to', async () => {
    const { largo } = await tableOf({
      exclusoes: [exclusion('sub-01', 'só a sessão', 'ses-02')],
      dicionario: cohort.dicionario.map((entry) => ({ ...entry, codigosAusencia: ['41', 'm'] })),
      consultaAtiva: {
        unidadeObservacional: 'participante',
        papeisExigidos: ['T2w', 'bold'],
        variaveis: ['sexo', 'idade', 'outra'],
        incluirExcluidos: true,
      },
    })
    expect(largo).toMatchObject({ nUnidades: 2, nParticipantes: 2, nSessoes: 3 })
    expect(largo.colunas.slice(2)).toEqual(
      'n_sessoes tem_T1w tem_T2w idade sexo incluido motivo_exclusao'.split(' '),
    )
    expect(largo.linhas.map((row) => row.slice(2))).toEqual([
      [2, 1, 0, 34, null, 0, 'T2w, bold'],
      [1, 1, 1, null, 'F', 0, 'bold'],
    ])
    expect(largo.excluidos).toMatchObject([
      { sessaoId: null, categoria: 'ausente', origem: 'papel-ausente' },
      {},
    ])
  })

  test('knows who was scanned, once or more often', async () => {
    scan('sub-01', 'ses-02', 'run-2_T1w.nii')
    scan('sub-02', 'ses-01', 'task-rest_bold.nii')
    for (const task of ['rest', 'nback']) scan('sub-01', 'ses-01', `task-${task}_bold.nii`)
    cohort = dataOf(await buildStudy())
    const { largo } = await tableOf({ consultaAtiva: { papeisExigidos: ['T1w', 'bold_task-rest'] } })
    expect(largo.colunas.slice(4, -2).map((name) => name.slice(4))).toEqual(
      'T1w T1w_run-2 T2w bold bold_task-nback bold_task-rest'.split(' '),
    )
    expect(largo.linhas.map((row) => row.slice(4, -2))).toEqual([
      [1, 0, 0, 1, 1, 1],
      [1, 0, 1, 1, 0, 1],
    ])
    expect(largo.excluidos).toMatchObject([{ sessaoId: 'ses-02', motivo: 'bold_task-rest' }])
  })

  test('takes no scan with contrast for the plain one, also where it is the only one', async () => {
    scan('sub-01', 'ses-01', 'ce-gd_T1w.nii.gz')
    scan('sub-03', 'ses-01', 'acq-3d_ce-gd_T1w.nii.gz')
    for (const run of [1, 2])
      for (const ce of ['', 'ce-gd_']) scan('sub-04', 'ses-01', `${ce}run-${run}_T1w.nii`)
    const built = dataOf(await buildStudy())
    expect(built.avisos).toBeUndefined()
    expect(built.participantes.map(({ sessoes }) => Object.keys(sessoes[0]!.arquivos))).toEqual([
      ['T1w_ce-gd', 'T1w'],
      ['T1w', 'T2w'],
      ['T1w_ce-gd'],
      ['T1w_ce-gd_run-1', 'T1w_ce-gd_run-2', 'T1w_run-1', 'T1w_run-2'],
    ])
    cohort = built
    const { largo } = await tableOf({ consultaAtiva: { papeisExigidos: ['T1w'] } })
    expect(largo.excluidos).toMatchObject([{ participanteId: 'sub-03', motivo: 'T1w' }])
  })

  test('writes a table that reads back as it is', async () => {
    const { largo } = await tableOf({
      exclusoes: [exclusion('sub-01', '"Fim" da fita')],
      consultaAtiva: { incluirExcluidos: true },
    })
    const read = dataOf(await readTable(write('tabela.tsv', serializarTabela(largo))))
    expect(read).toMatchObject({ columns: largo.colunas, rows: largo.linhas })
  })

  async function tableOf(patch: object) {
    dataOf(await salvar({ ...cohort, ...patch }))
    const edited = await again(cohort)
    return { largo: await tabelaAnalitica(edited, edited.consultaAtiva) }
  }
})
