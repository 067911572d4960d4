import { randomUUID } from 'node:crypto'
import { basename, dirname } from 'node:path'
import type {
  Cohort,
  CohortBuildOptions,
  CohortParticipant,
  CohortQuery,
  CohortSession,
} from '../../shared/cohorts'
import type { IpcResult } from '../../shared/result'
import type { BidsDataset, BidsSubject, TableData } from '../../shared/workspace'
import { diskReason, envelope, log, numero, pause, Refusal, recusar, t, tn } from '../app'
import { listProjects, readTable, scanBids } from '../workspace'
import { montarDicionario } from './dictionary'
import { MAX_NOME } from './edits'
import { criarJornal, type NovoEvento } from './journal'
import {
  escolherColunaSitio,
  lerSessionsTsv,
  lerSidecarParticipantes,
  normalizarRotulo,
  type ParticipantTable,
  tabelaPorParticipante,
} from './participant-tables'
import { novoSal } from './pseudonyms'
import { obter, unidadeDe } from './records'
import { papeisDaSessao } from './roles'

const MAX_PARTICIPANTES = 20_000
const MAX_ARQUIVOS = 500_000
const MAX_LINHAS_TABELA = 200_000
/** Of participants in one line of the journal: a long line holds everything else up while it is read. */
const MAX_BYTES_PARTE = 512 * 1024

/** Makes a cohort of a project's BIDS folder and, if there is one, of a clinical table. */
export function build(projectId: string, options: CohortBuildOptions = {}): Promise<IpcResult<Cohort>> {
  return envelope(async () => {
    const project = listProjects().find(({ id }) => id === projectId)
    if (!project) recusar('erro.coorte.projeto_desconhecido', undefined, 'ENOENT')
    const dataset = await lerConjunto(project.rootPath)
    const avisos = avisosDoConjunto(dataset)

    const participantes: CohortParticipant[] = []
    for (const subject of dataset.subjects.slice(0, MAX_PARTICIPANTES)) {
      participantes.push({ id: subject.id, atributos: {}, sessoes: await sessoesDe(subject) })
      await pause.ifDue()
    }

    const doConjunto = dataset.participantsTsv && tabelaPorParticipante(dataset.participantsTsv)
    const clinica = options.tabelaClinica ? await lerTabelaClinica(options.tabelaClinica) : null
    if (clinica) avisos.push(...conferirLinhas(clinica, participantes))
    for (const participante of participantes) {
      const rotulo = normalizarRotulo(participante.id)
      participante.atributos = {
        ...doConjunto?.porParticipante.get(rotulo)?.celulas,
        ...clinica?.porParticipante.get(rotulo)?.celulas,
      }
    }

    const colunas = [...new Set([...(doConjunto?.colunas ?? []), ...(clinica?.colunas ?? [])])]
    const colunaSitio = escolherColunaSitio(colunas, options.colunaSitio)
    const descricoes = await lerSidecarParticipantes(dataset.rootPath)
    const dicionario = await montarDicionario(
      participantes,
      [
        { origem: 'participants.tsv', colunas: doConjunto?.colunas ?? [], descricoes },
        { origem: 'tabela-clinica', colunas: clinica?.colunas ?? [] },
      ],
      colunaSitio,
    )

    const id = `coorte-${randomUUID()}`
    const agora = new Date().toISOString()
    const papeis = papeisDe(participantes)
    const [primeiros, ...outros] = await emPartes(participantes)
    await gravar(id, [
      {
        tipo: 'estudo-criado',
        dados: {
          coorteId: id,
          nome: (options.nome || dataset.name || project.name).slice(0, MAX_NOME),
          projectId,
          rootPath: dataset.rootPath,
          tabelaClinica: options.tabelaClinica ?? null,
          sal: novoSal(),
          criadaEm: agora,
        },
      },
      { tipo: 'estrutura-definida', dados: { participantes: primeiros, papeis, colunas, colunaSitio } },
      ...outros.map((participantes) => ({ tipo: 'participantes-acrescentados', dados: { participantes } })),
      { tipo: 'dicionario-definido', dados: { dicionario } },
      { tipo: 'consulta-registrada', dados: { consulta: primeiraConsulta(participantes, agora) } },
    ])
    const nSessoes = participantes.reduce((sum, { sessoes }) => sum + sessoes.length, 0)
    log.info(
      `[coorte] montada ${id} participantes: ${participantes.length} sessões: ${nSessoes} papéis: ${papeis.length}`,
    )
    const cohort = (await obter(id)) ?? recusar('erro.coorte.nao_encontrada', undefined, 'ENOENT')
    return avisos.length > 0 ? { ...cohort, avisos } : cohort
  })
}

/** The whole dataset: a part of it would pass for all. */
async function lerConjunto(root: string): Promise<BidsDataset> {
  const scanned = await scanBids(root, { files: MAX_ARQUIVOS, participants: MAX_LINHAS_TABELA })
  if (!scanned.ok) {
    return recusar('erro.coorte.bids_falhou', { detalhe: scanned.error }, scanned.code ?? 'EBIDS')
  }
  const dataset = scanned.data
  if (dataset.cut) recusar('erro.coorte.arquivos_demais', { limite: numero(MAX_ARQUIVOS) }, 'ELIMIT')
  if (dataset.subjects.length === 0) recusar('erro.coorte.sem_participantes', undefined, 'EEMPTY')
  if (dataset.participantsTsv) exigirInteira(dataset.participantsTsv, 'participants.tsv')
  return dataset
}

function exigirInteira({ rows, totalRows, truncated }: TableData, arquivo: string): void {
  if (!truncated && rows.length === totalRows) return
  recusar('erro.coorte.tabela_grande_demais', { arquivo, limite: numero(MAX_LINHAS_TABELA) }, 'ELIMIT')
}

function avisosDoConjunto({ subjects, truncated }: BidsDataset): string[] {
  const avisos = truncated ? [t('aviso.coorte.arquivos_nao_lidos')] : []
  if (subjects.length > MAX_PARTICIPANTES) {
    log.warn(
      `[coorte] mais de ${MAX_PARTICIPANTES} participantes; a coorte foi cortada em ${MAX_PARTICIPANTES}`,
    )
    const values = { limite: numero(MAX_PARTICIPANTES), total: numero(subjects.length) }
    avisos.push(t('aviso.coorte.participantes_demais', values))
  }
  return avisos
}

/** The named sessions; of a subject without any, the files that stand outside session folders. */
async function sessoesDe(subject: BidsSubject): Promise<CohortSession[]> {
  const named = subject.sessions.filter(({ id }) => id !== null)
  const loose = subject.sessions.find(({ id }) => id === null)?.files ?? []
  const table = loose.find(
    ({ path, name }) => name === `${subject.id}_sessions.tsv` && basename(dirname(path)) === subject.id,
  )
  const dates = table && named.length > 0 ? await lerSessionsTsv(table.path) : null
  return (named.length > 0 ? named : subject.sessions).map(({ id, files }) => {
    const data = dates?.get(id!)
    return { id, arquivos: papeisDaSessao(files), ...(data ? { data } : {}) }
  })
}

async function lerTabelaClinica(path: string): Promise<ParticipantTable> {
  const read = await readTable(path, MAX_LINHAS_TABELA)
  if (!read.ok) return recusar('erro.coorte.tabela_falhou', { detalhe: read.error }, read.code ?? 'ETABLE')
  exigirInteira(read.data, basename(path))
  return (
    tabelaPorParticipante(read.data) ?? recusar('erro.coorte.tabela_sem_identificador', undefined, 'ENOID')
  )
}

/** Says how many rows of the clinical table speak of nobody in the dataset, or again of somebody. */
function conferirLinhas(
  { porParticipante, repetidas }: ParticipantTable,
  participantes: CohortParticipant[],
) {
  const rotulos = new Set(participantes.map(({ id }) => normalizarRotulo(id)))
  const estranhas = [...porParticipante].filter(([rotulo]) => !rotulos.has(rotulo))
  if (estranhas.length === porParticipante.size) {
    const values = { tabela: estranhas[0]?.[1].identificador ?? '', conjunto: participantes[0]!.id }
    recusar('erro.coorte.tabela_de_outros', values, 'ENOMATCH')
  }
  return [
    ...(estranhas.length ? [tn('aviso.coorte.linhas_de_outros', estranhas.length)] : []),
    ...(repetidas ? [tn('aviso.coorte.linhas_repetidas', repetidas)] : []),
  ]
}

function papeisDe(participantes: CohortParticipant[]): string[] {
  const papeis = new Set<string>()
  for (const { sessoes } of participantes) {
    for (const { arquivos } of sessoes) for (const papel of Object.keys(arquivos)) papeis.add(papel)
  }
  return [...papeis].sort()
}

async function emPartes(participantes: CohortParticipant[]): Promise<CohortParticipant[][]> {
  const partes: CohortParticipant[][] = [[]]
  let size = 0
  for (const participante of participantes) {
    const bytes = Buffer.byteLength(JSON.stringify(participante))
    if (size > 0 && size + bytes > MAX_BYTES_PARTE) {
      partes.push([])
      size = 0
    }
    partes.at(-1)!.push(participante)
    size += bytes
    await pause.ifDue()
  }
  return partes
}

function primeiraConsulta(participantes: CohortParticipant[], criadaEm: string): CohortQuery {
  return {
    id: `consulta-${randomUUID()}`,
    versao: 1,
    criadaEm,
    unidadeObservacional: unidadeDe(participantes),
    papeisExigidos: [],
    variaveis: [],
    incluirExcluidos: false,
  }
}

async function gravar(id: string, eventos: NovoEvento[]): Promise<void> {
  try {
    await criarJornal(id, eventos)
  } catch (error) {
    throw new Refusal('EIO', t('erro.coorte.gravacao_falhou', { detalhe: diskReason(error) }))
  }
}
