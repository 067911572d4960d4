import { textos } from '../../familia'

/** What the assistant may learn about a folder of data. */
export default textos({
  'config.assistente.titulo': ['Assistente de IA', 'AI assistant', 'Asistente de IA'],
  'config.assistente.texto': [
    'Para escrever uma análise, o assistente recebe o seu pedido e um resumo da pasta que você escolher. Aqui você decide até onde vai esse resumo.',
    'To write an analysis, the assistant receives your request and a summary of the folder that you choose. Here you decide how far that summary goes.',
    'Para escribir un análisis, el asistente recibe su pedido y un resumen de la carpeta que usted elija. Aquí decide hasta dónde llega ese resumen.',
  ],
  'config.assistente.nivel.aria': [
    'O que o assistente recebe',
    'What the assistant receives',
    'Qué recibe el asistente',
  ],
  'config.assistente.nivel.estrutura': ['Só a estrutura', 'Structure only', 'Solo la estructura'],
  'config.assistente.nivel.estrutura.linha': [
    'Nenhum valor das suas tabelas sai deste computador.',
    'No value of your tables leaves this computer.',
    'Ningún valor de sus tablas sale de este equipo.',
  ],
  'config.assistente.nivel.completo': [
    'Estrutura e amostras',
    'Structure and samples',
    'Estructura y muestras',
  ],
  'config.assistente.nivel.completo.linha': [
    'Vão valores das suas tabelas: use só com dados já desidentificados.',
    'Values of your tables are sent: use it only with data already de-identified.',
    'Se envían valores de sus tablas: úselo solo con datos ya desidentificados.',
  ],
  'config.assistente.padrao': ['padrão', 'default', 'predeterminado'],
  'config.assistente.padrao_texto': [
    'O padrão é “{nivel}” porque o aplicativo não tem como saber se os dados já foram desidentificados.',
    'The default is “{nivel}” because the application cannot know whether the data are de-identified.',
    'El valor predeterminado es “{nivel}” porque la aplicación no puede saber si los datos ya están desidentificados.',
  ],
  'config.assistente.em_uso': ['Em uso', 'In use', 'En uso'],

  'config.assistente.estrutura.item1': [
    'Nomes, tipos e tamanhos dos arquivos',
    'Names, kinds and sizes of the files',
    'Nombres, tipos y tamaños de los archivos',
  ],
  'config.assistente.estrutura.item2': [
    'Dimensões das imagens, canais e duração dos sinais',
    'Dimensions of the images, channels and duration of the signals',
    'Dimensiones de las imágenes, canales y duración de las señales',
  ],
  'config.assistente.estrutura.item3': [
    'Nomes das colunas, que são a primeira linha de cada tabela, e número de linhas',
    'Column names, which are the first line of each table, and number of rows',
    'Nombres de las columnas, que son la primera línea de cada tabla, y número de filas',
  ],
  'config.assistente.estrutura.item4': [
    'Quantos participantes e sessões há, em pastas BIDS',
    'How many participants and sessions there are, in BIDS folders',
    'Cuántos participantes y sesiones hay, en carpetas BIDS',
  ],
  'config.assistente.completo.item1': [
    'Tudo o que vai só com a estrutura',
    'Everything that goes with the structure only',
    'Todo lo que va solo con la estructura',
  ],
  'config.assistente.completo.item2': [
    'Tipo, faixa e níveis de cada coluna',
    'Type, range and levels of each column',
    'Tipo, rango y niveles de cada columna',
  ],
  'config.assistente.completo.item3': [
    'As primeiras linhas de cada tabela, com “…” no lugar de textos livres',
    'The first rows of each table, with “…” in place of free texts',
    'Las primeras filas de cada tabla, con “…” en lugar de textos libres',
  ],
  'config.assistente.completo.item4': [
    'Orientação das imagens e tipos de canal dos sinais',
    'Orientation of the images and channel types of the signals',
    'Orientación de las imágenes y tipos de canal de las señales',
  ],
  'config.assistente.duvida': [
    'Na dúvida, fique com a estrutura: ela basta para a maioria dos pedidos.',
    'When in doubt, keep to the structure: it is enough for most requests.',
    'Ante la duda, quédese con la estructura: basta para la mayoría de los pedidos.',
  ],

  'config.assistente.nunca.titulo': ['O que nunca é enviado', 'What is never sent', 'Lo que nunca se envía'],
  'config.assistente.nunca.texto': [
    'Em nenhum dos dois casos saem deste computador:',
    'In neither case do these leave this computer:',
    'En ninguno de los dos casos salen de este equipo:',
  ],
  'config.assistente.nunca.item1': [
    'os voxels das imagens',
    'the voxels of the images',
    'los vóxeles de las imágenes',
  ],
  'config.assistente.nunca.item2': [
    'as amostras dos sinais',
    'the samples of the signals',
    'las muestras de las señales',
  ],
  'config.assistente.nunca.item3': ['arquivos inteiros', 'whole files', 'archivos enteros'],
  'config.assistente.nunca.item4': [
    'CPF, data de nascimento, prontuário e nomes escritos como em DICOM, quando o aplicativo os reconhece',
    'Brazilian CPF numbers, dates of birth, medical record numbers and names written as in DICOM, when the application recognises them',
    'números de CPF, fechas de nacimiento, historias clínicas y nombres escritos como en DICOM, cuando la aplicación los reconoce',
  ],
  'config.assistente.nunca.item5': [
    'valores de colunas cujo título diz que identificam pessoas, como “nome” ou “telefone”',
    'values of columns whose title says that they identify people, such as “name” or “phone”',
    'valores de columnas cuyo título dice que identifican a personas, como “nombre” o “celular”',
  ],
  'config.assistente.limites': [
    'O aplicativo não reconhece telefones, e-mails nem nomes comuns escritos no seu pedido ou no código do editor. Dos nomes de arquivos vão só as palavras curtas e as que o aplicativo ou os títulos das colunas usam; as outras vão como “‹1›”. Da pasta vai só o nome, mas o código do editor vai com os caminhos que houver nele. Confira antes de enviar.',
    "The application does not recognise telephone numbers, e-mail addresses or ordinary names written in your request or in the editor's code. Of file names only short words are sent and those that the application or the column headings use; the others go as “‹1›”. Of the folder only the name goes, but the editor's code goes with any paths in it. Check before you send.",
    'La aplicación no reconoce teléfonos, correos electrónicos ni nombres comunes escritos en su pedido o en el código del editor. De los nombres de archivos van solo las palabras cortas y las que usan la aplicación o los títulos de las columnas; las demás van como “‹1›”. De la carpeta solo va el nombre, pero el código del editor va con las rutas que contenga. Revise antes de enviar.',
  ],
  'config.assistente.antes_de_enviar': [
    'Antes de cada envio, o Laboratório mostra tudo o que vai no pedido.',
    'Before each request, the Lab shows everything that it carries.',
    'Antes de cada envío, el Laboratorio muestra todo lo que lleva el pedido.',
  ],
})
