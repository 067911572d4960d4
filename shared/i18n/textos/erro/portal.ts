/*
 * Holds what the user reads when talking to the portal fails, in Portuguese, English and Spanish.
 * A table goes through `textos` and the result is the default export, so the module runs no logic
 * beyond that one call. Keys outside the `http` branch cover what goes wrong around an exchange: a
 * missing or malformed address, a connection that fails, a service that is not a portal. Keys
 * under `erro.portal.http.` word the errors that the portal itself gives back. Most sentences end
 * with what the user can do next, so choosing the wrong key also gives the wrong advice.
 */
import { textos } from '../../familia'

/**
 * Position decides the language: Portuguese first, then English, then Spanish, so swapping two
 * strings shows the wrong language. Placeholders keep one spelling in the three strings, as with
 * `{servico}` in the English text. `{segundos}` is followed by a written "s", so it takes seconds:
 * 30 reads "within 30 s", while a value in milliseconds would read "30000 s". Three waits stay
 * apart: `conexao_expirou` is about connecting, `tempo_esgotado` about an answer that did not
 * come, `http.espera_encerrada` about the portal tiring of waiting for data. `endereco_invalido`
 * blames the typed address, `endereco_interno_invalido` the one the application built.
 */
export default textos({
  'erro.portal.certificado_invalido': [
    'O certificado de segurança do portal não é válido. Avise quem cuida dele.',
    "The portal's security certificate is not valid. Tell whoever looks after it.",
    'El certificado de seguridad del portal no es válido. Avise a quien lo administra.',
  ],
  'erro.portal.conexao_expirou': [
    'A conexão com o portal demorou demais. Verifique sua rede e tente novamente.',
    'Connecting to the portal took too long. Check your network and try again.',
    'La conexión con el portal tardó demasiado. Compruebe su red e inténtelo de nuevo.',
  ],
  'erro.portal.conexao_interrompida': [
    'A conexão com o portal foi interrompida. Tente novamente.',
    'The connection to the portal was interrupted. Try again.',
    'Se interrumpió la conexión con el portal. Inténtelo de nuevo.',
  ],
  'erro.portal.conexao_recusada': [
    'O portal não está respondendo neste endereço. Confira o endereço e se o portal está no ar.',
    'The portal is not answering at this address. Check the address and whether the portal is running.',
    'El portal no responde en esta dirección. Compruebe la dirección y si el portal está en funcionamiento.',
  ],
  'erro.portal.dados_nao_preparados': [
    'Não foi possível preparar os dados para o portal.',
    'The data for the portal could not be prepared.',
    'No se pudieron preparar los datos para el portal.',
  ],
  'erro.portal.endereco_interno_invalido': [
    'O aplicativo montou um endereço inválido do portal. Atualize o aplicativo.',
    'The application built an invalid portal address. Update the application.',
    'La aplicación generó una dirección no válida del portal. Actualice la aplicación.',
  ],
  'erro.portal.endereco_invalido': [
    'Este não é um endereço de portal. Use o formato https://portal.exemplo.org.',
    'This is not a portal address. Use the form https://portal.example.org.',
    'Esta no es una dirección de portal. Use el formato https://portal.ejemplo.org.',
  ],
  'erro.portal.endereco_nao_encontrado': [
    'O endereço do portal não foi encontrado. Confira o endereço e sua conexão com a internet.',
    'The portal address was not found. Check the address and your internet connection.',
    'No se encontró la dirección del portal. Compruebe la dirección y su conexión a internet.',
  ],
  'erro.portal.formato_inesperado': [
    'A resposta não veio no formato do portal. Confira o endereço.',
    "The answer was not in the portal's form. Check the address.",
    'La respuesta no llegó en el formato del portal. Compruebe la dirección.',
  ],
  'erro.portal.historico_sem_sessao': [
    'Entre na sua conta para ver o histórico do portal.',
    "Sign in to see the portal's history.",
    'Inicie sesión para ver el historial del portal.',
  ],
  'erro.portal.http.credenciais_invalidas': [
    'E-mail ou senha incorretos.',
    'Wrong e-mail or password.',
    'Correo electrónico o contraseña incorrectos.',
  ],
  'erro.portal.http.dados_recusados': [
    'O portal não aceitou os dados enviados. Revise-os e tente novamente.',
    'The portal did not accept the data sent. Review them and try again.',
    'El portal no aceptó los datos enviados. Revíselos e inténtelo de nuevo.',
  ],
  'erro.portal.http.espera_encerrada': [
    'O portal desistiu de esperar pelos dados. Tente novamente.',
    'The portal gave up waiting for the data. Try again.',
    'El portal dejó de esperar los datos. Inténtelo de nuevo.',
  ],
  'erro.portal.http.indisponivel': [
    'O portal está fora do ar no momento (erro {status}). Tente mais tarde.',
    'The portal is unavailable at the moment (error {status}). Try again later.',
    'El portal no está disponible en este momento (error {status}). Inténtelo más tarde.',
  ],
  'erro.portal.http.nao_encontrado': [
    'O portal não tem o que foi pedido. Confira o endereço.',
    'The portal does not have what was asked for. Check the address.',
    'El portal no tiene lo solicitado. Compruebe la dirección.',
  ],
  'erro.portal.http.outro': [
    'O portal respondeu com um erro ({status}).',
    'The portal answered with an error ({status}).',
    'El portal respondió con un error ({status}).',
  ],
  'erro.portal.http.redirecionado': [
    'O portal encaminha para outro endereço. Informe o endereço novo nas configurações da conta.',
    'The portal redirects to another address. Enter the new address in the account settings.',
    'El portal redirige a otra dirección. Indique la nueva dirección en la configuración de la cuenta.',
  ],
  'erro.portal.http.sem_permissao': [
    'Sua conta não tem permissão para isso no portal.',
    'Your account does not have permission for this on the portal.',
    'Su cuenta no tiene permiso para esto en el portal.',
  ],
  'erro.portal.http.tentativas_demais': [
    'Foram muitas tentativas em pouco tempo. Espere alguns minutos e tente novamente.',
    'There were too many attempts in a short time. Wait a few minutes and try again.',
    'Hubo demasiados intentos en poco tiempo. Espere unos minutos e inténtelo de nuevo.',
  ],
  'erro.portal.nao_configurado': [
    'O endereço do portal não está configurado. Informe-o nas configurações da conta.',
    'The portal address is not set. Enter it in the account settings.',
    'La dirección del portal no está configurada. Indíquela en la configuración de la cuenta.',
  ],
  'erro.portal.nao_e_trevalion': [
    'Há um serviço neste endereço, mas ele não é um portal Trevalion.',
    'There is a service at this address, but it is not a Trevalion portal.',
    'Hay un servicio en esta dirección, pero no es un portal Trevalion.',
  ],
  'erro.portal.outro_servico': [
    'Este endereço é de outro serviço: {servico}.',
    'This address belongs to another service: {servico}.',
    'Esta dirección es de otro servicio: {servico}.',
  ],
  'erro.portal.sem_contato': [
    'Não foi possível falar com o portal. Verifique sua conexão e o endereço do portal.',
    'The portal could not be reached. Check your connection and the portal address.',
    'No se pudo contactar con el portal. Compruebe su conexión y la dirección del portal.',
  ],
  'erro.portal.tempo_esgotado': [
    'O portal não respondeu em {segundos} s. Tente novamente.',
    'The portal did not answer within {segundos} s. Try again.',
    'El portal no respondió en {segundos} s. Inténtelo de nuevo.',
  ],
})
