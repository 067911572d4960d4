import { CHANNELS } from '../../bridge/channels'
import type { ConversionOptions } from '../../shared/convert'
import { exigirCaminho, exigirObjeto, registrarResult } from '../app'
import { convertFile } from '.'

export function registerConversion(): void {
  registrarResult(CHANNELS.imgConvert, ([caminho, opcoes]) =>
    convertFile(exigirCaminho(caminho, 'campo.arquivo_converter'), validarOpcoesDeConversao(opcoes)),
  )
}

/** The options that force a reader are kept for the back end's own callers. */
function validarOpcoesDeConversao(valor: unknown): ConversionOptions {
  if (valor === null || valor === undefined) return {}
  return exigirObjeto(valor, 'campo.opcoes_conversao').force === true ? { force: true } : {}
}
