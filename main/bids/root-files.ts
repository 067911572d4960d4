import { join } from 'node:path'
import { isRecord } from '../../shared/values'
import { digestOf, type FileDigest, readRegularFile, t } from '../app'
import { exists, gravarTexto, jsonOf, writeFailure } from './files'
import { VERSAO_BIDS } from './naming'
import type { DicomBidsCheck, DicomBidsRequest } from './records'

/** A file of the dataset itself. People complete these by hand. */
export interface RootFile {
  nome: string
  /** What to write; a JSON file that is there already is handed over, to be kept as far as possible. */
  conteudo: (before: Record<string, unknown>) => string
}

/** What BIDS leaves to each lab, so that a validator doesn't look into it. */
const KEPT_FOLDER = 'sourcedata'

/**
 * Writes a root file, or keeps the one that is there. Even when files are replaced, nothing that people wrote is lost:
 * a text that makes way is kept in a folder beside.
 */
export async function gravarDaRaiz(
  { destino, sobrescrever }: DicomBidsRequest,
  { nome, conteudo }: RootFile,
  pendencias: Set<string>,
): Promise<FileDigest> {
  const path = join(destino, nome)
  const here = await exists(path)
  if (here && !sobrescrever) {
    pendencias.add(t('dicombids.pendencia.arquivo_preservado', { arquivo: nome }))
    return digestOf(path).catch((error) => {
      throw writeFailure(path, error)
    })
  }
  const before = here ? await readText(path) : ''
  const known = parseRecord(before)
  const text = conteudo(known ?? {})
  if (!known && before.trim() && before !== text) {
    const kept = `${KEPT_FOLDER}/${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}-${nome}`
    await gravarTexto(join(destino, kept), before, true)
    pendencias.add(t('dicombids.pendencia.arquivo_guardado', { arquivo: nome, guardado: kept }))
  }
  return gravarTexto(path, text, true)
}

async function readText(path: string): Promise<string> {
  try {
    return (await readRegularFile(path)).toString('utf8')
  } catch (error) {
    throw writeFailure(path, error)
  }
}

function parseRecord(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text.replace(/^\uFEFF/, ''))
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

export function descricaoDoConjunto({ nomeDoConjunto, autores, licenca }: DicomBidsRequest): RootFile {
  const generator = { Name: 'Trevalion Lumacrest', Description: t('dicombids.descritor.gerado_por') }
  const conteudo = (before: Record<string, unknown>) => {
    const others = [before.GeneratedBy].flat().filter((one) => isRecord(one) && one.Name !== generator.Name)
    const given = {
      Name: nomeDoConjunto,
      BIDSVersion: VERSAO_BIDS,
      DatasetType: 'raw',
      GeneratedBy: [generator, ...others],
      ...(autores && { Authors: autores }),
      ...(licenca && { License: licenca }),
    }
    return jsonOf({ ...given, ...before, ...given })
  }
  return { nome: 'dataset_description.json', conteudo }
}

export function dicionarioDeParticipantes(): RootFile {
  const given = { participant_id: { Description: t('dicombids.descritor.participant_id') } }
  return { nome: 'participants.json', conteudo: (before) => jsonOf({ ...given, ...before }) }
}

export function leiaMe(
  { nomeDoConjunto, series }: DicomBidsRequest,
  participantes: number,
  { avisos }: DicomBidsCheck,
): RootFile {
  const counts = {
    series: series.filter(({ confirmada }) => confirmada).length,
    participantes,
    data: new Date().toISOString().slice(0, 10),
  }
  const lines = [
    `# ${nomeDoConjunto}`,
    '',
    t('dicombids.leiame.origem'),
    '',
    t('dicombids.leiame.contagens', counts),
    '',
    t('dicombids.leiame.confirmacao'),
    '',
  ]
  if (avisos.length) {
    lines.push(t('dicombids.leiame.avisos'), '', ...avisos.map(({ frase }) => `- ${frase}`), '')
  }
  return { nome: 'README', conteudo: () => lines.join('\n') }
}
