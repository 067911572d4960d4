import { CHANNELS } from '../../bridge/channels'
import type { AuthStatus, LoginRequest } from '../../shared/account'
import {
  exigirObjeto,
  exigirTexto,
  recusar,
  registerAction,
  registrarResult,
  registrarValor,
  t,
} from '../app'
import { checkPortal, getStatus, login, logout, refresh } from '.'

const MAX_PASSWORD = 512

/** All public: they are how one gets in. */
export function registrarAuth(): void {
  const publico = { publico: true }
  registrarValor(CHANNELS.authStatus, getStatus, unavailableStatus, publico)
  registrarResult(
    CHANNELS.authLogin,
    ([pedido]) => {
      const { email, password, remember } = validarLogin(pedido)
      return login(email, password, remember)
    },
    publico,
  )
  registerAction(CHANNELS.authLogout, logout, publico)
  registrarValor(CHANNELS.authRefresh, refresh, getStatus, publico)
  registrarResult(
    CHANNELS.authCheckPortal,
    ([endereco]) => checkPortal(exigirTexto(endereco, 'campo.endereco_portal', 2048)),
    publico,
  )
}

function unavailableStatus(): AuthStatus {
  return { state: 'signed-out', reason: t('erro.ipc.estado_sessao_indisponivel') }
}

/** The password stays as it was typed: blanks may belong to it. */
function validarLogin(valor: unknown): LoginRequest {
  const { email, password, remember } = exigirObjeto(valor, 'campo.dados_acesso')
  const endereco = exigirTexto(email, 'campo.email', 320)
  if (typeof password !== 'string' || !password) recusar('erro.ipc.senha_obrigatoria')
  if (password.length > MAX_PASSWORD) recusar('erro.ipc.senha_longa')
  return { email: endereco, password, remember: remember === true }
}
