import { CHANNELS } from '../../bridge/channels'
import { exigirCaminho, registrarValor } from '../app'
import { detectR, getRInfo, setRPath } from '.'

export function registrarR(): void {
  registrarValor(CHANNELS.rDetect, ([force]) => detectR(force === true), getRInfo)
  registrarValor(
    CHANNELS.rSetPath,
    ([caminho]) => setRPath(exigirCaminho(caminho, 'campo.caminho_rscript')),
    getRInfo,
  )
}
