import { CHANNELS } from '../../bridge/channels'
import {
  type Campo,
  exigirObjeto,
  exigirTexto,
  isPathInside,
  Refusal,
  raizesPermitidas,
  recusar,
  registrarResult,
} from '../app'
import { compararReexecucao } from './rerun'
import { gravarRevisao, lerRevisao } from './review'

const MAX_TEXTO = 2000

export function registrarRigor(): void {
  registrarResult(CHANNELS.maskReviewSave, ([mascara, revisao]) =>
    gravarRevisao(caminhoPermitido(mascara, 'campo.arquivo_nifti'), objeto(revisao, 'campo.revisao')),
  )
  registrarResult(CHANNELS.maskReviewRead, ([mascara]) =>
    lerRevisao(caminhoPermitido(mascara, 'campo.arquivo_nifti')),
  )
  registrarResult(CHANNELS.provRerun, ([id]) => compararReexecucao(texto(id, 'campo.execucao')))
}

function texto(valor: unknown, campo: Campo): string {
  return comoEntrada(() => exigirTexto(valor, campo, MAX_TEXTO))
}

function objeto(valor: unknown, campo: Campo): Record<string, unknown> {
  return comoEntrada(() => exigirObjeto(valor, campo))
}

function caminhoPermitido(valor: unknown, campo: Campo): string {
  const caminho = texto(valor, campo)
  if (!raizesPermitidas().some((raiz) => isPathInside(caminho, raiz))) {
    recusar('erro.ipc.caminho_fora_das_pastas', undefined, 'path-forbidden')
  }
  return caminho
}

/** Whatever is wrong with an argument, these requests answer one code. */
function comoEntrada<T>(validar: () => T): T {
  try {
    return validar()
  } catch (error) {
    throw error instanceof Refusal ? new Refusal('entrada-invalida', error.message) : error
  }
}
