import { readdir, stat } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { detectExt, ENDINGS, EXT_KIND } from '../../shared/files'
import type { IpcResult } from '../../shared/result'
import type { RSessionEvalResult, RSessionLoadRequest } from '../../shared/session'
import { dataOf, envelope, Refusal, safeResolve, t } from '../app'
import { needsConversion } from '../convert'
import { toRLiteral } from '../r'
import { evalInSession } from './evaluation'

const NOME_OBJETO_VALIDO = /^[A-Za-z][A-Za-z0-9._]{0,63}$/
/** Volumes and tables that are read with a word on what came. */
const EXT_VOLUME = new Set(ENDINGS.session.volume)
const EXT_TABELA = new Set(ENDINGS.session.table)
const RECORDING_EXT = new Set(ENDINGS.session.recording)
/** Of the foreign formats, those that no reader makes a volume, a recording or a surface of. */
const NEVER_LOADED = new Set(ENDINGS.session.never)
const MANIFESTS = ['sinal.json', 'conversao.json', 'malha.json']

/** Reads a file, or the folder of a converted one, into an object of the session. */
export async function loadImageIntoSession({
  path,
  objectName,
}: RSessionLoadRequest): Promise<IpcResult<RSessionEvalResult>> {
  return envelope(async () => {
    const name = typeof objectName === 'string' ? objectName.trim() : ''
    if (!NOME_OBJETO_VALIDO.test(name)) {
      throw new Refusal('ENAME', t('erro.sessao_r.nome_objeto_invalido'))
    }
    const target = safeResolve(path)
    if (!target) throw new Refusal('EPATH', t('erro.sessao_r.caminho_invalido'))
    return dataOf(await evalInSession(await codeToLoad(target, name)))
  })
}

async function codeToLoad(target: string, name: string): Promise<string> {
  const found = await stat(target).catch(() => {
    throw new Refusal('ENOENT', t('erro.sessao_r.arquivo_nao_encontrado', { caminho: target }))
  })
  const file = basename(target).toLowerCase()
  if (found.isDirectory()) {
    const names = await readdir(target)
    const manifest = MANIFESTS.find((manifest) => names.includes(manifest))
    if (!manifest && needsConversion(target)) return reading('pg_ler', target, name)
    if (!manifest) throw new Refusal('ENOCONV', t('erro.sessao_r.pasta_sem_conversao'))
    return reading(manifest === 'sinal.json' ? 'pg_ler_sinal' : 'pg_ler', target, name)
  }
  // R would wait for ever for a pipe.
  if (!found.isFile()) throw new Refusal('ENOTFILE', t('erro.arquivo.incomum'))
  if (file === 'sinal.json') return reading('pg_ler_sinal', dirname(target), name)
  if (MANIFESTS.includes(file)) return reading('pg_ler', target, name)

  const extension = detectExt(file)
  if (EXT_VOLUME.has(extension)) {
    return `${name} <- tv_read_nifti(${toRLiteral(target)})
cat("Volume carregado no objeto '${name}'.\\n")
pg_resumo(${name})`
  }
  if (EXT_TABELA.has(extension)) {
    return `${name} <- tv_read_table(${toRLiteral(target)}, whole = TRUE)
cat(sprintf("Tabela carregada no objeto '${name}': %d linha(s) x %d coluna(s).\\n", nrow(${name}), ncol(${name})))
utils::head(${name}, 10)`
  }
  const foreign = needsConversion(target) && !NEVER_LOADED.has(extension)
  if (foreign || RECORDING_EXT.has(extension)) return reading('pg_ler', target, name)
  throw refusalOf(extension)
}

function reading(reader: string, path: string, name: string): string {
  return `${name} <- ${reader}(${toRLiteral(path)})
${name}`
}

function refusalOf(extensao: string): Refusal {
  const kind = EXT_KIND.get(extensao)
  if (kind === 'dicom') return new Refusal('EDICOM', t('erro.sessao_r.dicom_no_visualizador'))
  if (kind === 'eeg') return new Refusal('ENEEDSCONV', t('erro.sessao_r.eeg_precisa_conversao'))
  if (!extensao) return new Refusal('EUNSUPPORTED', t('erro.sessao_r.sem_extensao'))
  return new Refusal('EUNSUPPORTED', t('erro.sessao_r.formato_nao_carregado', { extensao }))
}
