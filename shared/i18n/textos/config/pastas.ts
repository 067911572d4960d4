import { textos } from '../../familia'

/** The workspace folder and the application's own. */
export default textos({
  'config.pastas.escolher_dialogo': [
    'Escolha a pasta de trabalho',
    'Choose the workspace folder',
    'Elija la carpeta de trabajo',
  ],
  'config.pastas.trabalho.titulo': ['Pasta de trabalho', 'Workspace folder', 'Carpeta de trabajo'],
  'config.pastas.trabalho.descricao': [
    'É aqui que entram os downloads e saem os pacotes de proveniência e os resultados de lotes.',
    'Downloads arrive here, and provenance packages and the results of batches are written here.',
    'Aquí llegan las descargas y se escriben los paquetes de procedencia y los resultados de lotes.',
  ],
  'config.pastas.trabalho.nao_definida': [
    'Nenhuma pasta escolhida.',
    'No folder chosen.',
    'Ninguna carpeta elegida.',
  ],
  'config.pastas.trabalho.outra': [
    'As configurações trazem outra pasta, “{caminho}”, que não está em uso. Para usá-la, escolha-a em “Alterar”.',
    'The settings name another folder, “{caminho}”, which isn’t in use. To use it, choose it with “Change”.',
    'La configuración trae otra carpeta, “{caminho}”, que no está en uso. Para usarla, elíjala en “Cambiar”.',
  ],
  'config.pastas.trabalho.alterar': ['Alterar', 'Change', 'Cambiar'],
  'config.pastas.trabalho.alterar_dica': [
    'Escolher outra pasta de trabalho',
    'Choose another workspace folder',
    'Elegir otra carpeta de trabajo',
  ],
  'config.pastas.trabalho.abrir_dica': [
    'Abrir a pasta de trabalho',
    'Open the workspace folder',
    'Abrir la carpeta de trabajo',
  ],
  'config.pastas.sumiu.titulo': [
    'A pasta de trabalho não foi encontrada',
    'The workspace folder was not found',
    'No se encontró la carpeta de trabajo',
  ],
  'config.pastas.sumiu.texto': [
    'Esta pasta não está mais no lugar:',
    'This folder is no longer in its place:',
    'Esta carpeta ya no está en su lugar:',
  ],
  'config.pastas.sumiu.conselho': [
    'Se ela fica em um disco externo ou na rede, conecte-o e procure de novo. Nada foi criado no lugar dela.',
    'If it is on an external or network drive, connect it and look again. Nothing was created in its place.',
    'Si está en un disco externo o en la red, conéctelo y busque de nuevo. No se creó nada en su lugar.',
  ],
  'config.pastas.sumiu.procurar': ['Procurar de novo', 'Look again', 'Buscar de nuevo'],
  'config.pastas.sumiu.escolher': ['Escolher outra pasta', 'Choose another folder', 'Elegir otra carpeta'],
  'config.pastas.sumiu.depois': ['Agora não', 'Not now', 'Ahora no'],
  'config.pastas.troca.titulo': [
    'O que acontece com os arquivos',
    'What happens to the files',
    'Qué pasa con los archivos',
  ],
  'config.pastas.troca.texto_antes': [
    'Ao alterar a pasta,',
    'When you change the folder,',
    'Al cambiar la carpeta,',
  ],
  'config.pastas.troca.destaque': [
    'nenhum arquivo é movido nem apagado.',
    'no file is moved or deleted.',
    'ningún archivo se mueve ni se borra.',
  ],
  'config.pastas.troca.texto_depois': [
    'O que já existe continua na pasta antiga, e o que vier depois vai para a nova. Se quiser tudo junto, copie os arquivos você mesmo.',
    'What exists stays in the old folder, and what comes later goes to the new one. To have everything together, copy the files yourself.',
    'Lo que ya existe queda en la carpeta anterior, y lo que venga después va a la nueva. Si quiere tenerlo todo junto, copie los archivos usted mismo.',
  ],
  'config.pastas.toast.alterada': [
    'Pasta de trabalho alterada',
    'Workspace folder changed',
    'Carpeta de trabajo cambiada',
  ],
  'config.pastas.toast.alterada_msg': [
    'Os próximos arquivos vão para ela. Os anteriores continuam onde estavam.',
    'New files go there. Earlier ones stay where they were.',
    'Los próximos archivos van a ella. Los anteriores siguen donde estaban.',
  ],
  'config.pastas.toast.alterar_erro': [
    'Não foi possível alterar a pasta',
    'Could not change the folder',
    'No se pudo cambiar la carpeta',
  ],
  'config.pastas.toast.recusada': [
    'A pasta não foi aceita',
    'The folder was not accepted',
    'La carpeta no se aceptó',
  ],
  'config.pastas.toast.recusada_msg': [
    'A pasta anterior continua em uso. Escolha outra.',
    'The previous folder is still in use. Choose another one.',
    'La carpeta anterior sigue en uso. Elija otra.',
  ],
  'config.pastas.sistema.titulo': [
    'Pastas do aplicativo',
    'Application folders',
    'Carpetas de la aplicación',
  ],
  'config.pastas.sistema.descricao': [
    'O aplicativo cuida delas. Olhe à vontade, mas não mova nem renomeie o que está dentro.',
    'The application looks after them. Feel free to look, but do not move or rename what is inside.',
    'La aplicación se ocupa de ellas. Mire con libertad, pero no mueva ni cambie de nombre lo que hay dentro.',
  ],
  'config.pastas.sistema.dados': ['Dados do aplicativo', 'Application data', 'Datos de la aplicación'],
  'config.pastas.sistema.dados_dica': [
    'Preferências, execuções, modelos, pacotes do R e cache',
    'Preferences, runs, models, R packages and cache',
    'Preferencias, ejecuciones, modelos, paquetes de R y caché',
  ],
  'config.pastas.sistema.recursos': ['Recursos', 'Resources', 'Recursos'],
  'config.pastas.sistema.recursos_dica': [
    'O que veio com o aplicativo, como os scripts de análise',
    'What came with the application, such as the ready-made analyses',
    'Lo que vino con la aplicación, como los análisis listos',
  ],
})
