import { textos } from '../../familia'

/** What a run produced. */
export default textos({
  'resultados.artefatos.mais': [
    'Mostrar mais (faltam {n})',
    'Show more ({n} left)',
    'Mostrar más (faltan {n})',
  ],
  'resultados.artefatos.titulo': ['Resultados', 'Outputs', 'Resultados'],
  'resultados.artefatos.vazio.titulo': ['Nenhum resultado', 'No outputs', 'Ningún resultado'],
  'resultados.artefatos.vazio.executando': [
    'Gráficos, tabelas e arquivos aparecem aqui assim que a análise os grava.',
    'Plots, tables and files appear here as soon as the analysis writes them.',
    'Los gráficos, las tablas y los archivos aparecen aquí en cuanto el análisis los guarda.',
  ],
  'resultados.artefatos.vazio.terminado': [
    'A execução terminou sem gravar gráficos, tabelas ou arquivos.',
    'The run ended without writing plots, tables or files.',
    'La ejecución terminó sin guardar gráficos, tablas ni archivos.',
  ],
  'resultados.acao.copiar_caminho': ['Copiar o caminho', 'Copy the path', 'Copiar la ruta'],
  'resultados.acao.juntar_no_laboratorio': [
    'Juntar aos arquivos do Laboratório',
    'Add to the files in the Lab',
    'Añadir a los archivos del Laboratorio',
  ],
  'resultados.toast.caminho_copiado': ['Caminho copiado', 'Path copied', 'Ruta copiada'],
  'resultados.toast.copiar_erro': [
    'O caminho não foi copiado',
    'The path was not copied',
    'La ruta no se copió',
  ],
  'resultados.acao.mostrar_arquivo': [
    'Mostrar o arquivo na pasta',
    'Show the file in its folder',
    'Mostrar el archivo en la carpeta',
  ],

  'resultados.grafico.carregando': ['Carregando a imagem…', 'Loading the picture…', 'Cargando la imagen…'],
  'resultados.grafico.ampliar': ['Ampliar', 'Enlarge', 'Ampliar'],
  'resultados.grafico.erro.titulo': [
    'A imagem não pôde ser mostrada',
    'The picture could not be shown',
    'No se pudo mostrar la imagen',
  ],
  'resultados.grafico.sem_caminho': [
    'A análise anunciou o gráfico, mas não gravou o arquivo.',
    'The analysis announced the plot but wrote no file.',
    'El análisis anunció el gráfico, pero no guardó el archivo.',
  ],

  'resultados.tabela.linhas.um': ['{n} linha', '{n} row', '{n} fila'],
  'resultados.tabela.linhas.outros': ['{n} linhas', '{n} rows', '{n} filas'],
  'resultados.tabela.colunas.um': ['{n} coluna', '{n} column', '{n} columna'],
  'resultados.tabela.colunas.outros': ['{n} colunas', '{n} columns', '{n} columnas'],
  'resultados.tabela.parcial': [
    'Aqui estão {exibidas}. A tabela tem {total}.',
    'Here are {exibidas}. The table has {total}.',
    'Aquí hay {exibidas}. La tabla tiene {total}.',
  ],

  'resultados.acao.abrir_padrao': [
    'Abrir no programa padrão',
    'Open in the default program',
    'Abrir en el programa predeterminado',
  ],
  'resultados.texto.truncado': [
    'Aqui estão os primeiros {caracteres} caracteres.',
    'Here are the first {caracteres} characters.',
    'Aquí están los primeros {caracteres} caracteres.',
  ],
  'resultados.texto.html': [
    'Este é o código do HTML. Abra o arquivo para ver a página.',
    'This is the HTML source. Open the file to see the page.',
    'Este es el código del HTML. Abra el archivo para ver la página.',
  ],
  'resultados.texto.so_arquivo_antes': [
    'O texto está no arquivo ',
    'The text is in the file ',
    'El texto está en el archivo ',
  ],
  'resultados.texto.so_arquivo_depois': [
    ', na pasta da execução.',
    ", in the run's folder.",
    ', en la carpeta de la ejecución.',
  ],
  'resultados.texto.vazio': ['Sem texto.', 'No text.', 'Sin texto.'],

  'resultados.arquivos.titulo': ['Outros arquivos', 'Other files', 'Otros archivos'],
  'resultados.arquivos.contagem.um': ['{n} arquivo', '{n} file', '{n} archivo'],
  'resultados.arquivos.contagem.outros': ['{n} arquivos', '{n} files', '{n} archivos'],

  'resultados.ia.revisar': ['Revisar', 'Review', 'Revisar'],
  'resultados.ia.revisar_dica': [
    'Corrigir a máscara {mascara} sobre {base}',
    'Correct the mask {mascara} over {base}',
    'Corregir la máscara {mascara} sobre {base}',
  ],
  'resultados.ia.comparar': ['Comparar', 'Compare', 'Comparar'],
  'resultados.ia.comparar_dica': [
    'Comparar a máscara {mascara} com a corrigida, sobre {base}',
    'Compare the mask {mascara} with its correction, over {base}',
    'Comparar la máscara {mascara} con la corregida, sobre {base}',
  ],
  'resultados.anexo.sobre_volume': ['Sobre {base}', 'Over {base}', 'Sobre {base}'],
  'resultados.anexo.sobre_volume_dica': [
    'Abre sobreposto ao volume {base}',
    'Opens over the volume {base}',
    'Se abre superpuesto al volumen {base}',
  ],
  'resultados.anexo.sobre_registro': ['Marca {base}', 'Marks {base}', 'Marca {base}'],
  'resultados.anexo.sobre_registro_dica': [
    'Abre como marcações do registro {base}',
    'Opens as annotations of the recording {base}',
    'Se abre como marcas del registro {base}',
  ],
  'resultados.acao.abrir_sobreposto': ['Abrir sobre {base}', 'Open over {base}', 'Abrir sobre {base}'],
  'resultados.acao.abrir_com_marcacoes': [
    'Abrir {base} com estas marcações',
    'Open {base} with these annotations',
    'Abrir {base} con estas marcas',
  ],
})
