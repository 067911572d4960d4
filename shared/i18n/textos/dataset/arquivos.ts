import { textos } from '../../familia'

/** The files of a public dataset, and what brings them home. */
export default textos({
  'dataset.arquivos.titulo': ['Arquivos', 'Files', 'Archivos'],
  'dataset.arquivos.itens.um': ['{n} item', '{n} item', '{n} elemento'],
  'dataset.arquivos.itens.outros': ['{n} itens', '{n} items', '{n} elementos'],
  'dataset.arquivos.atualizar_titulo': [
    'Ler a pasta de novo',
    'Read the folder again',
    'Volver a leer la carpeta',
  ],
  'dataset.arquivos.raiz': ['raiz', 'root', 'raíz'],
  'dataset.arquivos.voltar_para': ['Voltar para {pasta}', 'Go back to {pasta}', 'Volver a {pasta}'],
  'dataset.arquivos.carregando': ['Lendo a pasta…', 'Reading the folder…', 'Leyendo la carpeta…'],
  'dataset.arquivos.erro_titulo': [
    'A pasta não pôde ser lida',
    'The folder could not be read',
    'No se pudo leer la carpeta',
  ],
  'dataset.arquivos.vazio_titulo': ['Pasta vazia', 'Empty folder', 'Carpeta vacía'],
  'dataset.arquivos.vazio_texto': [
    'O OpenNeuro não lista nenhum arquivo aqui.',
    'OpenNeuro lists no files here.',
    'OpenNeuro no muestra ningún archivo aquí.',
  ],
  'dataset.arquivos.mostrar_mais': [
    'Mostrar mais {mostrar} de {total}',
    'Show {mostrar} more of {total}',
    'Mostrar {mostrar} más de {total}',
  ],
  'dataset.arquivos.dica': [
    '“Abrir” mostra no Visualizador a cópia deste computador; se não houver, baixa o arquivo antes. “Baixar” traz sempre o publicado.',
    '“Open” shows the copy on this computer in the Viewer; if there is none, it downloads the file first. “Download” always brings the published one.',
    '“Abrir” muestra en el Visor la copia de este equipo; si no la hay, antes descarga el archivo. “Descargar” trae siempre el publicado.',
  ],
  'dataset.arquivos.abrir_pasta_titulo': [
    'Abrir a pasta {pasta}',
    'Open the folder {pasta}',
    'Abrir la carpeta {pasta}',
  ],
  'dataset.arquivos.baixar': ['Baixar', 'Download', 'Descargar'],
  'dataset.arquivos.baixar_titulo': [
    'Baixar o arquivo publicado para a pasta de downloads. O que você alterou numa cópia anterior fica ao lado',
    'Download the published file into the downloads folder. What you changed in an earlier copy stays beside it',
    'Descargar el archivo publicado en la carpeta de descargas. Lo que modificó en una copia anterior queda al lado',
  ],
  'dataset.arquivos.baixando': ['Baixando', 'Downloading', 'Descargando'],
  'dataset.arquivos.na_fila': ['Na fila', 'Queued', 'En cola'],
  'dataset.arquivos.abrir_titulo': [
    'Abrir este arquivo no Visualizador; se não estiver neste computador, ele é baixado antes',
    'Open this file in the Viewer; if it is not on this computer, it is downloaded first',
    'Abrir este archivo en el Visor; si no está en este equipo, antes se descarga',
  ],
  'dataset.arquivos.sem_url_titulo': [
    'O OpenNeuro não informa um endereço para baixar este arquivo',
    'OpenNeuro gives no address from which to download this file',
    'OpenNeuro no indica una dirección para descargar este archivo',
  ],
  'dataset.arquivos.sem_url_curto': [
    'Sem endereço para baixar',
    'No address to download from',
    'Sin dirección de descarga',
  ],
  'dataset.arquivos.erro_desconhecido': [
    'O download falhou, sem dizer o motivo.',
    'The download failed without giving a reason.',
    'La descarga falló sin indicar el motivo.',
  ],
  'dataset.arquivos.salvo_em': ['Salvo em', 'Saved in', 'Guardado en'],

  'dataset.modal.titulo': ['Baixar {id} inteiro', 'Download all of {id}', 'Descargar {id} completo'],
  'dataset.modal.antes_titulo': ['Antes de baixar', 'Before you download', 'Antes de descargar'],
  'dataset.modal.tamanho': ['A versão inteira ocupa', 'The whole version takes', 'La versión completa ocupa'],
  'dataset.modal.em_arquivos': ['em {total} arquivos', 'in {total} files', 'en {total} archivos'],
  'dataset.modal.limite': [
    'O aplicativo baixa até {limite} arquivos, os primeiros da versão; os comandos abaixo trazem todos.',
    'The application downloads up to {limite} files, the first ones of the version; the commands below bring them all.',
    'La aplicación descarga hasta {limite} archivos, los primeros de la versión; los comandos de abajo los traen todos.',
  ],
  'dataset.modal.passo1': ['Pelo aplicativo', 'With the application', 'Con la aplicación'],
  'dataset.modal.passo1_antes': ['A versão', 'Version', 'La versión'],
  'dataset.modal.passo1_meio': [
    'vai para a pasta de downloads, em',
    'goes into the downloads folder, under',
    'va a la carpeta de descargas, en',
  ],
  'dataset.modal.passo1_depois': [
    'Cada arquivo é conferido, e o que já está lá não é baixado de novo.',
    'Every file is verified, and what is already there is not downloaded again.',
    'Cada archivo se verifica, y lo que ya está allí no se descarga de nuevo.',
  ],
  'dataset.modal.passo2': ['Pelo terminal', 'In a terminal', 'Con la terminal'],
  'dataset.modal.passo2_texto': [
    'Para conjuntos grandes, use uma destas ferramentas. Cada uma precisa estar instalada.',
    'For large datasets, use one of these tools. Each has to be installed first.',
    'Para conjuntos grandes, use una de estas herramientas. Cada una debe estar instalada.',
  ],
  'dataset.modal.s3': ['AWS CLI, sem conta', 'AWS CLI, without an account', 'AWS CLI, sin cuenta'],
  'dataset.modal.datalad': [
    'DataLad, com o histórico',
    'DataLad, with the history',
    'DataLad, con el historial',
  ],
  'dataset.modal.py': ['Python, nesta versão', 'Python, in this version', 'Python, en esta versión'],
  'dataset.modal.rodape': [
    'Ao publicar, cite {id} na versão {tag}.',
    'When you publish, cite {id}, version {tag}.',
    'Al publicar, cite {id}, versión {tag}.',
  ],
  'dataset.modal.baixar_app': [
    'Baixar pelo aplicativo',
    'Download with the application',
    'Descargar con la aplicación',
  ],
  'dataset.modal.baixar_app_titulo': [
    'Pôr os arquivos desta versão na fila de downloads',
    'Put the files of this version into the download queue',
    'Poner los archivos de esta versión en la cola de descargas',
  ],

  'dataset.toast.link_falhou': [
    'A página não abriu no navegador',
    'The page did not open in the browser',
    'La página no se abrió en el navegador',
  ],
  'dataset.toast.baixando_para_abrir': [
    'Baixando para abrir',
    'Downloading to open',
    'Descargando para abrir',
  ],
  'dataset.toast.baixando_para_abrir_msg': [
    '{arquivo} abre no Visualizador assim que chegar, se você continuar nesta página.',
    '{arquivo} opens in the Viewer as soon as it arrives, if you stay on this page.',
    '{arquivo} se abre en el Visor en cuanto llegue, si permanece en esta página.',
  ],
  'dataset.toast.download_iniciado': ['Download iniciado', 'Download started', 'Descarga iniciada'],
  'dataset.toast.download_iniciado_msg': [
    '{arquivo} vai para {destino}',
    '{arquivo} goes to {destino}',
    '{arquivo} va a {destino}',
  ],
  'dataset.toast.download_falhou': [
    'O download não começou',
    'The download did not start',
    'La descarga no comenzó',
  ],
  'dataset.toast.arquivo_pronto': ['Arquivo pronto', 'File ready', 'Archivo listo'],
  'dataset.toast.arquivo_pronto_msg': [
    '{arquivo} está no Visualizador.',
    '{arquivo} is in the Viewer.',
    '{arquivo} está en el Visor.',
  ],
  'dataset.toast.abrir_falhou': [
    'O arquivo não chegou para ser aberto',
    'The file did not arrive to be opened',
    'El archivo no llegó para abrirse',
  ],
  'dataset.toast.copia_aberta': [
    'Aberta a cópia deste computador',
    'The copy on this computer was opened',
    'Se abrió la copia de este equipo',
  ],
  'dataset.toast.copia_aberta_msg': [
    '{caminho}. Para trazer o arquivo publicado, use “Baixar”.',
    '{caminho}. To bring the published file, use “Download”.',
    '{caminho}. Para traer el archivo publicado, use “Descargar”.',
  ],
  'dataset.toast.copia_de_outra_versao': [
    'É o seu trabalho sobre a versão {versao}; a versão mostrada é a {atual}. Para trazer o arquivo dela, use “Baixar”: o seu fica guardado ao lado. {caminho}',
    'This is your work on version {versao}; the version shown is {atual}. To bring its file, use “Download”: yours is kept beside it. {caminho}',
    'Es su trabajo sobre la versión {versao}; la versión mostrada es la {atual}. Para traer su archivo, use “Descargar”: el suyo queda guardado al lado. {caminho}',
  ],
  'dataset.toast.copia_de_versao_desconhecida': [
    'É o seu trabalho sobre um arquivo baixado antes, talvez de outra versão que a {atual}. Para trazer o dela, use “Baixar”: o seu fica guardado ao lado. {caminho}',
    'This is your work on a file downloaded earlier, perhaps of another version than {atual}. To bring the file of this one, use “Download”: yours is kept beside it. {caminho}',
    'Es su trabajo sobre un archivo descargado antes, quizá de otra versión que la {atual}. Para traer el de esta, use “Descargar”: el suyo queda guardado al lado. {caminho}',
  ],
  'dataset.toast.download_interrompido': [
    'O download de {arquivo} foi interrompido.',
    'The download of {arquivo} was interrupted.',
    'La descarga de {arquivo} se interrumpió.',
  ],
  'dataset.toast.dataset_iniciado': [
    'Download do conjunto iniciado',
    'Download of the dataset started',
    'Descarga del conjunto iniciada',
  ],
  'dataset.toast.enfileirados.um': ['{n} arquivo', '{n} file', '{n} archivo'],
  'dataset.toast.enfileirados.outros': ['{n} arquivos', '{n} files', '{n} archivos'],
  'dataset.toast.enfileirados_msg': [
    'Na fila: {arquivos}. O que já estava conferido no disco não é baixado de novo.',
    'Queued: {arquivos}. What was already on disk and verified is not downloaded again.',
    'En cola: {arquivos}. Lo que ya estaba verificado en el disco no se descarga de nuevo.',
  ],
  'dataset.toast.dataset_falhou': [
    'O download do conjunto não começou',
    'The download of the dataset did not start',
    'La descarga del conjunto no comenzó',
  ],
})
