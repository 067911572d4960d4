import { CHANNELS } from '../../bridge/channels'
import { exigirCaminho, exigirId, recusar, registrarResult, registrarValor } from '../app'
import { handToJobs } from '../jobs'
import {
  acceptLicense,
  cancelModel,
  definicoes,
  ensureModel,
  installLocalModel,
  isModelId,
  listModels,
  removeModel,
  statusModels,
} from '.'
import { finishSwaps } from './folders'

export function registrarModelos(): void {
  finishSwaps()
  handToJobs({ modelIds: () => definicoes().map(({ id }) => id), ensureModel })
  registrarValor(CHANNELS.modelsList, listModels, () => [])
  registrarResult(CHANNELS.modelsStatus, ([id]) =>
    id === null || id === undefined ? statusModels() : statusModels(exigirIdDeModelo(id)),
  )
  registrarResult(CHANNELS.modelsEnsure, ([id]) => ensureModel(exigirIdDeModelo(id)))
  registrarResult(CHANNELS.modelsAccept, ([id]) => acceptLicense(exigirIdDeModelo(id)))
  registrarResult(CHANNELS.modelsCancel, ([id]) => cancelModel(exigirIdDeModelo(id)))
  registrarResult(CHANNELS.modelsRemove, ([id]) => removeModel(exigirIdDeModelo(id)))
  registrarResult(CHANNELS.modelsInstallLocal, ([id, pasta]) =>
    installLocalModel(exigirIdDeModelo(id), exigirCaminho(pasta, 'campo.pasta_origem')),
  )
}

function exigirIdDeModelo(valor: unknown): string {
  const id = exigirId(valor, 'modelos.campo.modelo')
  return isModelId(id) ? id : recusar('erro.modelos.desconhecido', { id }, 'desconhecido')
}
