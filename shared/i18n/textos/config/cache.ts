import { textos } from '../../familia'

/** What the application keeps on the machine and can make again. */
export default textos({
  'config.cache.conversoes.titulo': ['Arquivos convertidos', 'Converted files', 'Archivos convertidos'],
  'config.cache.conversoes.descricao': [
    'Alguns formatos precisam de conversão para abrir. O resultado fica no cache, e da próxima vez o arquivo abre depressa.',
    'Some formats need converting before they open. The result stays in the cache, and next time the file opens quickly.',
    'Algunos formatos necesitan conversión para abrirse. El resultado queda en la caché, y la próxima vez el archivo se abre rápido.',
  ],
  'config.cache.acao.abrir_pasta': [
    'Abrir a pasta de dados',
    'Open the data folder',
    'Abrir la carpeta de datos',
  ],
  'config.cache.acao.abrir_cache': ['Abrir o cache', 'Open the cache', 'Abrir la caché'],
  'config.cache.espaco.titulo': ['Para liberar espaço', 'To free space', 'Para liberar espacio'],
  'config.cache.espaco.texto': [
    'Feche o aplicativo e apague o que está na pasta do cache. Os seus arquivos não ficam nela: o que faltar é refeito quando for preciso.',
    'Close the application and delete what is in the cache folder. Your own files are not there: whatever is missing is made again when needed.',
    'Cierre la aplicación y borre lo que hay en la carpeta de la caché. Sus archivos no están en ella: lo que falte se rehace cuando haga falta.',
  ],
  'config.cache.refazer.titulo': ['Converter de novo', 'Converting again', 'Convertir de nuevo'],
  'config.cache.refazer.descricao': [
    'A conversão guardada vale enquanto o arquivo original não muda. Refaça-a quando:',
    'A stored conversion holds for as long as the original file does not change. Do it again when:',
    'La conversión guardada vale mientras el archivo original no cambie. Rehágala cuando:',
  ],
  'config.cache.refazer.motivo1': [
    'o que aparece na tela está incompleto ou estranho',
    'what you see on the screen is incomplete or odd',
    'lo que aparece en la pantalla está incompleto o es extraño',
  ],
  'config.cache.refazer.motivo2': [
    'mudou um arquivo que acompanha o original, como o de eventos',
    'a file that goes with the original has changed, such as the one with the events',
    'cambió un archivo que acompaña al original, como el de eventos',
  ],
  'config.cache.refazer.motivo3': [
    'o R ou um dos pacotes de leitura foi atualizado',
    'R or one of the reading packages was updated',
    'se actualizó R o uno de los paquetes de lectura',
  ],
  'config.cache.refazer.visualizador_antes': [
    'No Visualizador, ao lado da etiqueta',
    'In the Viewer, beside the tag',
    'En el Visor, junto a la etiqueta',
  ],
  'config.cache.refazer.etiqueta': ['convertido', 'converted', 'convertido'],
  'config.cache.refazer.visualizador_meio': ['está o botão', 'is the button', 'está el botón'],
  'config.cache.refazer.visualizador_depois': ['que a refaz.', 'that does it.', 'que la rehace.'],
  'config.cache.pastas.titulo': ['Onde fica', 'Where it is', 'Dónde está'],
  'config.cache.pastas.cache': ['Cache', 'Cache', 'Caché'],
  'config.cache.pastas.cache_dica': [
    'Arquivos convertidos e outros que o aplicativo sabe refazer',
    'Converted files and others that the application can make again',
    'Archivos convertidos y otros que la aplicación sabe rehacer',
  ],
  'config.cache.pastas.dados': ['Dados do aplicativo', 'Application data', 'Datos de la aplicación'],
  'config.cache.pastas.dados_dica': [
    'Preferências, execuções, modelos e pacotes do R',
    'Preferences, runs, models and R packages',
    'Preferencias, ejecuciones, modelos y paquetes de R',
  ],
  'config.cache.nota_pastas': [
    'Os downloads ficam em outro lugar: a pasta de trabalho, na aba Pastas.',
    'Downloads are elsewhere: in the workspace folder, on the Folders tab.',
    'Las descargas están en otro lugar: la carpeta de trabajo, en la pestaña Carpetas.',
  ],
})
