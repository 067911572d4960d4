import { CHANNELS } from '../../bridge/channels'
import type { SignalMontage, SignalWindowRequest } from '../../shared/signals'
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
    ...(janela.montage !== undefined && { montage: parseMontage(janela.montage) }),
  }
}

function parseMontage(valor: unknown): SignalMontage {
  const montage = objectOf(valor)
  const filters = objectOf(montage.filters)
  return {
    lines: listOf(montage.lines).map(({ index, less, isFiltered }) => ({
      index: indexOf(index),
      less: less === null ? null : parseLess(objectOf(less)),
      isFiltered: isFiltered === true,
    })),
    average: listOf(montage.average).map(({ index, times }) => ({
      index: indexOf(index),
      times: factorOf(times),
    })),
    filters: {
      passaAlta: parseCorner(filters.passaAlta),
      passaBaixa: parseCorner(filters.passaBaixa),
      notch: parseCorner(filters.notch),
    },
  }
}

const parseLess = ({ index, times }: Record<string, unknown>) => ({
  index: index === 'average' ? ('average' as const) : indexOf(index),
  times: factorOf(times),
})
const parseCorner = (hz: unknown) => (hz === null ? null : exigirNumero(hz, 'campo.janela_sinal', 0.01, 1e5))
const objectOf = (valor: unknown) => exigirObjeto(valor, 'campo.janela_sinal')
const indexOf = (valor: unknown) => exigirInteiro(valor, 'campo.canal', 0, 100_000)
const factorOf = (valor: unknown) => exigirNumero(valor, 'campo.canal', -1e30, 1e30)

function listOf(valor: unknown): Record<string, unknown>[] {
  return Array.isArray(valor) ? valor.map(objectOf) : recusar('erro.ipc.canais_invalidos')
}

function parseChannels(valor: unknown): number[] {
  if (!Array.isArray(valor)) recusar('erro.ipc.canais_invalidos')
  if (valor.length > MAX_CANAIS_SINAL) {
    recusar('erro.ipc.canais_demais', { limite: numero(MAX_CANAIS_SINAL) })
  }
  return valor.map((canal, i) => exigirInteiro(canal, `campo.canal[${i}]`, 0, 100_000))
}
