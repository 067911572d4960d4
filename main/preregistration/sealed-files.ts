import { mkdir, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { IpcResult } from '../../shared/result'
import { isRecord, trimmed } from '../../shared/values'
import {
  dataOf,
  envelope,
  fileReasonOf,
  formatSize,
  paths,
  readRegularFile,
  recusar,
  replaceFile,
  requireAnswers,
  safeResolve,
  writablePlace,
} from '../app'
import { conferirDestinoDeGravacao } from '../rigor'
import { refuseUnsaved, requirePlan } from './plans'
import type { SealCheckResult } from './records'
import { conferirDocumento, documentoDe } from './seals'

const MAX_BYTES = 64 * 1024 * 1024

export function conferirPlano(id: unknown): Promise<IpcResult<SealCheckResult>> {
  return envelope(() => {
    const plano = requirePlan(id)
    return conferirDocumento(documentoDe(plano) ?? { planoId: plano.id })
  })
}

/** Writes what others need to check a plan's seals, into the workspace unless a place is named. */
export function exportarSelado(
  id: unknown,
  destino: unknown,
): Promise<IpcResult<{ caminho: string; hash: string }>> {
  return envelope(async () => {
    const plano = requirePlan(id)
    const document = documentoDe(plano) ?? recusar('erro.prereg.nao_selado', undefined, 'NAO_SELADO')
    const caminho = trimmed(destino) ? exigirCaminho(destino) : defaultPath(plano.id)
    await requireAnswers(caminho)
    dataOf(conferirDestinoDeGravacao(caminho))
    const place = writablePlace(caminho)
    try {
      await mkdir(dirname(place), { recursive: true })
      await replaceFile(place, (file) => file.writeFile(`${JSON.stringify(document, null, 2)}\n`))
    } catch (error) {
      refuseUnsaved(error)
    }
    return { caminho, hash: conferirDocumento(document).hash }
  })
}

/** A plan's id may hold what leads elsewhere in a path. */
function defaultPath(id: string): string {
  const folder = join(paths.workspaceDir(), 'pre-registro')
  const name = `${id}.plano-selado.json`
  return basename(name) === name && dirname(join(folder, name)) === folder
    ? join(folder, name)
    : refuseDestination()
}

function exigirCaminho(valor: unknown): string {
  return safeResolve(valor) ?? refuseDestination()
}

function refuseDestination(): never {
  return recusar('erro.prereg.destino_invalido', undefined, 'DESTINO_INVALIDO')
}

export function verificarArquivoSelado(caminho: unknown): Promise<IpcResult<SealCheckResult>> {
  return envelope(async () => {
    const text = await lerTexto(exigirCaminho(caminho))
    let document: unknown
    try {
      document = JSON.parse(text)
    } catch (error) {
      recusar('erro.prereg.json_invalido', { detalhe: (error as Error).message }, 'JSON_INVALIDO')
    }
    if (!isRecord(document) || document.formato !== 'trevalion-pre-registro') {
      recusar('erro.prereg.formato_desconhecido', undefined, 'FORMATO_DESCONHECIDO')
    }
    return conferirDocumento(document)
  })
}

async function lerTexto(path: string): Promise<string> {
  let detalhe: string
  try {
    const { size } = await stat(path)
    if (size <= MAX_BYTES) return (await readRegularFile(path)).toString('utf8')
    detalhe = `${formatSize(size)} > ${formatSize(MAX_BYTES)}`
  } catch (error) {
    detalhe = fileReasonOf(error)
  }
  return recusar('erro.prereg.arquivo_ilegivel', { arquivo: path, detalhe }, 'ARQUIVO_ILEGIVEL')
}
