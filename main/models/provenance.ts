import { open, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../shared/values'
import { readJson, t, writeFileAtomic } from '../app'
import { aceiteDe, type ModelTermsAcceptance } from './acceptance'
import { nomeDaLicenca, tituloDoModelo } from './catalogue'
import { type ModelDefinition, nomeDoArquivo } from './definition'
import { modelDir } from './folders'
import { repositoryAddress } from './hub'

const PROVENANCE_FILE = 'procedencia.json'
const LICENCE_FILE = 'LICENCA.txt'

/** What a model's folder says of its weights, in `procedencia.json`. */
export interface ModelProvenance {
  id: string
  repo?: string
  titulo: string
  runtime: string
  licenca: string
  licencaUrl?: string
  usoComercial: boolean
  baixadoEm: string
  arquivos: ProvenWeight[]
  /** The hub's revision. */
  commit?: string
  aceite?: ModelTermsAcceptance
}

export interface ProvenWeight {
  arquivo: string
  /** The address, or the path, that the file came from. */
  origem: string
  bytes: number
  /** Of the file as it lies here. */
  sha256: string
  pacote?: { url: string; membro: string; sha256?: string }
}

/** null when the folder has no record, or that of another model. */
export async function lerProcedencia(id: string): Promise<ModelProvenance | null> {
  try {
    const found: unknown = await readJson(join(modelDir(id), PROVENANCE_FILE))
    const isOurs = isRecord(found) && found.id === id && Array.isArray(found.arquivos)
    return isOurs ? (found as unknown as ModelProvenance) : null
  } catch {
    return null
  }
}

/** Whether the weights that the catalogue lists are here. Judged by the record and the sizes: nothing is read again. */
export async function estaCompleto({ id, arquivos }: ModelDefinition): Promise<boolean> {
  const recorded = (await lerProcedencia(id))?.arquivos
  if (!recorded) return false
  for (const file of arquivos) {
    const arquivo = nomeDoArquivo(file)
    const item = recorded.find((item) => item?.arquivo === arquivo)
    if (!item || (file.sha256 && item.sha256 !== file.sha256)) return false
    const found = await stat(join(modelDir(id), arquivo)).catch(() => null)
    if (!found?.isFile() || found.size !== file.bytes) return false
  }
  return true
}

/** Written last of all, the terms first: it is the record that makes a folder count as a model. */
export async function writeRecords(
  definition: ModelDefinition,
  folder: string,
  { arquivos, terms, commit }: { arquivos: ProvenWeight[]; terms: string | null; commit?: string | null },
): Promise<void> {
  const { id, repo, runtime, licencaUrl, usoComercial } = definition
  const aceite = aceiteDe(id)
  const provenance: ModelProvenance = {
    id,
    repo,
    titulo: tituloDoModelo(definition),
    runtime,
    licenca: nomeDaLicenca(definition),
    licencaUrl,
    usoComercial,
    baixadoEm: new Date().toISOString(),
    arquivos,
    ...(commit && { commit }),
    ...(aceite && { aceite }),
  }
  // After a power cut the disk could hold the record, and of the weights only the sizes.
  for (const { arquivo } of arquivos) await flush(join(folder, arquivo))
  writeFileAtomic(join(folder, LICENCE_FILE), montarLicenca(definition, terms))
  writeFileAtomic(join(folder, PROVENANCE_FILE), `${JSON.stringify(provenance, null, 2)}\n`)
}

async function flush(path: string): Promise<void> {
  // Windows flushes only what may be written; elsewhere somebody's write-protected file will do.
  const file = await open(path, process.platform === 'win32' ? 'r+' : 'r')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
}

/** What `LICENCA.txt` says. */
function montarLicenca(definition: ModelDefinition, terms: string | null): string {
  const { id, usoComercial, licencaUrl } = definition
  const endereco = licencaUrl ?? t('modelos.licenca.nao_conhecido')
  const origem = repositoryAddress(definition) ?? t('modelos.licenca.nao_conhecido')
  return `${[
    t('modelos.licenca.cabecalho'),
    '',
    `${t('modelos.licenca.campo_modelo')}: ${tituloDoModelo(definition)} (${id})`,
    `${t('modelos.licenca.campo_origem')}: ${origem}`,
    `${t('modelos.licenca.campo_licenca')}: ${nomeDaLicenca(definition)}`,
    `${t('modelos.licenca.campo_endereco')}: ${endereco}`,
    `${t('modelos.licenca.campo_uso_comercial')}: ${t(`modelos.licenca.${usoComercial ? 'uso_permitido' : 'uso_proibido'}`)}`,
    `${t('modelos.licenca.campo_aceite')}: ${aceiteDe(id)?.aceitoEm ?? t('modelos.licenca.sem_aceite')}`,
    '',
    ...(usoComercial ? [] : [t('modelos.licenca.aviso_academico'), '']),
    t('modelos.licenca.texto_original'),
    '',
    terms ?? t('modelos.licenca.texto_indisponivel', { endereco }),
  ].join('\n')}\n`
}
