import { randomUUID } from 'node:crypto'
import type { Cohort, CohortBuildOptions, CohortParticipant, DataDictionaryEntry } from '../../shared/cohorts'
import type { IpcResult } from '../../shared/result'
import type { BidsDataset } from '../../shared/workspace'
import { diskReason, envelope, log, pause, recusar, requireAnswers } from '../app'
import { listProjects } from '../workspace'
import { checkTable, readClinicalTable } from './clinical-table'
import { datasetWarnings, participantsOf, readDataset } from './dataset'
import { montarDicionario } from './dictionary'
import { MAX_NAME } from './edits'
import { createJournal, type NewEvent } from './journal'
import {
  attributesIn,
  columnsOf,
  escolherColunaSitio,
  lerSidecarParticipantes,
  normalizarRotulo,
  type ParticipantTable,
  tabelaPorParticipante,
} from './participant-tables'
import { novoSal } from './pseudonyms'
import { firstQuery, obter, resumo } from './records'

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
    const clinica = options.tabelaClinica ? await readClinicalTable(options.tabelaClinica) : null
    const dataset = await readDataset(project.rootPath)
    const participantes = await participantsOf(dataset)
    const avisos = datasetWarnings(dataset)
    if (clinica) avisos.push(...checkTable(clinica, participantes))
    const variaveis = await joinVariables(participantes, dataset, clinica, options.colunaSitio)

    const id = `coorte-${randomUUID()}`
    const criadaEm = new Date().toISOString()
    const created = {
      coorteId: id,
      nome: (options.nome || dataset.name || project.name).slice(0, MAX_NAME),
      projectId,
      rootPath: dataset.rootPath,
      tabelaClinica: options.tabelaClinica ?? null,
      sal: novoSal(),
      criadaEm,
    }
    const consulta = firstQuery(randomUUID(), criadaEm, participantes)
    await gravar(id, [
      { tipo: 'estudo-criado', dados: created },
      ...(await estrutura(participantes, variaveis)),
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

/** Gives the participants what both tables say of them; where both speak, the clinical one counts. */
async function joinVariables(
  participantes: CohortParticipant[],
  { participantsTsv, rootPath }: BidsDataset,
  clinica: ParticipantTable | null,
  askedSite?: string,
): Promise<Variables> {
  const datasetTable = participantsTsv && (await tabelaPorParticipante(participantsTsv))
  for (const participante of participantes) {
    const rotulo = normalizarRotulo(participante.id)
    participante.atributos = { ...attributesIn(datasetTable, rotulo), ...attributesIn(clinica, rotulo) }
    await pause.ifDue()
  }
  const [tsvColumns, clinicalColumns] = [columnsOf(datasetTable), columnsOf(clinica)]
  const colunas = [...new Set([...tsvColumns, ...clinicalColumns])]
  const colunaSitio = escolherColunaSitio(colunas, askedSite)
  const descriptions = await lerSidecarParticipantes(rootPath)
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

/** Who is in the cohort and with which files, in as many events as short lines need. */
async function estrutura(
  participantes: CohortParticipant[],
  { colunas, colunaSitio }: Variables,
): Promise<NewEvent[]> {
  const papeis = new Set<string>()
  const parts: CohortParticipant[][] = [[]]
  let size = 0
  for (const participante of participantes) {
    for (const { arquivos } of participante.sessoes) {
      for (const papel of Object.keys(arquivos)) papeis.add(papel)
    }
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
  const structure = { participantes: first, papeis: [...papeis].sort(), colunas, colunaSitio }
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
