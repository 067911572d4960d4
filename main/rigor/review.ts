import { basename, dirname, join } from 'node:path'
import { withoutEnding } from '../../shared/files'
import { type IpcResult, messageOf } from '../../shared/result'
import { DECISOES, type MaskReviewRecord, type SegmentReview } from '../../shared/rigor'
import { isRecord, lista, numeroOuNulo, textoDe } from '../../shared/values'
import { envelope, log, Refusal, readJson, sha256DoConteudo, t, withoutUndefined } from '../app'
import { gravarJsonAtomico, tamanhoDe } from './content'
import { caminhoDe, dentroDasPastas, inteiroNaoNegativo, writeFailed } from './values'

const SUFIXO_REVISAO = '.revisao.json'
const ARQUIVO_REVISAO_SIMPLES = 'revisao.json'
const LIMITE_REVISAO_BYTES = 2 * 1024 * 1024

/** Keeps beside a revised mask who decided what about each structure, and of which files. */
export function gravarRevisao(mascara: unknown, revisao: unknown): Promise<IpcResult<{ path: string }>> {
  return envelope(async () => {
    const caminho = requireMask(mascara)
    if ((await tamanhoDe(caminho)) < 0) {
      throw new Refusal('ausente', t('erro.rigor.mascara_ausente', { arquivo: basename(caminho) }))
    }
    if (!isRecord(revisao) || !textoDe(revisao.modelId)) {
      throw new Refusal('revisao-invalida', t('erro.rigor.revisao_invalida'))
    }
    const path = caminhoDaRevisao(caminho)
    try {
      const registro: MaskReviewRecord = {
        ...normalizarRevisao(revisao),
        hashRevisada: await sha256DoConteudo(caminho),
        ...(await proposalDigest(caminhoDe(revisao.caminhoProposta))),
      }
      gravarJsonAtomico(path, registro)
    } catch (error) {
      throw writeFailed(error)
    }
    return { path }
  })
}

/** null when the mask has none that can be read. */
export function lerRevisao(mascara: unknown): Promise<IpcResult<MaskReviewRecord | null>> {
  return envelope(async () => (await reviewOf(requireMask(mascara)))?.record ?? null)
}

/** The same with the place of the record. */
export async function reviewOf(mascara: string): Promise<{ path: string; record: MaskReviewRecord } | null> {
  for (const path of [caminhoDaRevisao(mascara), join(dirname(mascara), ARQUIVO_REVISAO_SIMPLES)]) {
    const record = await lerRevisaoDe(path)
    if (record) return { path, record }
  }
  return null
}

function requireMask(valor: unknown): string {
  const caminho = caminhoDe(valor)
  if (!caminho) throw new Refusal('caminho-invalido', t('erro.rigor.caminho_invalido'))
  return caminho
}

/** "lesao.nii.gz" has "lesao.revisao.json". */
export function caminhoDaRevisao(mascara: string): string {
  return withoutEnding(mascara) + SUFIXO_REVISAO
}

export function isReview(path: string): boolean {
  return path.endsWith(SUFIXO_REVISAO) || basename(path) === ARQUIVO_REVISAO_SIMPLES
}

async function lerRevisaoDe(path: string): Promise<MaskReviewRecord | null> {
  try {
    const bytes = await tamanhoDe(path)
    if (bytes < 0 || bytes > LIMITE_REVISAO_BYTES) return null
    const registro: unknown = await readJson(path)
    return isRecord(registro) && textoDe(registro.modelId) ? (registro as unknown as MaskReviewRecord) : null
  } catch {
    return null
  }
}

async function proposalDigest(proposta: string): Promise<Pick<MaskReviewRecord, 'hashProposta'>> {
  if (!proposta) return {}
  if (!dentroDasPastas(proposta)) {
    log.warn(`[rigor] proposta fora das pastas do aplicativo (${basename(proposta)}); resumo não calculado.`)
    return {}
  }
  if ((await tamanhoDe(proposta)) < 0) return {}
  try {
    return { hashProposta: await sha256DoConteudo(proposta) }
  } catch (error) {
    log.warn('[rigor] resumo da proposta indisponível:', messageOf(error))
    return {}
  }
}

function normalizarRevisao(revisao: Record<string, unknown>): Omit<MaskReviewRecord, 'hashRevisada'> {
  const duracaoS = Number(revisao.duracaoS)
  return withoutUndefined({
    modelId: textoDe(revisao.modelId),
    modelTitulo: textoDe(revisao.modelTitulo),
    quando: new Date().toISOString(),
    segmentos: lista(revisao.segmentos).flatMap(normalizarSegmento),
    ferramentas: lista(revisao.ferramentas).map(textoDe).filter(Boolean),
    pesoSha256: textoDe(revisao.pesoSha256) || undefined,
    cardId: textoDe(revisao.cardId) || undefined,
    jobId: textoDe(revisao.jobId) || undefined,
    duracaoS: Number.isFinite(duracaoS) && duracaoS >= 0 ? duracaoS : undefined,
    observacao: textoDe(revisao.observacao) || undefined,
    revisor: normalizeReviewer(revisao.revisor),
  })
}

/** One that can't be told apart is left out; it never keeps the others from being saved. */
function normalizarSegmento(dado: unknown): SegmentReview[] {
  if (!isRecord(dado)) return []
  const id = Number(dado.id)
  const decisao = DECISOES.find((each) => each === textoDe(dado.decisao))
  if (!Number.isInteger(id) || id < 1 || id > 255 || !decisao) return []
  return [
    withoutUndefined({
      id,
      valor: inteiroNaoNegativo(dado.valor) || undefined,
      nome: textoDe(dado.nome),
      decisao,
      voxelsAdicionados: inteiroNaoNegativo(dado.voxelsAdicionados),
      voxelsRemovidos: inteiroNaoNegativo(dado.voxelsRemovidos),
      dice: numeroOuNulo(dado.dice),
      volumeMm3: numeroOuNulo(dado.volumeMm3) ?? 0,
    }),
  ]
}

function normalizeReviewer(valor: unknown): MaskReviewRecord['revisor'] {
  if (!isRecord(valor)) return undefined
  const nome = textoDe(valor.nome) || undefined
  const email = textoDe(valor.email) || undefined
  return nome || email ? withoutUndefined({ nome, email }) : undefined
}
