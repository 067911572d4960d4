import { textos } from '../../familia'

/** The place of the components' review within a run. */
export default textos({
  'resultados.ica.titulo': ['Componentes', 'Components', 'Componentes'],
  'resultados.ica.subtitulo': [
    'O que sai do sinal e o que fica',
    'What leaves the signal and what stays',
    'Lo que sale de la señal y lo que se queda',
  ],
  'resultados.ica.recolher': ['Recolher', 'Fold', 'Plegar'],
  'resultados.ica.expandir': ['Expandir', 'Unfold', 'Desplegar'],
  'resultados.ica.dobra_dica': [
    'Mostrar ou recolher a revisão dos componentes',
    'Show or fold the review of the components',
    'Mostrar o plegar la revisión de los componentes',
  ],
  'resultados.ica.tabela': ['Tabela: {arquivo}', 'Table: {arquivo}', 'Tabla: {arquivo}'],
  'resultados.ica.destino': [
    'cada voto fica em {arquivo}',
    'each vote is kept in {arquivo}',
    'cada voto queda en {arquivo}',
  ],
  'resultados.ica.falta.titulo': [
    'Ainda não há componentes para revisar',
    'There are no components to review yet',
    'Aún no hay componentes para revisar',
  ],
  'resultados.ica.falta.executando': [
    'Eles aparecem aqui quando a análise gravar a tabela que termina em “{sufixo}”.',
    'They appear here once the analysis has written the table that ends in “{sufixo}”.',
    'Aparecen aquí cuando el análisis grabe la tabla que termina en “{sufixo}”.',
  ],
  'resultados.ica.falta.texto': [
    'A execução terminou sem a tabela que termina em “{sufixo}”. Execute “{cartao}” de novo.',
    'The run ended without the table that ends in “{sufixo}”. Run “{cartao}” again.',
    'La ejecución terminó sin la tabla que termina en “{sufixo}”. Ejecute “{cartao}” de nuevo.',
  ],
  'resultados.ica.falta.acao': ['Executar de novo', 'Run again', 'Ejecutar de nuevo'],
  'resultados.ica.segunda.titulo': [
    'A limpeza do sinal começou',
    'Cleaning the signal has begun',
    'La limpieza de la señal empezó',
  ],
  'resultados.ica.segunda.mensagem': [
    'Esta é a nova execução. O sinal limpo aparece aqui entre os resultados.',
    'This is the new run. The cleaned signal appears here among the outputs.',
    'Esta es la nueva ejecución. La señal limpia aparece aquí entre los resultados.',
  ],
  'resultados.ica.segunda.erro': [
    'A limpeza do sinal não começou',
    'Cleaning the signal did not begin',
    'La limpieza de la señal no empezó',
  ],
})
