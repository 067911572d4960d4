import { CHANNELS } from '../../bridge/channels'
import { registrarResult, registrarValor } from '../app/requests/register'
import {
  exigirCaminho,
  exigirTexto,
  listaDeTextos,
  MAX_CODIGO_R,
  MAX_PACOTES,
} from '../app/requests/validators'
import { runRawR } from '../jobs'
import { checkPackages, installPackages } from '../runtimes'
import { detectR, getRInfo, setRPath } from '.'

export function registrarR(): void {
  registrarValor(CHANNELS.rDetect, ([forcar]) => detectR(forcar === true), getRInfo)
  registrarValor(
    CHANNELS.rSetPath,
    ([caminho]) => setRPath(exigirCaminho(caminho, 'caminho do Rscript')),
    getRInfo,
  )
  registrarResult(CHANNELS.rPackages, checkPackages)
  registrarResult(CHANNELS.rInstallPackages, ([nomes]) =>
    installPackages(listaDeTextos(nomes, 'pacotes', MAX_PACOTES, 100)),
  )
  registrarResult(CHANNELS.rRunConsole, ([codigo]) =>
    runRawR(exigirTexto(codigo, 'código R', MAX_CODIGO_R), 'Console R'),
  )
}
