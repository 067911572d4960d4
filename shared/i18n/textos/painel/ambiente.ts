import { textos } from '../../familia'

/** What the workbench can do right now. */
export default textos({
  'painel.ambiente.titulo': ['Ambiente', 'Environment', 'Entorno'],
  'painel.ambiente.procurar_r': ['Procurar o R', 'Look for R', 'Buscar R'],
  'painel.ambiente.procurar_r_titulo': [
    'Procurar de novo o R neste computador',
    'Look for R on this computer again',
    'Buscar R de nuevo en este equipo',
  ],
  'painel.ambiente.runtime': ['R', 'R', 'R'],
  'painel.ambiente.procurando_r': ['Procurando o R…', 'Looking for R…', 'Buscando R…'],
  'painel.ambiente.caminho_ausente': ['Caminho desconhecido', 'Path unknown', 'Ruta desconocida'],
  'painel.ambiente.r_nao_encontrado': ['R não encontrado', 'R not found', 'R no encontrado'],
  'painel.ambiente.r_indisponivel': [
    'As análises precisam dele',
    'Analyses need it',
    'Los análisis lo necesitan',
  ],
  'painel.ambiente.sessao': ['Sessão', 'Session', 'Sesión'],
  'painel.ambiente.desconectado': ['Desconectada', 'Signed out', 'Sin iniciar'],
  'painel.ambiente.entre_novamente': [
    'Entre de novo na sua conta',
    'Sign in to your account again',
    'Inicie sesión de nuevo en su cuenta',
  ],
  'painel.ambiente.offline': [
    'Sem conexão com o portal',
    'Portal out of reach',
    'Sin conexión con el portal',
  ],
  'painel.ambiente.offline_aviso': [
    'Você pode continuar assim por {dias}',
    'You can go on like this for {dias}',
    'Puede seguir así durante {dias}',
  ],
  'painel.ambiente.dias_restantes.um': ['{n} dia', '{n} day', '{n} día'],
  'painel.ambiente.dias_restantes.outros': ['{n} dias', '{n} days', '{n} días'],
  'painel.ambiente.conectado': ['Conectada', 'Connected', 'Conectada'],
  'painel.ambiente.verificada_em': ['Verificada em {data}', 'Checked {data}', 'Verificada el {data}'],
  'painel.ambiente.pasta': ['Pasta', 'Folder', 'Carpeta'],
  'painel.ambiente.abrir_pasta': ['Abrir', 'Open', 'Abrir'],
  'painel.ambiente.abrir_pasta_titulo': [
    'Abrir a pasta de trabalho no gerenciador de arquivos',
    'Open the working folder in the file manager',
    'Abrir la carpeta de trabajo en el administrador de archivos',
  ],
  'painel.ambiente.alterar': ['Alterar', 'Change', 'Cambiar'],
  'painel.ambiente.alterar_titulo': [
    'Escolher outra pasta de trabalho nas configurações',
    'Choose another working folder in the settings',
    'Elegir otra carpeta de trabajo en la configuración',
  ],
  'painel.ambiente.pasta_indefinida': [
    'Nenhuma pasta de trabalho escolhida',
    'No working folder chosen',
    'Ninguna carpeta de trabajo elegida',
  ],
  'painel.ambiente.definir_agora': ['Escolher', 'Choose', 'Elegir'],
  'painel.ambiente.definir_titulo': [
    'Escolher a pasta de trabalho nas configurações',
    'Choose the working folder in the settings',
    'Elegir la carpeta de trabajo en la configuración',
  ],

  'painel.r_alerta.titulo': [
    'Instale o R para rodar análises',
    'Install R to run analyses',
    'Instale R para ejecutar análisis',
  ],
  'painel.r_alerta.texto_antes': [
    'Ver imagens, organizar dados e baixar conjuntos já funciona. As análises chamam o programa',
    'Viewing images, organising data and downloading datasets work already. Analyses call the program',
    'Ver imágenes, organizar datos y descargar conjuntos ya funciona. Los análisis llaman al programa',
  ],
  'painel.r_alerta.texto_depois': [
    'do R, versão 4 ou mais nova.',
    'of R, version 4 or newer.',
    'de R, versión 4 o posterior.',
  ],
  'painel.r_alerta.detalhe': ['Detalhe: {erro}', 'Detail: {erro}', 'Detalle: {erro}'],
  'painel.r_alerta.baixar': ['Baixar o R', 'Download R', 'Descargar R'],
  'painel.r_alerta.baixar_titulo': [
    'Abrir no navegador a página oficial do R',
    "Open R's official page in the browser",
    'Abrir en el navegador la página oficial de R',
  ],
  'painel.r_alerta.procurar': ['Já instalei', 'It is installed', 'Ya lo instalé'],
  'painel.r_alerta.procurar_titulo': [
    'Procurar de novo o R neste computador',
    'Look for R on this computer again',
    'Buscar R de nuevo en este equipo',
  ],
  'painel.r_alerta.manual': ['Indicar o caminho', 'Give its path', 'Indicar la ruta'],
  'painel.r_alerta.manual_titulo': [
    'Dizer nas configurações onde o R está',
    'Say in the settings where R is',
    'Indicar en la configuración dónde está R',
  ],
})
