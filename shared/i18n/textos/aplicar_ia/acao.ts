import { textos } from '../../familia'

export default textos({
  'aplicar_ia.acao.abrir': ['Aplicar IA', 'Apply AI', 'Aplicar IA'],
  'aplicar_ia.acao.abrir_dica': [
    'Ver os modelos treinados que servem para o arquivo aberto.',
    'See the trained models that fit the open file.',
    'Ver los modelos entrenados que sirven para el archivo abierto.',
  ],
  'aplicar_ia.acao.abrir_sem_dado': [
    'Abra um arquivo para escolher um modelo.',
    'Open a file to choose a model.',
    'Abra un archivo para elegir un modelo.',
  ],
  'aplicar_ia.acao.pasta': ['Aplicar a uma pasta', 'Apply to a folder', 'Aplicar a una carpeta'],
  'aplicar_ia.acao.pasta_dica': [
    'Um arquivo (ou um conjunto do mesmo participante) por vez.',
    'One file (or one set of the same participant) at a time.',
    'Un archivo (o un conjunto del mismo participante) a la vez.',
  ],
  'aplicar_ia.acao.preparar': ['Preparar com {cartao}', 'Prepare with {cartao}', 'Preparar con {cartao}'],
  'aplicar_ia.acao.preparar_dica': [
    'Abre o cartão {cartao} no Laboratório, com estes arquivos já escolhidos.',
    'Opens the card {cartao} in the Lab, with these files already chosen.',
    'Abre la tarjeta {cartao} en el Laboratorio, con estos archivos ya elegidos.',
  ],
  'aplicar_ia.acao.alinhar_dica': [
    'Abre o cartão {cartao} no Laboratório. Escolha lá primeiro o molde e depois este exame.',
    'Opens the card {cartao} in the Lab. There, choose the template first and then this scan.',
    'Abre la tarjeta {cartao} en el Laboratorio. Elija allí primero el molde y después este examen.',
  ],
  'aplicar_ia.acao.sem_pesos': ['Faltam os pesos', 'Weights are missing', 'Faltan los pesos'],
  'aplicar_ia.acao.rodar': ['Rodar', 'Run', 'Ejecutar'],
  'aplicar_ia.acao.rodar_conjunto': [
    'Rodar com os {n} volumes',
    'Run with the {n} volumes',
    'Ejecutar con los {n} volúmenes',
  ],
  'aplicar_ia.acao.rodar_dica': [
    'Confere as exigências deste modelo contra o que está na mesa.',
    'Checks what this model demands against what is on the table.',
    'Comprueba las exigencias de este modelo frente a lo que hay en la mesa.',
  ],
})
