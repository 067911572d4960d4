import { CHANNELS } from '../../../bridge/channels'
import { runRawR } from '../../jobs'
import { detectR, getRInfo, setRPath } from '../../r'
import { checkPackages, installPackages } from '../../runtimes'
import { registrarResult, registrarValor } from './register'
import { exigirCaminho, exigirTexto, listaDeTextos, MAX_CODIGO_R, MAX_PACOTES } from './validators'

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
