import { textos } from '../../familia'

/** The document in a provenance package, for readers who have nothing else. */
export default textos({
  'rigor.doc.analise': ['Análise', 'Analysis', 'Análisis'],
  'rigor.doc.codigo_editado': [
    'O código não era o do cartão: foi editado antes da execução. `script.R` traz o que rodou.',
    'The code was not the one of the card: it had been edited before the run. `script.R` holds what ran.',
    'El código no era el de la tarjeta: se editó antes de la ejecución. `script.R` trae lo que se ejecutó.',
  ],
  'rigor.doc.aviso_entradas': [
    'Os arquivos de entrada não estão neste pacote: eles podem conter dados de pessoas. O arquivo `entradas.json` traz o caminho e o SHA-256 do conteúdo de cada um, já descompactado. Quem tem os arquivos pode conferir com ele se são os mesmos. A biblioteca de funções que `script.R` carrega também não está aqui: ela vem com o aplicativo, na versão acima.',
    'The input files are not in this package: they may hold data of people. The file `entradas.json` gives the path and the SHA-256 of the uncompressed content of each. Whoever has the files can tell with it whether they are the same. Nor is the library of functions that `script.R` loads: it comes with the application, in the version above.',
    'Los archivos de entrada no están en este paquete: pueden contener datos de personas. El archivo `entradas.json` da la ruta y el SHA-256 del contenido ya descomprimido de cada uno. Quien tenga los archivos puede comprobar con él si son los mismos. Tampoco está la biblioteca de funciones que carga `script.R`: viene con la aplicación, en la versión indicada arriba.',
  ],
  'rigor.doc.aviso_execucoes': [
    'As análises e os dados do projeto não estão neste pacote. Cada análise tem um pacote próprio, com o código, os parâmetros e os resultados.',
    'The analyses and the data of the project are not in this package. Each analysis has a package of its own, with its code, parameters and results.',
    'Los análisis y los datos del proyecto no están en este paquete. Cada análisis tiene su propio paquete, con el código, los parámetros y los resultados.',
  ],
  'rigor.doc.aviso_licenca': [
    'Os pesos dos modelos não estão neste pacote; `ficha-modelo.json` traz o SHA-256 de cada arquivo deles. Cada modelo tem termos próprios: leia-os antes de usar os pesos ou os resultados.',
    'The weights of the models are not in this package; `ficha-modelo.json` gives the SHA-256 of each of their files. Each model has terms of its own: read them before using its weights or results.',
    'Los pesos de los modelos no están en este paquete; `ficha-modelo.json` da el SHA-256 de cada uno de sus archivos. Cada modelo tiene sus propios términos: léalos antes de usar sus pesos o resultados.',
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
  'rigor.doc.entradas': ['Entradas', 'Inputs', 'Entradas'],
  'rigor.doc.escopo': ['Conteúdo', 'Content', 'Contenido'],
  'rigor.doc.escopo_execucao': ['uma análise', 'one analysis', 'un análisis'],
  'rigor.doc.escopo_projeto': [
    'os pesos congelados do projeto',
    'the frozen weights of the project',
    'los pesos congelados del proyecto',
  ],
  'rigor.doc.faltam.um': [
    'A análise deixou mais {n} arquivo, que não coube aqui. Ele está na pasta da execução.',
    'The analysis left {n} more file, for which there was no room here. It is in the folder of the run.',
    'El análisis dejó {n} archivo más, que no cupo aquí. Está en la carpeta de la ejecución.',
  ],
  'rigor.doc.faltam.outros': [
    'A análise deixou mais {n} arquivos, que não couberam aqui. Eles estão na pasta da execução.',
    'The analysis left {n} more files, for which there was no room here. They are in the folder of the run.',
    'El análisis dejó {n} archivos más, que no cupieron aquí. Están en la carpeta de la ejecución.',
  ],
  'rigor.doc.gerado_em': ['Gerado em (UTC)', 'Made at (UTC)', 'Generado el (UTC)'],
  'rigor.doc.intro': [
    'Este pacote reúne o que é preciso para saber como um resultado foi obtido e para obtê-lo de novo: o código, os parâmetros, os resumos das entradas e dos pesos, as versões dos programas e os resultados.',
    'This package gathers what is needed to know how a result came about and to obtain it again: the code, the parameters, the digests of inputs and weights, the versions of the programs, and the results.',
    'Este paquete reúne lo necesario para saber cómo se obtuvo un resultado y para obtenerlo de nuevo: el código, los parámetros, los resúmenes de las entradas y de los pesos, las versiones de los programas y los resultados.',
  ],
  'rigor.doc.intro_projeto': [
    'Este pacote diz quais pesos de modelos de IA um projeto congelou, para que se possa conferir depois se as análises usaram os mesmos. Eles estão em `pesos-congelados.json`, cada arquivo com o seu SHA-256.',
    'This package tells which weights of AI models a project has frozen, so that anybody can check later whether its analyses used the same. They are listed in `pesos-congelados.json`, each file with its SHA-256.',
    'Este paquete dice qué pesos de modelos de IA congeló un proyecto, para poder comprobar después si sus análisis usaron los mismos. Están en `pesos-congelados.json`, cada archivo con su SHA-256.',
  ],
  'rigor.doc.onde_ler': [
    'Por onde começar: `execucao.json` diz qual análise rodou e como terminou, `parametros.json` o que foi escolhido, `entradas.json` de quais arquivos ela partiu e `resultados/results.json` o que saiu. As tabelas e figuras estão em `saida/`, o código em `script.R`.',
    'Where to begin: `execucao.json` tells which analysis ran and how it ended, `parametros.json` what was chosen, `entradas.json` which files it started from, and `resultados/results.json` what came out. Tables and figures are in `saida/`, the code is in `script.R`.',
    'Por dónde empezar: `execucao.json` dice qué análisis se ejecutó y cómo terminó, `parametros.json` qué se eligió, `entradas.json` de qué archivos partió y `resultados/results.json` qué salió. Las tablas y figuras están en `saida/`, el código en `script.R`.',
  ],
  'rigor.doc.antes_de_alterado': [
    'um resultado, lido antes de ser alterado',
    'a result, read before it was changed',
    'un resultado, leído antes de que se modificara',
  ],
  'rigor.doc.aviso_origens': [
    'Parte do que a análise leu foi feita por outra execução, por uma conversão ou à mão. Este é o caminho de volta até os arquivos de origem; `entradas.json` o traz inteiro.',
    'Another run, a conversion or a person made part of what the analysis read. This is the way back to the original files; `entradas.json` has all of it.',
    'Otra ejecución, una conversión o una persona hizo parte de lo que el análisis leyó. Este es el camino de vuelta hasta los archivos de origen; `entradas.json` lo trae entero.',
  ],
  'rigor.doc.mais': ['mais {n}', '{n} more', '{n} más'],
  'rigor.doc.nenhum_arquivo': ['nenhum arquivo', 'no file', 'ningún archivo'],
  'rigor.doc.origem_conversao': [
    '{feito}: conversão de {arquivos}',
    '{feito}: converted from {arquivos}',
    '{feito}: conversión de {arquivos}',
  ],
  'rigor.doc.origem_execucao': [
    '{feito}: “{titulo}” ({cartao}, execução {id}), a partir de {arquivos}',
    '{feito}: “{titulo}” ({cartao}, run {id}), from {arquivos}',
    '{feito}: “{titulo}” ({cartao}, ejecución {id}), a partir de {arquivos}',
  ],
  'rigor.doc.origem_incerta': [
    '{feito}: da pasta de “{titulo}” ({cartao}, execução {id}), que não chegou ao fim: não se sabe se foi ela que deixou o arquivo assim, ou alguém à mão. Ela partiu de {arquivos}.',
    '{feito}: from the folder of “{titulo}” ({cartao}, run {id}), which did not come to its end: nobody can tell whether it left the file so, or somebody by hand. It started from {arquivos}.',
    '{feito}: de la carpeta de “{titulo}” ({cartao}, ejecución {id}), que no llegó a su fin: no se sabe si fue ella la que dejó así el archivo, o alguien a mano. Partió de {arquivos}.',
  ],
  'rigor.doc.origem_manual': [
    '{feito}: feito ou alterado à mão depois de “{titulo}” ({cartao}, execução {id}), que partiu de {arquivos}.',
    '{feito}: made or changed by hand after “{titulo}” ({cartao}, run {id}), which started from {arquivos}.',
    '{feito}: hecho o modificado a mano después de “{titulo}” ({cartao}, ejecución {id}), que partió de {arquivos}.',
  ],
  'rigor.doc.origem_revisao': [
    'O registro da revisão é {registro}.',
    'The record of the review is {registro}.',
    'El registro de la revisión es {registro}.',
  ],
  'rigor.doc.origem_sem_resumo': [
    'não se sabe: mudou desde então',
    'not known: it has changed since',
    'no se sabe: cambió desde entonces',
  ],
  'rigor.doc.pesos_de_hoje': [
    'Não há registro dos pesos com que o modelo {modelo} trabalhou: o SHA-256 é o dos que estão aqui hoje.',
    'There is no record of the weights with which the model {modelo} worked: the SHA-256 is that of the ones here today.',
    'No hay registro de los pesos con los que trabajó el modelo {modelo}: el SHA-256 es el de los que están aquí hoy.',
  ],
  'rigor.doc.sem_nomes': [
    'Os arquivos cujos nomes poderiam dizer de quem são os dados desidentificados aparecem aqui com um número e o começo do SHA-256 (`entrada-1-…`), também nas tabelas e nos textos.',
    'Files whose names could tell whose the de-identified data are appear here with a number and the beginning of their SHA-256 (`entrada-1-…`), in tables and texts too.',
    'Los archivos cuyos nombres podrían decir de quién son los datos desidentificados aparecen aquí con un número y el comienzo de su SHA-256 (`entrada-1-…`), también en las tablas y los textos.',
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
  'rigor.doc.secao_ressalvas': ['Ressalvas', 'Caveats', 'Salvedades'],
  'rigor.doc.secao_origens': [
    'De onde vieram as entradas',
    'Where the inputs come from',
    'De dónde vienen las entradas',
  ],
  'rigor.doc.sem_congelados': [
    'Nenhum modelo de IA está congelado.',
    'No AI model is frozen.',
    'Ningún modelo de IA está congelado.',
  ],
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
