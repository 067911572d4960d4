import { textos } from '../../familia'

export default textos({
  'aplicar_ia.acao.abrir': ['Aplicar IA', 'Apply AI', 'Aplicar IA'],
  'aplicar_ia.acao.abrir_dica': [
    'Ver os modelos treinados que servem para o arquivo aberto.',
    'See the trained models that fit the open file.',
    'Ver los modelos entrenados que sirven para el archivo abierto.',
  ],
})
