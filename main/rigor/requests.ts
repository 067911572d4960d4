import { CHANNELS } from '../../bridge/channels'
import { avaliar } from '../../shared/compat'
import { IMAGE_KINDS, type ImageKind } from '../../shared/files'
import type { ModelCompatibilityInput } from '../../shared/models'
import { exigirObjeto, exigirTexto, type Field, Refusal, recusar, registrarResult, t } from '../app'
import { handToJobs } from '../jobs'
import { entrada, handToModels } from '../models'
import {
  bloqueioDeRemocao,
  checkAnalysisWeights,
  conferirCongelamento,
  congelarPeso,
  frozenDigests,
  frozenWeights,
  limparCongelamento,
  listarCongelados,
  requireModel,
} from './frozen'
import { gravarFicha } from './model-card'
import { montarPacote } from './package'
import { compararReexecucao } from './rerun'
import { gravarRevisao, lerRevisao } from './review'
import { finishRecords, followRun } from './run-record'
import { hiderOfSources } from './source-names'
import { gravarValidacao, listarValidacoes } from './validations'
import { dentroDasPastas, listProjectFoldersWith } from './values'

const MAX_TEXTO = 2000
/** What earlier runs still have to record waits until the window is there. */
const FINISH_AFTER_MS = 5000
const MAX_CANDIDATOS = 200

export function registrarRigor(projectFolders: () => string[]): void {
  listProjectFoldersWith(projectFolders)
  handToJobs({ checkAnalysisWeights, followRun, frozenWeights, hiderOfSources })
  handToModels({ bloqueioDeRemocao, frozenDigests })
  setTimeout(finishRecords, FINISH_AFTER_MS).unref()

  registrarResult(CHANNELS.modelsCompat, async ([id, candidatos]) => {
    const modelo = entrada(requireModel(texto(id, 'campo.modelo')))
    return { ok: true, data: avaliar(modelo, candidatesIn(candidatos), t) }
  })
  registrarResult(CHANNELS.modelsFicha, ([id, pasta]) =>
    gravarFicha(texto(id, 'campo.modelo'), caminhoPermitido(pasta, 'campo.pasta')),
  )
  registrarResult(CHANNELS.maskReviewSave, ([mascara, revisao]) =>
    gravarRevisao(caminhoPermitido(mascara, 'campo.arquivo_nifti'), objeto(revisao, 'campo.revisao')),
  )
  registrarResult(CHANNELS.maskReviewRead, ([mascara]) =>
    lerRevisao(caminhoPermitido(mascara, 'campo.arquivo_nifti')),
  )
  registrarResult(CHANNELS.freezeList, ([projeto]) => listarCongelados(texto(projeto, 'campo.projeto')))
  registrarResult(CHANNELS.freezeSet, ([projeto, modelo]) =>
    congelarPeso(texto(projeto, 'campo.projeto'), texto(modelo, 'campo.modelo')),
  )
  registrarResult(CHANNELS.freezeClear, ([projeto, modelo]) =>
    limparCongelamento(texto(projeto, 'campo.projeto'), optionalText(modelo, 'campo.modelo')),
  )
  registrarResult(CHANNELS.freezeCheck, ([projeto, modelo]) =>
    conferirCongelamento(texto(projeto, 'campo.projeto'), texto(modelo, 'campo.modelo')),
  )
  registrarResult(CHANNELS.validationList, ([modelo]) =>
    listarValidacoes(optionalText(modelo, 'campo.modelo')),
  )
  registrarResult(CHANNELS.validationSave, ([registro]) =>
    gravarValidacao(objeto(registro, 'campo.validacao')),
  )
  registrarResult(CHANNELS.provPackage, ([escopo, id]) =>
    montarPacote(texto(escopo, 'campo.escopo'), texto(id, 'campo.execucao')),
  )
  registrarResult(CHANNELS.provRerun, ([id]) => compararReexecucao(texto(id, 'campo.execucao')))
}

function texto(valor: unknown, campo: Field): string {
  return asInput(() => exigirTexto(valor, campo, MAX_TEXTO))
}

function optionalText(valor: unknown, campo: Field): string | undefined {
  return valor === undefined || valor === null ? undefined : texto(valor, campo)
}

function objeto(valor: unknown, campo: Field): Record<string, unknown> {
  return asInput(() => exigirObjeto(valor, campo))
}

function caminhoPermitido(valor: unknown, campo: Field): string {
  const caminho = texto(valor, campo)
  if (!dentroDasPastas(caminho)) recusar('erro.ipc.caminho_fora_das_pastas', undefined, 'path-forbidden')
  return caminho
}

function candidatesIn(valor: unknown): ModelCompatibilityInput[] {
  if (valor === undefined || valor === null) return []
  if (!Array.isArray(valor)) {
    recusar('erro.ipc.esperada_lista', { campo: t('campo.entradas') }, 'entrada-invalida')
  }
  return valor.slice(0, MAX_CANDIDATOS).map((item) => {
    const candidato = objeto(item, 'campo.arquivo')
    const isKind = IMAGE_KINDS.includes(candidato.kind as ImageKind)
    const kind = isKind ? (candidato.kind as ImageKind) : 'unknown'
    return { ...candidato, path: texto(candidato.path, 'campo.arquivo'), kind }
  })
}

/** Whatever is wrong with an argument, these requests answer one code. */
function asInput<T>(validar: () => T): T {
  try {
    return validar()
  } catch (error) {
    throw error instanceof Refusal ? new Refusal('entrada-invalida', error.message) : error
  }
}
