import { CHANNELS } from '../../bridge/channels'
import type { Ecosystem, PackageUpdateRequest } from '../../shared/runtimes'
import { exigirObjeto, listaDeTextos, MAX_PACOTES, recusar, registrarResult } from '../app'
import {
  checkPackages,
  checkUpdates,
  installPackages,
  listPackages,
  runCompatibilityCheck,
  updatePackages,
} from '.'

const MAX_NOME_PACOTE = 64
const PACKAGE_NAME: Record<Ecosystem, RegExp> = {
  r: /^[A-Za-z][A-Za-z0-9.]*$/,
  python: /^[A-Za-z0-9]([A-Za-z0-9._-]*[A-Za-z0-9])?$/,
}

export function registrarPacotes(): void {
  registrarResult(CHANNELS.rPackages, checkPackages)
  registrarResult(CHANNELS.rInstallPackages, ([nomes]) =>
    installPackages(listaDeTextos(nomes, 'campo.pacotes', MAX_PACOTES, 100)),
  )
  registrarResult(CHANNELS.pkgList, listPackages)
  registrarResult(CHANNELS.pkgCheckUpdates, () => checkUpdates())
  registrarResult(CHANNELS.pkgUpdate, ([pedido]) => updatePackages(validarAtualizacaoDePacotes(pedido)))
  registrarResult(CHANNELS.pkgCompatibility, runCompatibilityCheck)
}

/** Names that the ecosystem's installer can be given, each once. */
export function listaDePacotes(valor: unknown, ecosystem: Ecosystem): string[] {
  const nomes = listaDeTextos(valor, 'campo.pacotes', MAX_PACOTES, MAX_NOME_PACOTE)
  if (!nomes.length) recusar('erro.ipc.lista_de_pacotes_vazia', undefined, 'empty-list')
  const invalid = nomes.find((nome) => !PACKAGE_NAME[ecosystem].test(nome))
  if (invalid) recusar('erro.ipc.nome_de_pacote_invalido', { pacote: invalid }, 'invalid-package-name')
  return [...new Set(nomes)]
}

function validarAtualizacaoDePacotes(valor: unknown): PackageUpdateRequest {
  const { ecosystem, names } = exigirObjeto(valor, 'campo.atualizacao_pacotes')
  if (ecosystem !== 'r' && ecosystem !== 'python') {
    recusar('erro.ipc.ecossistema_invalido', undefined, 'invalid-ecosystem')
  }
  return { ecosystem, names: listaDePacotes(names, ecosystem) }
}
