import { CHANNELS } from '../../bridge/channels'
import { registrarValor } from '../app/requests/register'
import { exigirCaminho } from '../app/requests/validators'
import { detectR, getRInfo, setRPath } from '.'

export function registrarR(): void {
  registrarValor(CHANNELS.rDetect, ([forcar]) => detectR(forcar === true), getRInfo)
  registrarValor(
    CHANNELS.rSetPath,
    ([caminho]) => setRPath(exigirCaminho(caminho, 'campo.caminho_rscript')),
    getRInfo,
  )
}
