import { CHANNELS } from '../../bridge/channels'
import type { SignalWindowRequest } from '../../shared/signals'
import {
  exigirCaminho,
  exigirInteiro,
  exigirNumero,
  exigirObjeto,
  numero,
  recusar,
  registrarResult,
} from '../app'
import { openRecording, readRecordingWindow } from '.'

const MAX_CANAIS_SINAL = 512

export function registerSignals(): void {
  registrarResult(CHANNELS.imgSignalOpen, ([caminho]) =>
    openRecording(exigirCaminho(caminho, 'campo.arquivo_sinais')),
  )
  registrarResult(CHANNELS.imgSignalWindow, ([janela]) => readRecordingWindow(validarJanelaDeSinal(janela)))
}

function validarJanelaDeSinal(valor: unknown): SignalWindowRequest {
  const janela = exigirObjeto(valor, 'campo.janela_sinal')
  return {
    path: exigirCaminho(janela.path, 'campo.arquivo'),
    startSeconds: exigirNumero(janela.startSeconds, 'campo.inicio', 0, 1_000_000),
    durationSeconds: exigirNumero(janela.durationSeconds, 'campo.duracao', 0.001, 86_400),
    maxPoints: exigirInteiro(janela.maxPoints, 'campo.pontos_canal', 16, 200_000),
    channels: parseChannels(janela.channels),
  }
}

function parseChannels(valor: unknown): number[] {
  if (!Array.isArray(valor)) recusar('erro.ipc.canais_invalidos')
  if (valor.length > MAX_CANAIS_SINAL) {
    recusar('erro.ipc.canais_demais', { limite: numero(MAX_CANAIS_SINAL) })
  }
  return valor.map((canal, i) => exigirInteiro(canal, `campo.canal[${i}]`, 0, 100_000))
}
