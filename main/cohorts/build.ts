import { randomUUID } from 'node:crypto'
import {
  type Cohort,
  type CohortBuildOptions,
  type CohortParticipant,
  type DataDictionaryEntry,
  MAX_COHORT_NAME,
} from '../../shared/cohorts'
import type { IpcResult } from '../../shared/result'
import { diskReason, envelope, log, pause, recusar, requireAnswers } from '../app'
import { listProjects } from '../workspace'
import { isOwnColumn } from './analytic-table'
import { readClinicalTable, strangerWarnings, tableWarnings } from './clinical-table'
import { datasetWarnings, participantsOf, readDataset } from './dataset'
import { montarDicionario, type ParticipantsSidecar } from './dictionary'
import { createJournal, type NewEvent } from './journal'
import {
  columnsOf,
  escolherColunaSitio,
  lerSidecarParticipantes,
  type ParticipantTable,
  tabelaPorParticipante,
} from './participant-tables'
import { novoSal } from './pseudonyms'
import { firstQuery, obter, resumo } from './records'
import { type Told, toldOf } from './told'

/** Of participants in one line of the journal: a long line holds everything else up while it is read. */
const MAX_PART_BYTES = 512 * 1024

interface Variables {
  colunas: string[]
  colunaSitio: string | null
  dicionario: DataDictionaryEntry[]
}

/** Makes a cohort of a project's BIDS folder and, if there is one, of a clinical table. */
export function build(projectId: string, options: CohortBuildOptions = {}): Promise<IpcResult<Cohort>> {
  return envelope(async () => {
    const project = listProjects().find(({ id }) => id === projectId)
    if (!project) recusar('erro.coorte.projeto_desconhecido', undefined, 'ENOENT')
    await requireAnswers(project.rootPath)
    const dataset = await readDataset(project.rootPath)
    const leftOut: string[] = []
    const participantes = await participantsOf(dataset, leftOut)
    const papeis = rolesOf(participantes)
    const use = { participantes, isOwnColumn: (nome: string) => isOwnColumn(nome, papeis) }
    const clinica = options.tabelaClinica ? await readClinicalTable(options.tabelaClinica, use) : null
    const { participantsTsv, rootPath } = dataset
    const own =
      participantsTsv &&
      (await tabelaPorParticipante(participantsTsv, { ...use, arquivo: 'participants.tsv' }))
    const avisos = [
      ...datasetWarnings(dataset, leftOut),
      ...(clinica ? strangerWarnings(clinica) : []),
      ...(own ? await tableWarnings(own, participantes) : []),
      ...(clinica ? await tableWarnings(clinica, participantes) : []),
    ]
    const descriptions = await lerSidecarParticipantes(rootPath)
    const variaveis = await joinVariables(participantes, { own, clinica, descriptions }, options.colunaSitio)

    const id = `coorte-${randomUUID()}`
    const criadaEm = new Date().toISOString()
    const created = {
      coorteId: id,
      nome: (options.nome || dataset.name || project.name).slice(0, MAX_COHORT_NAME),
      projectId,
      rootPath,
      tabelaClinica: options.tabelaClinica ?? null,
      sal: novoSal(),
      criadaEm,
    }
    const consulta = firstQuery(randomUUID(), criadaEm, participantes)
    await gravar(id, [
      { tipo: 'estudo-criado', dados: created },
      ...(await estrutura(participantes, papeis, variaveis)),
      { tipo: 'dicionario-definido', dados: { dicionario: variaveis.dicionario } },
      { tipo: 'consulta-registrada', dados: { consulta } },
    ])
    const cohort = (await obter(id)) ?? recusar('erro.coorte.nao_encontrada', undefined, 'ENOENT')
    const { nParticipantes, nSessoes } = resumo(cohort)
    log.info(
      `[coorte] montada ${id} participantes: ${nParticipantes} sessões: ${nSessoes} papéis: ${cohort.papeis.length}`,
    )
    return avisos.length > 0 ? { ...cohort, avisos } : cohort
  })
}

interface Tables {
  /** The dataset's own, and what it says of its columns. */
  own: ParticipantTable | null
  descriptions: ParticipantsSidecar
  clinica: ParticipantTable | null
}

/** Gives the participants and their sessions what both tables say of them; where both hold a value, the clinical one counts. */
async function joinVariables(
  participantes: CohortParticipant[],
  { own, descriptions, clinica }: Tables,
  askedSite?: string,
): Promise<Variables> {
  for (const [place, participante] of participantes.entries()) {
    const [known, clinical] = [toldOf(own, place, participante), toldOf(clinica, place, participante)]
    participante.atributos = joined(known.atributos, clinical.atributos)
    participante.sessoes.forEach((session, i) => {
      const told = Object.entries(joined(known.sessoes[i]!, clinical.sessoes[i]!))
      const changed = told.filter(([coluna, value]) => value !== participante.atributos[coluna])
      if (changed.length > 0) session.atributos = Object.fromEntries(changed)
    })
    await pause.ifDue()
  }
  const [tsvColumns, clinicalColumns] = [columnsOf(own), columnsOf(clinica)]
  const colunas = [...new Set([...tsvColumns, ...clinicalColumns])]
  const colunaSitio = escolherColunaSitio(colunas, askedSite)
  const dicionario = await montarDicionario(
    participantes,
    [
      { origem: 'participants.tsv', colunas: tsvColumns, descriptions },
      { origem: 'tabela-clinica', colunas: clinicalColumns },
    ],
    colunaSitio,
  )
  return { colunas, colunaSitio, dicionario }
}

function joined(known: Told['atributos'], clinical: Told['atributos']): Told['atributos'] {
  const filled = Object.entries(clinical).filter(
    ([coluna, value]) => value !== null || !Object.hasOwn(known, coluna),
  )
  return { ...known, ...Object.fromEntries(filled) }
}

/** The roles that files of the participants have. */
function rolesOf(participantes: CohortParticipant[]): string[] {
  const papeis = new Set<string>()
  for (const { sessoes } of participantes) {
    for (const { arquivos } of sessoes) for (const papel of Object.keys(arquivos)) papeis.add(papel)
  }
  return [...papeis].sort()
}

/** Who is in the cohort and with which files, in as many events as short lines need. */
async function estrutura(
  participantes: CohortParticipant[],
  papeis: string[],
  { colunas, colunaSitio }: Variables,
): Promise<NewEvent[]> {
  const parts: CohortParticipant[][] = [[]]
  let size = 0
  for (const participante of participantes) {
    const bytes = Buffer.byteLength(JSON.stringify(participante))
    if (size > 0 && size + bytes > MAX_PART_BYTES) {
      parts.push([])
      size = 0
    }
    parts.at(-1)!.push(participante)
    size += bytes
    await pause.ifDue()
  }
  const [first, ...outros] = parts
  const structure = { participantes: first, papeis, colunas, colunaSitio }
  return [
    { tipo: 'estrutura-definida', dados: structure },
    ...outros.map((participantes) => ({ tipo: 'participantes-acrescentados', dados: { participantes } })),
  ]
}

async function gravar(id: string, eventos: NewEvent[]): Promise<void> {
  await createJournal(id, eventos).catch((error) =>
    recusar('erro.coorte.gravacao_falhou', { detalhe: diskReason(error) }, 'EIO'),
  )
}
