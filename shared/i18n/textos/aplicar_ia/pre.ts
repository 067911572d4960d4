import { textos } from '../../familia'

/** What is shown and asked before a model runs. */
export default textos({
  'aplicar_ia.pre.titulo': [
    'Antes de rodar {modelo}',
    'Before running {modelo}',
    'Antes de ejecutar {modelo}',
  ],
  'aplicar_ia.pre.tabela_titulo': [
    'O que o modelo exige, e o que há no dado',
    'What the model demands, and what the data hold',
    'Qué exige el modelo y qué hay en los datos',
  ],
  'aplicar_ia.pre.lendo': [
    'Lendo os cabeçalhos dos arquivos…',
    'Reading the headers of the files…',
    'Leyendo las cabeceras de los archivos…',
  ],
  'aplicar_ia.pre.sem_exigencia_titulo': [
    'Sem exigência declarada',
    'No demand declared',
    'Sin exigencias declaradas',
  ],
  'aplicar_ia.pre.sem_exigencia': [
    'Este modelo não declara exigência verificável no catálogo. Nada foi conferido, e por isso nada aqui afirma que o dado serve.',
    'This model declares no verifiable demand in the catalogue. Nothing was checked, so nothing here says that the data fit.',
    'Este modelo no declara ninguna exigencia verificable en el catálogo. No se comprobó nada, así que nada aquí afirma que los datos sirvan.',
  ],
  'aplicar_ia.pre.col_exigencia': ['Exigência', 'Demand', 'Exigencia'],
  'aplicar_ia.pre.col_detectado': ['Detectado', 'Found', 'Detectado'],
  'aplicar_ia.pre.col_estado': ['Estado', 'State', 'Estado'],
  'aplicar_ia.pre.col_prepara': ['Prepara com', 'Prepare with', 'Se prepara con'],
  'aplicar_ia.pre.nao_lido': ['não lido', 'not read', 'no leído'],
  'aplicar_ia.pre.reamostra': [
    'O cartão do modelo leva o sinal à taxa exigida.',
    'The card of the model brings the signal to the demanded rate.',
    'La tarjeta del modelo lleva la señal a la frecuencia exigida.',
  ],
  'aplicar_ia.pre.grade': [
    'O cartão do modelo leva a imagem à grade exigida.',
    'The card of the model brings the image to the demanded grid.',
    'La tarjeta del modelo lleva la imagen a la cuadrícula exigida.',
  ],
  'aplicar_ia.estado.ok': ['ok', 'ok', 'ok'],
  'aplicar_ia.estado.indeterminado': ['indeterminado', 'undetermined', 'indeterminado'],
  'aplicar_ia.estado.falha': ['falha', 'not met', 'no cumple'],
  'aplicar_ia.pre.manual_titulo': ['Quem é quem', 'Which is which', 'Cuál es cuál'],
  'aplicar_ia.pre.manual_texto': [
    'O nome destes arquivos não traz entidade BIDS. Diga qual é cada um — a sua resposta vale como leitura do nome.',
    'The names of these files hold no BIDS entity. Say which each one is: your answer counts as if the name said it.',
    'El nombre de estos archivos no trae entidades BIDS. Diga cuál es cada uno: su respuesta vale como lectura del nombre.',
  ],
  'aplicar_ia.pre.manual_rotulo': [
    'Sequência de {arquivo}',
    'Sequence of {arquivo}',
    'Secuencia de {arquivo}',
  ],
  'aplicar_ia.pre.manual_vazio': ['não sei dizer', 'I cannot tell', 'no lo sé'],
  'aplicar_ia.pre.confirmar_titulo': [
    'O que só você pode afirmar',
    'What only you can affirm',
    'Lo que solo usted puede afirmar',
  ],
  'aplicar_ia.pre.confirmar_texto': [
    'Cada linha indeterminada é algo que o aplicativo não conseguiu ler no arquivo. Marcar é uma afirmação sua, e ela fica gravada com a execução.',
    'Each undetermined line is something that the application could not read in the file. A tick is a statement of yours, and it is kept with the run.',
    'Cada línea indeterminada es algo que la aplicación no pudo leer en el archivo. Marcarla es una afirmación suya, y queda guardada con la ejecución.',
  ],
  'aplicar_ia.erro.titulo': ['Não deu para concluir', 'This could not be completed', 'No se pudo completar'],
  'aplicar_ia.pesquisa.titulo': ['Uso em pesquisa', 'Research use', 'Uso en investigación'],
  'aplicar_ia.pesquisa.texto': [
    'Este é um instrumento de pesquisa. O que sai daqui descreve os dados que entraram e não decide nada sobre uma pessoa. A leitura, e a responsabilidade por ela, continuam sendo suas.',
    'This is a research instrument. What comes out describes the data that went in and decides nothing about a person. Reading it, and answering for that reading, remain yours.',
    'Este es un instrumento de investigación. Lo que sale de aquí describe los datos que entraron y no decide nada sobre una persona. La lectura, y la responsabilidad por ella, siguen siendo suyas.',
  ],
  'aplicar_ia.pre.bloqueio_falha': [
    'Uma exigência não foi atendida: prepare o dado antes de rodar.',
    'A demand is not met: prepare the data before running.',
    'No se cumple una exigencia: prepare los datos antes de ejecutar.',
  ],
  'aplicar_ia.pre.bloqueio_confirmar': [
    'Confirme as linhas indeterminadas para poder rodar.',
    'Confirm the undetermined lines to be able to run.',
    'Confirme las líneas indeterminadas para poder ejecutar.',
  ],
  'aplicar_ia.pre.bloqueio_peso': [
    'Baixe o peso do modelo antes de rodar.',
    'Download the weights of the model before running.',
    'Descargue los pesos del modelo antes de ejecutar.',
  ],
  'aplicar_ia.pre.bloqueio_pasta': [
    'Instale o peso do modelo antes de rodar.',
    'Install the weights of the model before running.',
    'Instale los pesos del modelo antes de ejecutar.',
  ],
  'aplicar_ia.pre.bloqueio_sem_origem': [
    'O peso deste modelo não está nesta máquina.',
    'The weights of this model are not on this machine.',
    'Los pesos de este modelo no están en este equipo.',
  ],
  'aplicar_ia.pre.pronto': ['Tudo conferido.', 'Everything checked.', 'Todo comprobado.'],
  'aplicar_ia.pre.rodar_dica': [
    'Abre o cartão que executa este modelo, com estes arquivos e esta decisão.',
    'Opens the card that runs this model, with these files and this decision.',
    'Abre la tarjeta que ejecuta este modelo, con estos archivos y esta decisión.',
  ],
})
