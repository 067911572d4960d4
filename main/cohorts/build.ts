import { randomUUID } from 'node:crypto'
import type { Cohort, CohortBuildOptions, CohortParticipant, DataDictionaryEntry } from '../../shared/cohorts'
import type { IpcResult } from '../../shared/result'
import type { BidsDataset } from '../../shared/workspace'
import { diskReason, envelope, log, pause, recusar, requireAnswers } from '../app'
import { listProjects } from '../workspace'
import { conferirTabela, lerTabelaClinica } from './clinical-table'
import { avisosDoConjunto, lerConjunto, participantesDe } from './dataset'
import { montarDicionario } from './dictionary'
import { MAX_NOME } from './edits'
import { criarJornal, type NovoEvento } from './journal'
import {
  atributosEm,
  colunasDe,
  escolherColunaSitio,
  lerSidecarParticipantes,
  normalizarRotulo,
  type ParticipantTable,
  tabelaPorParticipante,
} from './participant-tables'
import { novoSal } from './pseudonyms'
import { obter, primeiraConsulta, resumo } from './records'

/** Of participants in one line of the journal: a long line holds everything else up while it is read. */
const MAX_BYTES_PARTE = 512 * 1024

interface Variaveis {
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
    const clinica = options.tabelaClinica ? await lerTabelaClinica(options.tabelaClinica) : null
    const dataset = await lerConjunto(project.rootPath)
    const participantes = await participantesDe(dataset)
    const avisos = avisosDoConjunto(dataset)
    if (clinica) avisos.push(...conferirTabela(clinica, participantes))
    const variaveis = await juntarVariaveis(participantes, dataset, clinica, options.colunaSitio)

    const id = `coorte-${randomUUID()}`
    const criadaEm = new Date().toISOString()
    const criado = {
      coorteId: id,
      nome: (options.nome || dataset.name || project.name).slice(0, MAX_NOME),
      projectId,
      rootPath: dataset.rootPath,
      tabelaClinica: options.tabelaClinica ?? null,
      sal: novoSal(),
      criadaEm,
    }
    const consulta = primeiraConsulta(randomUUID(), criadaEm, participantes)
    await gravar(id, [
      { tipo: 'estudo-criado', dados: criado },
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
async function juntarVariaveis(
  participantes: CohortParticipant[],
  { participantsTsv, rootPath }: BidsDataset,
  clinica: ParticipantTable | null,
  sitioPedido?: string,
): Promise<Variaveis> {
  const doConjunto = participantsTsv && (await tabelaPorParticipante(participantsTsv))
  for (const participante of participantes) {
    const rotulo = normalizarRotulo(participante.id)
    participante.atributos = { ...atributosEm(doConjunto, rotulo), ...atributosEm(clinica, rotulo) }
    await pause.ifDue()
  }
  const [doTsv, daClinica] = [colunasDe(doConjunto), colunasDe(clinica)]
  const colunas = [...new Set([...doTsv, ...daClinica])]
  const colunaSitio = escolherColunaSitio(colunas, sitioPedido)
  const descricoes = await lerSidecarParticipantes(rootPath)
  const dicionario = await montarDicionario(
    participantes,
    [
      { origem: 'participants.tsv', colunas: doTsv, descricoes },
      { origem: 'tabela-clinica', colunas: daClinica },
    ],
    colunaSitio,
  )
  return { colunas, colunaSitio, dicionario }
}

/** Who is in the cohort and with which files, in as many events as short lines need. */
async function estrutura(
  participantes: CohortParticipant[],
  { colunas, colunaSitio }: Variaveis,
): Promise<NovoEvento[]> {
  const papeis = new Set<string>()
  const partes: CohortParticipant[][] = [[]]
  let size = 0
  for (const participante of participantes) {
    for (const { arquivos } of participante.sessoes) {
      for (const papel of Object.keys(arquivos)) papeis.add(papel)
    }
    const bytes = Buffer.byteLength(JSON.stringify(participante))
    if (size > 0 && size + bytes > MAX_BYTES_PARTE) {
      partes.push([])
      size = 0
    }
    partes.at(-1)!.push(participante)
    size += bytes
    await pause.ifDue()
  }
  const [primeiros, ...outros] = partes
  const definida = { participantes: primeiros, papeis: [...papeis].sort(), colunas, colunaSitio }
  return [
    { tipo: 'estrutura-definida', dados: definida },
    ...outros.map((participantes) => ({ tipo: 'participantes-acrescentados', dados: { participantes } })),
  ]
}

async function gravar(id: string, eventos: NovoEvento[]): Promise<void> {
  await criarJornal(id, eventos).catch((error) =>
    recusar('erro.coorte.gravacao_falhou', { detalhe: diskReason(error) }, 'EIO'),
  )
}
