/*
 * Words the short messages that tell how an action on projects, files or downloads ended, or why
 * it could not start, in Portuguese, English and Spanish. Several messages come in two parts: a
 * headline, and under a related key ending in _msg a sentence that gives the reason or the next
 * step. The texts on removal keep the list apart from the disk: a project leaves the list while
 * its files stay in the folder, so they hold only as long as removing leaves the folder alone.
 */
import { textos } from '../../familia'

/**
 * Strings stand in the order Portuguese, English, Spanish, and a swap would show a text in the
 * wrong language. Placeholders such as {n} and {tipo} keep the same name in all three, so a
 * renamed one must change in each string and where its value is supplied. ignorados_msg has two
 * forms because noun and verb both change: n = 1 gives “1 item is of a kind…”, n = 3 gives “3
 * items are of kinds…”. The button name quoted in tipo_nao_suportado_msg matches
 * trabalho.downloads.mostrar_pasta in each language; reword them together, or the message points
 * to a label that is not on screen.
 */
export default textos({
  'trabalho.toast.importado': ['Projeto importado', 'Project imported', 'Proyecto importado'],
  'trabalho.toast.importar_erro': [
    'A pasta não foi importada',
    'The folder was not imported',
    'La carpeta no se importó',
  ],
  'trabalho.toast.criado': ['Projeto criado', 'Project created', 'Proyecto creado'],
  'trabalho.toast.removido': [
    'Projeto removido da lista',
    'Project removed from the list',
    'Proyecto quitado de la lista',
  ],
  'trabalho.toast.removido_msg': [
    'Os arquivos continuam na pasta.',
    'The files are still in the folder.',
    'Los archivos siguen en la carpeta.',
  ],
  'trabalho.toast.remover_erro': [
    'O projeto não foi removido da lista',
    'The project was not removed from the list',
    'El proyecto no se quitó de la lista',
  ],
  'trabalho.toast.continua_na_lista': [
    'Ele continua na lista de projetos. Tente de novo.',
    'It is still in the list of projects. Try again.',
    'Sigue en la lista de proyectos. Inténtelo de nuevo.',
  ],
  'trabalho.toast.abrir_pasta_erro': [
    'A pasta não pôde ser mostrada',
    'The folder could not be shown',
    'No se pudo mostrar la carpeta',
  ],

  'trabalho.toast.nada_para_abrir': ['Nada para abrir', 'Nothing to open', 'Nada que abrir'],
  'trabalho.toast.nada_para_abrir_msg': [
    'O visualizador não mostra arquivos destes tipos.',
    'The viewer does not show files of these kinds.',
    'El visor no muestra archivos de estos tipos.',
  ],
  'trabalho.toast.ignorados': ['Nem tudo foi aberto', 'Not everything was opened', 'No se abrió todo'],
  'trabalho.toast.ignorados_msg.um': [
    '{n} item é de um tipo que o visualizador não mostra.',
    '{n} item is of a kind that the viewer does not show.',
    '{n} elemento es de un tipo que el visor no muestra.',
  ],
  'trabalho.toast.ignorados_msg.outros': [
    '{n} itens são de tipos que o visualizador não mostra.',
    '{n} items are of kinds that the viewer does not show.',
    '{n} elementos son de tipos que el visor no muestra.',
  ],

  'trabalho.toast.selecione_arquivo': ['Selecione um arquivo', 'Select a file', 'Seleccione un archivo'],
  'trabalho.toast.selecione_arquivo_msg': [
    'Uma análise recebe arquivos, não pastas.',
    'An analysis takes files, not folders.',
    'Un análisis recibe archivos, no carpetas.',
  ],
  'trabalho.toast.preparar_erro': [
    'Os arquivos não chegaram ao Laboratório',
    'The files did not reach the Lab',
    'Los archivos no llegaron al Laboratorio',
  ],

  'trabalho.toast.abrir_arquivo_erro': [
    'O arquivo não foi aberto',
    'The file was not opened',
    'El archivo no se abrió',
  ],
  'trabalho.toast.pasta_titulo': ['É uma pasta', 'It is a folder', 'Es una carpeta'],
  'trabalho.toast.pasta_msg': [
    'O visualizador abre arquivos. Importe a pasta como projeto para ver o que há nela.',
    'The viewer opens files. Import the folder as a project to see what it holds.',
    'El visor abre archivos. Importe la carpeta como proyecto para ver lo que contiene.',
  ],
  'trabalho.toast.tipo_nao_suportado': [
    'O visualizador não mostra este tipo',
    'The viewer does not show this kind',
    'El visor no muestra este tipo',
  ],
  'trabalho.toast.tipo_nao_suportado_msg': [
    'Tipo do arquivo: {tipo}. Use “Mostrar na pasta” para abri-lo com outro programa.',
    'Kind of file: {tipo}. Use “Show in folder” to open it with another program.',
    'Tipo de archivo: {tipo}. Use “Mostrar en la carpeta” para abrirlo con otro programa.',
  ],
  'trabalho.toast.cancelar_erro': [
    'O download não foi cancelado',
    'The download was not cancelled',
    'La descarga no se canceló',
  ],
  'trabalho.toast.limpar_erro': [
    'A lista de downloads não foi limpa',
    'The list of downloads was not cleared',
    'La lista de descargas no se limpió',
  ],
})
