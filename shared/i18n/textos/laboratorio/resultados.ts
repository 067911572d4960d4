import { textos } from '../../familia'

/** What the followed run has brought out so far. */
export default textos({
  'laboratorio.acao.mostrar_pasta': ['Mostrar na pasta', 'Show in folder', 'Mostrar en la carpeta'],
  'laboratorio.artefato.abrir_sistema': [
    'Abrir em outro programa',
    'Open in another program',
    'Abrir en otro programa',
  ],
  'laboratorio.artefato.ampliar': ['Ampliar', 'Enlarge', 'Ampliar'],
  'laboratorio.artefato.arquivo': [
    'Arquivo gravado pela execução.',
    'File written by the run.',
    'Archivo guardado por la ejecución.',
  ],
  'laboratorio.artefato.erro_leitura': [
    'O texto não pôde ser lido',
    'The text could not be read',
    'No se pudo leer el texto',
  ],
  'laboratorio.artefato.lendo': ['Lendo o texto…', 'Reading the text…', 'Leyendo el texto…'],
  'laboratorio.artefato.linhas_parciais': [
    '{mostradas} de {total} linhas',
    '{mostradas} of {total} rows',
    '{mostradas} de {total} filas',
  ],
  'laboratorio.artefato.modelo': [
    'Modelo ajustado nesta execução, gravado para uso no R.',
    'Model fitted in this run, stored for use in R.',
    'Modelo ajustado en esta ejecución, guardado para usar en R.',
  ],
  'laboratorio.artefato.sem_arquivo': [
    'A execução não deixou arquivo para isto.',
    'The run left no file for this.',
    'La ejecución no dejó archivo para esto.',
  ],
  'laboratorio.artefato.sem_texto': ['O texto está vazio.', 'The text is empty.', 'El texto está vacío.'],
  'laboratorio.grafico.sem_imagem': [
    'A execução não deixou imagem para este gráfico.',
    'The run left no picture for this plot.',
    'La ejecución no dejó imagen para este gráfico.',
  ],
  'laboratorio.grafico.titulo': ['Gráfico', 'Plot', 'Gráfico'],
  'laboratorio.resultados.abrir_pasta': ['Pasta', 'Folder', 'Carpeta'],
  'laboratorio.resultados.andamento.titulo': [
    'Execução em andamento',
    'Run in progress',
    'Ejecución en curso',
  ],
  'laboratorio.resultados.andamento.texto': [
    'Cada resultado aparece assim que fica pronto.',
    'Each result appears as soon as it is ready.',
    'Cada resultado aparece en cuanto está listo.',
  ],
  'laboratorio.resultados.cancelada.titulo': ['Execução cancelada', 'Run cancelled', 'Ejecución cancelada'],
  'laboratorio.resultados.cancelada.texto': [
    'O que ficou pronto até ali está abaixo.',
    'What was ready by then is below.',
    'Lo que estaba listo hasta entonces está abajo.',
  ],
  'laboratorio.resultados.codigo_saida': [
    'código de saída {codigo}',
    'exit code {codigo}',
    'código de salida {codigo}',
  ],
  'laboratorio.resultados.concluida': ['terminou em {quando}', 'ended {quando}', 'terminó el {quando}'],
  'laboratorio.resultados.exportar': ['Relatório', 'Report', 'Informe'],
  'laboratorio.resultados.exportar.dica': [
    'Gravar um relatório HTML desta execução',
    'Write an HTML report of this run',
    'Guardar un informe HTML de esta ejecución',
  ],
  'laboratorio.resultados.falhou': ['A execução falhou', 'The run failed', 'La ejecución falló'],
  'laboratorio.resultados.iniciada': ['Começou em {quando}', 'Started {quando}', 'Comenzó el {quando}'],
  'laboratorio.resultados.sem_artefatos.titulo': ['Nada produzido', 'Nothing produced', 'Nada producido'],
  'laboratorio.resultados.sem_artefatos.texto': [
    'Gráficos, tabelas e medidas desta execução aparecem aqui.',
    'Plots, tables and measures of this run appear here.',
    'Los gráficos, tablas y medidas de esta ejecución aparecen aquí.',
  ],
  'laboratorio.resultados.vazio.titulo': [
    'Nenhum resultado ainda',
    'No results yet',
    'Ningún resultado todavía',
  ],
  'laboratorio.resultados.vazio.texto': [
    'Execute uma análise para ver aqui o que ela produz.',
    'Run an analysis to see here what it produces.',
    'Ejecute un análisis para ver aquí lo que produce.',
  ],
})
