/*
 * Contains what the user reads when signing in fails, when a session ends or when the account has
 * gone too long without contact with the portal. The texts stand in the order Portuguese, English,
 * Spanish under each key, and `textos` takes the complete table. Keys ending in `.um` and
 * `.outros` are the singular and plural of one message, so both halves must exist and change
 * together. Many texts end by asking for a new sign-in, but the key still records which side ended
 * the session or why it could not be resumed.
 */
import { textos } from '../../familia'

/**
 * The plural forms carry {n}, while the singular ones write the single day in words and have no
 * {n}: a count of 7 gives "You have used the 7 days of work", a count of 1 "You have used the one
 * day of work". `offline_esgotado` speaks of an allowance of days used up, `offline_vencido` of
 * more than that many days without contact. The two credential messages name e-mail and password
 * together, so they do not tell which one was missing or too long. {portal} is the portal the
 * account belongs to, not the one now in the settings.
 */
export default textos({
  'erro.conta.credenciais_longas': [
    'O e-mail ou a senha é longo demais.',
    'The e-mail or the password is too long.',
    'El correo electrónico o la contraseña es demasiado largo.',
  ],
  'erro.conta.credenciais_obrigatorias': [
    'Informe o e-mail e a senha.',
    'Enter your e-mail and password.',
    'Introduzca el correo electrónico y la contraseña.',
  ],
  'erro.conta.email_invalido': [
    'Este e-mail não parece completo. Use o formato nome@instituicao.br.',
    'This e-mail does not look complete. Use the form name@institution.org.',
    'Este correo electrónico no parece completo. Use el formato nombre@institucion.org.',
  ],
  'erro.conta.login_resposta_inesperada': [
    'O portal aceitou a entrada, mas não enviou os dados da conta. Avise quem cuida do portal.',
    'The portal accepted the sign-in but did not send the account data. Tell whoever looks after the portal.',
    'El portal aceptó el inicio de sesión, pero no envió los datos de la cuenta. Avise a quien lo administra.',
  ],
  'erro.conta.offline_esgotado.outros': [
    'Você usou os {n} dias de trabalho sem contato com o portal. Conecte-se à internet e entre novamente.',
    'You have used the {n} days of work without contact with the portal. Connect to the internet and sign in again.',
    'Ha agotado los {n} días de trabajo sin contacto con el portal. Conéctese a internet e inicie sesión de nuevo.',
  ],
  'erro.conta.offline_esgotado.um': [
    'Você usou o dia de trabalho sem contato com o portal. Conecte-se à internet e entre novamente.',
    'You have used the one day of work without contact with the portal. Connect to the internet and sign in again.',
    'Ha agotado el día de trabajo sin contacto con el portal. Conéctese a internet e inicie sesión de nuevo.',
  ],
  'erro.conta.offline_vencido.outros': [
    'Sua conta ficou mais de {n} dias sem contato com o portal. Entre novamente.',
    'Your account had no contact with the portal for more than {n} days. Sign in again.',
    'Su cuenta estuvo más de {n} días sin contacto con el portal. Inicie sesión de nuevo.',
  ],
  'erro.conta.offline_vencido.um': [
    'Sua conta ficou mais de um dia sem contato com o portal. Entre novamente.',
    'Your account had no contact with the portal for more than a day. Sign in again.',
    'Su cuenta estuvo más de un día sin contacto con el portal. Inicie sesión de nuevo.',
  ],
  'erro.conta.outro_portal': [
    'Sua conta é do portal {portal}, e as configurações indicam outro. Saia e entre no portal novo, ou volte ao endereço anterior.',
    'Your account belongs to the portal {portal}, and the settings name another. Sign out and sign in to the new portal, or go back to the previous address.',
    'Su cuenta es del portal {portal}, y la configuración indica otro. Cierre la sesión e iníciela en el portal nuevo, o vuelva a la dirección anterior.',
  ],
  'erro.conta.portal_mudou': [
    'O endereço do portal mudou. Entre com sua conta no portal novo.',
    'The portal address has changed. Sign in with your account on the new portal.',
    'La dirección del portal cambió. Inicie sesión con su cuenta en el portal nuevo.',
  ],
  'erro.conta.renovacao_falhou': [
    'O portal não renovou sua sessão. Entre novamente.',
    'The portal did not renew your session. Sign in again.',
    'El portal no renovó su sesión. Inicie sesión de nuevo.',
  ],
  'erro.conta.saida': ['Você saiu da sua conta.', 'You have signed out.', 'Ha cerrado la sesión.'],
  'erro.conta.sessao_expirada': [
    'Sua sessão expirou. Entre novamente.',
    'Your session has expired. Sign in again.',
    'Su sesión ha caducado. Inicie sesión de nuevo.',
  ],
  'erro.conta.sessao_expirada_portal': [
    'O portal encerrou sua sessão. Entre novamente.',
    'The portal has ended your session. Sign in again.',
    'El portal cerró su sesión. Inicie sesión de nuevo.',
  ],
  'erro.conta.sessao_nao_aberta': [
    'O sistema não devolveu a sessão guardada. Entre novamente.',
    'The system did not give back the saved session. Sign in again.',
    'El sistema no devolvió la sesión guardada. Inicie sesión de nuevo.',
  ],
})
