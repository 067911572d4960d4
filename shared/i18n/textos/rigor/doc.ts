import { textos } from '../../familia'

/** The document in a provenance package, for readers who have nothing else. */
export default textos({
  'rigor.doc.aviso_entradas': [
    'Os arquivos de entrada não estão neste pacote: eles podem conter dados de pessoas. O arquivo `entradas.json` traz o caminho e o SHA-256 do conteúdo de cada um, já descompactado. Quem tem os arquivos pode conferir com eles se são os mesmos.',
    'The input files are not in this package: they may hold data of people. The file `entradas.json` gives the path and the SHA-256 of the uncompressed content of each. Whoever has the files can tell with it whether they are the same.',
    'Los archivos de entrada no están en este paquete: pueden contener datos de personas. El archivo `entradas.json` da la ruta y el SHA-256 del contenido ya descomprimido de cada uno. Quien tenga los archivos puede comprobar con él si son los mismos.',
  ],
  'rigor.doc.aviso_licenca': [
    'Os pesos dos modelos não estão neste pacote. Cada modelo tem termos próprios: leia-os antes de usar os pesos ou os resultados.',
    'The weights of the models are not in this package. Each model has terms of its own: read them before using its weights or results.',
    'Los pesos de los modelos no están en este paquete. Cada modelo tiene sus propios términos: léalos antes de usar sus pesos o resultados.',
  ],
  'rigor.doc.aviso_omitidos': [
    'Estes resultados eram grandes demais para o pacote. Peça-os a quem o gerou e confira o tamanho em bytes e o SHA-256:',
    'These results were too large for the package. Ask whoever made it for them, and check their size in bytes and SHA-256:',
    'Estos resultados eran demasiado grandes para el paquete. Pídalos a quien lo generó y compruebe su tamaño en bytes y su SHA-256:',
  ],
  'rigor.doc.col_arquivo': ['Arquivo', 'File', 'Archivo'],
  'rigor.doc.col_bytes': ['Bytes', 'Bytes', 'Bytes'],
  'rigor.doc.col_plataforma': ['Plataforma', 'Platform', 'Plataforma'],
  'rigor.doc.como_conferir': [
    'Descompacte o pacote e calcule o SHA-256 de cada arquivo (`sha256sum` no Linux, `shasum -a 256` no macOS, `Get-FileHash` no Windows). Se o resultado for o da tabela, o arquivo está como saiu do aplicativo. A mesma lista está em `manifesto.json`, que é para programas.',
    'Unpack the package and compute the SHA-256 of each file (`sha256sum` on Linux, `shasum -a 256` on macOS, `Get-FileHash` on Windows). If the result is that of the table, the file is as it left the application. The same list stands in `manifesto.json`, for programs.',
    'Descomprima el paquete y calcule el SHA-256 de cada archivo (`sha256sum` en Linux, `shasum -a 256` en macOS, `Get-FileHash` en Windows). Si el resultado es el de la tabla, el archivo está como salió de la aplicación. La misma lista está en `manifesto.json`, para programas.',
  ],
  'rigor.doc.escopo': ['Conteúdo', 'Content', 'Contenido'],
  'rigor.doc.escopo_execucao': ['uma análise', 'one analysis', 'un análisis'],
  'rigor.doc.escopo_projeto': [
    'os pesos congelados do projeto',
    'the frozen weights of the project',
    'los pesos congelados del proyecto',
  ],
  'rigor.doc.gerado_em': ['Gerado em (UTC)', 'Made at (UTC)', 'Generado el (UTC)'],
  'rigor.doc.intro': [
    'Este pacote reúne o que é preciso para saber como um resultado foi obtido e para obtê-lo de novo: o código, os parâmetros, os resumos das entradas e dos pesos, as versões dos programas e os resultados.',
    'This package gathers what is needed to know how a result came about and to obtain it again: the code, the parameters, the digests of inputs and weights, the versions of the programs, and the results.',
    'Este paquete reúne lo necesario para saber cómo se obtuvo un resultado y para obtenerlo de nuevo: el código, los parámetros, los resúmenes de las entradas y de los pesos, las versiones de los programas y los resultados.',
  ],
  'rigor.doc.secao_ambiente': [
    'Versões do R, do Python e dos pacotes',
    'Versions of R, Python and packages',
    'Versiones de R, Python y paquetes',
  ],
  'rigor.doc.secao_arquivos': ['Arquivos do pacote', 'Files of the package', 'Archivos del paquete'],
  'rigor.doc.secao_entradas': ['O que não está aqui', 'What is not here', 'Lo que no está aquí'],
  'rigor.doc.secao_modelos': ['Modelos de IA', 'AI models', 'Modelos de IA'],
  'rigor.doc.secao_motores': ['Programas', 'Programs', 'Programas'],
  'rigor.doc.sem_modelos': [
    'Nenhum modelo de IA foi usado.',
    'No AI model was used.',
    'No se usó ningún modelo de IA.',
  ],
  'rigor.doc.sem_motores': [
    'As versões dos programas não foram registradas.',
    'The versions of the programs were not recorded.',
    'Las versiones de los programas no se registraron.',
  ],
  'rigor.doc.titulo': ['Proveniência', 'Provenance', 'Procedencia'],
  'rigor.doc.versao_app': [
    'Versão do Trevalion Lumacrest',
    'Version of Trevalion Lumacrest',
    'Versión de Trevalion Lumacrest',
  ],
})
