import { textos } from '../familia'

/** What the window's host says itself: in its own dialogs, and when it cannot open. */
export default textos({
  'janela.escolher': ['Escolher', 'Choose', 'Elegir'],
  'janela.nome_do_arquivo': ['Nome do arquivo', 'File name', 'Nombre del archivo'],
  'janela.nome_da_pasta': ['Nome da nova pasta', 'Name of the new folder', 'Nombre de la nueva carpeta'],
  'janela.nova_pasta': ['Nova pasta', 'New folder', 'Nueva carpeta'],
  'janela.pasta': ['Pasta', 'Folder', 'Carpeta'],
  'janela.pasta_acima': ['Pasta acima', 'Parent folder', 'Carpeta superior'],
  'janela.pasta_nao_aberta': [
    'Não foi possível abrir esta pasta.',
    'This folder could not be opened.',
    'No se pudo abrir esta carpeta.',
  ],
  'janela.pasta_nao_criada': [
    'Não foi possível criar a pasta.',
    'The folder could not be created.',
    'No se pudo crear la carpeta.',
  ],
  'janela.responda_antes': [
    'Responda primeiro à janela de arquivos que está aberta.',
    'Answer the open file dialog first.',
    'Responda primero a la ventana de archivos abierta.',
  ],
  'janela.sem_navegador': [
    'Nenhum navegador da família Chromium foi encontrado. Instale o Chromium, o Google Chrome ou o Microsoft Edge.',
    'No browser of the Chromium family was found. Install Chromium, Google Chrome or Microsoft Edge.',
    'No se encontró ningún navegador de la familia Chromium. Instale Chromium, Google Chrome o Microsoft Edge.',
  ],
  'janela.sem_perfil': [
    'Não é possível gravar na pasta de dados do programa, {pasta}: o disco está cheio ou só permite leitura. Libere espaço ou permita a gravação e abra o programa de novo.',
    "Nothing can be written to the program's data folder, {pasta}: the disk is full or read-only. Free some space or allow writing, and open the program again.",
    'No se puede escribir en la carpeta de datos del programa, {pasta}: el disco está lleno o es de solo lectura. Libere espacio o permita la escritura y abra el programa de nuevo.',
  ],
  'janela.sem_tela': [
    'Não há tela para abrir a janela: DISPLAY e WAYLAND_DISPLAY estão vazios.',
    'There is no screen to open the window on: DISPLAY and WAYLAND_DISPLAY are empty.',
    'No hay pantalla para abrir la ventana: DISPLAY y WAYLAND_DISPLAY están vacíos.',
  ],
  'janela.substituir': ['Substituir', 'Replace', 'Reemplazar'],
  'janela.substituir_pergunta': [
    'O arquivo “{nome}” já existe. Substituir?',
    'The file “{nome}” already exists. Replace it?',
    'El archivo “{nome}” ya existe. ¿Reemplazarlo?',
  ],
  'janela.tipo_de_arquivo': ['Tipo de arquivo', 'File type', 'Tipo de archivo'],
})
