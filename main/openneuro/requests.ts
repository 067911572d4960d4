import { CHANNELS } from '../../bridge/channels'
import type { DatasetSearchParams } from '../../shared/openneuro'
import {
  exigirId,
  exigirObjeto,
  exigirTexto,
  optionalWholeNumber,
  registrarResult,
  registrarValor,
  textoOpcional,
  withoutUndefined,
} from '../app'
import { getDataset, getSnapshotFiles, getStats, search } from '.'

const ORDENACOES = ['newest', 'oldest', 'activity', 'relevance'] as const
const MAX_CURSOR = 500

export function registrarNeuro(): void {
  registrarResult(CHANNELS.neuroSearch, ([parametros]) => search(validarBusca(parametros)))
  registrarResult(CHANNELS.neuroDataset, ([id]) => getDataset(exigirId(id, 'campo.dataset')))
  registrarResult(CHANNELS.neuroFiles, ([id, versao, diretorio]) =>
    getSnapshotFiles(
      exigirId(id, 'campo.dataset'),
      exigirTexto(versao, 'campo.versao', 128),
      textoOpcional(diretorio, 'campo.diretorio', 300) ?? null,
    ),
  )
  registrarValor(CHANNELS.neuroStats, getStats, () => ({ datasets: null, participants: null }))
}

/** Only the number of results can be refused; whatever else is malformed is left out of the search. */
function validarBusca(valor: unknown): DatasetSearchParams {
  if (valor === null || valor === undefined) return {}
  const { q, modality, sort, first, after } = exigirObjeto(valor, 'campo.parametros_busca')
  return withoutUndefined({
    q: startOfText(q, 300),
    modality: startOfText(modality, 40),
    sort: ORDENACOES.find((ordem) => ordem === sort),
    first: optionalWholeNumber(first, 'campo.quantidade', 1, 100),
    after: typeof after === 'string' && after && after.length <= MAX_CURSOR ? after : undefined,
  })
}

function startOfText(valor: unknown, maximo: number): string | undefined {
  return (typeof valor === 'string' && valor.trim().slice(0, maximo)) || undefined
}
