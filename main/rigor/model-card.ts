import { join } from 'node:path'
import { type IpcResult, messageOf } from '../../shared/result'
import { MODEL_CARD_FILE, type ModelCardRecord } from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import { codeOf, currentHost, digestOf, envelope, idiomaAtual, log, Refusal, readJson, t } from '../app'
import { entrada, nomeDaLicenca, nomeDoArquivo } from '../models'
import { gravarJsonAtomico, tamanhoDe } from './content'
import { pastaDoModelo, requireModel } from './frozen'
import { caminhoDe, writeFailed } from './values'

/**
 * A model as it is on this machine, with the digests of its weights: those given, by path, or else those proven when
 * the weights arrived.
 */
export async function montarFicha(
  modelo: unknown,
  digests?: ReadonlyMap<string, string>,
): Promise<ModelCardRecord> {
  const definition = requireModel(modelo)
  const { id: modelId, licencaUrl = '', usoComercial } = definition
  const pasta = pastaDoModelo(modelId)
  const recorded = digests ? null : await resumosGravados(pasta, modelId)
  const pesos: ModelCardRecord['pesos'] = []
  for (const file of definition.arquivos) {
    const arquivo = nomeDoArquivo(file)
    const path = join(pasta, arquivo)
    const presente = (await tamanhoDe(path)) >= 0
    const sha256Local = recorded
      ? (recorded.get(arquivo) ?? (presente ? await localDigest(path, modelId) : ''))
      : (digests?.get(path) ?? '')
    pesos.push({ arquivo, bytes: file.bytes, sha256Catalogo: file.sha256 ?? '', sha256Local, presente })
  }
  return {
    modelId,
    registradoEm: new Date().toISOString(),
    appVersao: currentHost().facts().appVersion,
    idioma: idiomaAtual(),
    catalogo: entrada(definition),
    pesos,
    licenca: { nome: nomeDaLicenca(definition), url: licencaUrl, usoComercial },
    pastaDoModelo: pasta,
  }
}

/** What was proven when the weights arrived: no need to read gigabytes again. */
async function resumosGravados(pasta: string, modelId: string): Promise<Map<string, string>> {
  try {
    const record: unknown = await readJson(join(pasta, 'procedencia.json'))
    const files = lista(isRecord(record) && record.arquivos).filter(isRecord)
    const digests = files.map(({ arquivo, sha256 }) => [textoDe(arquivo), textoDe(sha256)] as const)
    return new Map(digests.filter(([arquivo, sha256]) => arquivo && sha256))
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') {
      log.warn(`[rigor] procedência de ${modelId} ilegível:`, messageOf(error))
    }
    return new Map()
  }
}

async function localDigest(path: string, modelId: string): Promise<string> {
  try {
    return (await digestOf(path)).sha256
  } catch (error) {
    log.warn(`[rigor] resumo local de ${modelId} indisponível:`, path, messageOf(error))
    return ''
  }
}

export function gravarFicha(modelo: unknown, destino: unknown): Promise<IpcResult<{ path: string }>> {
  return envelope(async () => {
    const pasta = caminhoDe(destino)
    if (!pasta) throw new Refusal('caminho-invalido', t('erro.rigor.pasta_invalida'))
    const ficha = await montarFicha(modelo)
    const path = join(pasta, MODEL_CARD_FILE)
    try {
      gravarJsonAtomico(path, ficha)
    } catch (error) {
      throw writeFailed(error)
    }
    log.info(`[rigor] ficha de ${ficha.modelId} congelada em`, path)
    return { path }
  })
}
