import { textos } from '../../familia'

export default textos({
  'visualizador.acao.abrir_arquivos': ['Abrir arquivos', 'Open files', 'Abrir archivos'],
  'visualizador.acao.analisar_r': ['Analisar em R', 'Analyse in R', 'Analizar en R'],
  'visualizador.acao.analisar_r_dica': [
    'Levar o arquivo aberto ao Laboratório e escolher uma análise',
    'Take the open file to the Lab and choose an analysis',
    'Llevar el archivo abierto al Laboratorio y elegir un análisis',
  ],
})
