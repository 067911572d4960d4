import { textos } from '../../familia'

/** Language, editor, viewer and what the portal's history receives. */
export default textos({
  'config.aparencia.idioma.dica': [
    'Muda na hora a interface, os menus e os formulários das análises. Os resultados e os relatórios são escritos em português.',
    'Changes the interface, the menus and the forms of the analyses at once. Results and reports are written in Portuguese.',
    'Cambia al momento la interfaz, los menús y los formularios de los análisis. Los resultados y los informes se escriben en portugués.',
  ],

  'config.aparencia.editor.titulo': ['Editor de código', 'Code editor', 'Editor de código'],
  'config.aparencia.editor.fonte': ['Tamanho da letra', 'Font size', 'Tamaño de letra'],
  'config.aparencia.editor.fonte_aria': [
    'Tamanho da letra no editor',
    'Font size in the editor',
    'Tamaño de letra en el editor',
  ],
  'config.aparencia.editor.fonte_dica': [
    'No Laboratório e no Playground.',
    'In the Lab and the Playground.',
    'En el Laboratorio y el Playground.',
  ],
  'config.aparencia.editor.tabulacao': ['Recuo', 'Indent', 'Sangría'],
  'config.aparencia.editor.tabulacao_dica': [
    'O que a tecla Tab acrescenta.',
    'What the Tab key adds.',
    'Lo que añade la tecla Tab.',
  ],
  'config.aparencia.editor.espacos': ['{total} espaços', '{total} spaces', '{total} espacios'],
  'config.aparencia.editor.quebrar_linhas': [
    'Quebrar linhas longas',
    'Wrap long lines',
    'Ajustar líneas largas',
  ],
  'config.aparencia.editor.minimapa': [
    'Mostrar o código em miniatura',
    'Show the code in miniature',
    'Mostrar el código en miniatura',
  ],
  'config.aparencia.editor.previa': ['Prévia', 'Preview', 'Vista previa'],
  'config.aparencia.editor.amostra_comentario': [
    'ajusta o modelo aos dados',
    'fits the model to the data',
    'ajusta el modelo a los datos',
  ],

  'config.aparencia.visualizador.titulo': ['Visualizador', 'Viewer', 'Visor'],
  'config.aparencia.visualizador.colormap': ['Mapa de cores', 'Colour map', 'Mapa de colores'],
  'config.aparencia.visualizador.colormap_aria': [
    'Mapa de cores ao abrir uma imagem',
    'Colour map when an image opens',
    'Mapa de colores al abrir una imagen',
  ],
  'config.aparencia.visualizador.colormap_dica': [
    'Ao abrir uma imagem.',
    'When an image opens.',
    'Al abrir una imagen.',
  ],
  'config.aparencia.visualizador.previa_colormap': [
    'Do valor mais baixo ao mais alto',
    'From the lowest value to the highest',
    'Del valor más bajo al más alto',
  ],
  'config.aparencia.visualizador.suavizar': [
    'Suavizar entre voxels',
    'Smooth between voxels',
    'Suavizar entre vóxeles',
  ],
  'config.aparencia.visualizador.cruz': ['Mostrar a cruz', 'Show the cross-hair', 'Mostrar la cruz'],
  'config.aparencia.visualizador.sincronizar': [
    'Sincronizar os cortes',
    'Synchronise the slices',
    'Sincronizar los cortes',
  ],
  'config.aparencia.visualizador.nota': [
    'Em cada imagem aberta você pode escolher diferente, sem mudar o que está aqui.',
    'In each open image you can choose differently, without changing what stands here.',
    'En cada imagen abierta puede elegir otra cosa, sin cambiar lo que está aquí.',
  ],

  'config.aparencia.espelhamento.titulo': [
    'Histórico no portal',
    'History at the portal',
    'Historial en el portal',
  ],
  'config.aparencia.espelhamento.opcao': [
    'Copiar buscas e downloads para a minha conta',
    'Copy searches and downloads to my account',
    'Copiar búsquedas y descargas a mi cuenta',
  ],
  'config.aparencia.espelhamento.enviado_titulo': ['O que é enviado', 'What is sent', 'Qué se envía'],
  'config.aparencia.espelhamento.enviado_texto': [
    'Só isto, e só com a opção ligada:',
    'Only this, and only while the option is on:',
    'Solo esto, y solo con la opción activada:',
  ],
  'config.aparencia.espelhamento.buscas': ['Buscas', 'Searches', 'Búsquedas'],
  'config.aparencia.espelhamento.buscas_detalhe': [
    'o texto, a modalidade e o número de resultados',
    'the text, the modality and the number of results',
    'el texto, la modalidad y el número de resultados',
  ],
  'config.aparencia.espelhamento.downloads': ['Downloads', 'Downloads', 'Descargas'],
  'config.aparencia.espelhamento.downloads_detalhe': [
    'o conjunto de dados público e o nome do arquivo',
    'the public dataset and the name of the file',
    'el conjunto de datos público y el nombre del archivo',
  ],
  'config.aparencia.espelhamento.nota': [
    'Os arquivos em si nunca vão. Desligar a opção não apaga o que já está na conta.',
    'The files themselves are never sent. Turning the option off does not delete what the account already holds.',
    'Los archivos en sí nunca se envían. Desactivar la opción no borra lo que la cuenta ya tiene.',
  ],
})
