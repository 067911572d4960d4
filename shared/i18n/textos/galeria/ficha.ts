import { textos } from '../../familia'

/** What a model's sheet says. */
export default textos({
  'galeria.ficha.saida': ['O que entrega', 'What it gives', 'Qué entrega'],
  'galeria.ficha.precisa': ['Precisa de', 'Needs', 'Necesita'],
  'galeria.ficha.evidencia': ['Desempenho', 'Performance', 'Rendimiento'],
  'galeria.ficha.populacao': ['Treinado em', 'Trained on', 'Entrenado en'],
  'galeria.ficha.limites': ['Limites', 'Limits', 'Límites'],
  'galeria.ficha.tempo': ['Tempo aqui', 'Time here', 'Tiempo aquí'],
  'galeria.ficha.licenca': ['Termos de uso', 'Terms of use', 'Términos de uso'],
  'galeria.evidencia.nenhuma': [
    'O catálogo não traz nenhuma medida.',
    'The catalogue holds no measure.',
    'El catálogo no trae ninguna medida.',
  ],
  'galeria.evidencia.tipo.externa': ['Externa', 'External', 'Externa'],
  'galeria.evidencia.tipo.interna': ['Interna', 'Internal', 'Interna'],
  'galeria.evidencia.tipo.local': ['Local', 'Local', 'Local'],
  'galeria.evidencia.tipo.ausente': ['Sem medida', 'Not measured', 'Sin medida'],
  'galeria.evidencia.n.um': ['{n} caso', '{n} case', '{n} caso'],
  'galeria.evidencia.n.outros': ['{n} casos', '{n} cases', '{n} casos'],
  'galeria.evidencia.pela_ordem.um': [
    '{n} par feito pela ordem dos arquivos',
    '{n} pair made by the order of the files',
    '{n} par hecho por el orden de los archivos',
  ],
  'galeria.evidencia.pela_ordem.outros': [
    '{n} pares feitos pela ordem dos arquivos',
    '{n} pairs made by the order of the files',
    '{n} pares hechos por el orden de los archivos',
  ],
  'galeria.validacao.tipo.segmentacao': [
    'Medida por você, em máscaras',
    'Measured by you, on masks',
    'Medida por usted, en máscaras',
  ],
  'galeria.validacao.tipo.escore': [
    'Medida por você, em escores',
    'Measured by you, on scores',
    'Medida por usted, en puntuaciones',
  ],
  'galeria.validacao.tipo.eventos': [
    'Medida por você, em eventos',
    'Measured by you, on events',
    'Medida por usted, en eventos',
  ],
  'galeria.validacao.exploratorio': ['exploratória', 'exploratory', 'exploratoria'],
  'galeria.validacao.referencia.manual': ['referência manual', 'manual reference', 'referencia manual'],
  'galeria.validacao.referencia.revisada': [
    'referência revisada',
    'revised reference',
    'referencia revisada',
  ],
  'galeria.validacao.referencia.externa': ['referência externa', 'external reference', 'referencia externa'],
  'galeria.selo.externa': ['Validação externa', 'External validation', 'Validación externa'],
  'galeria.selo.externa.dica': [
    'Medido em dados de fora do treino',
    'Measured on data from outside the training',
    'Medido en datos ajenos al entrenamiento',
  ],
  'galeria.selo.interna': ['Validação interna', 'Internal validation', 'Validación interna'],
  'galeria.selo.interna.dica': [
    'Medido só nos dados dos próprios autores',
    "Measured only on the authors' own data",
    'Medido solo en los datos de los propios autores',
  ],
  'galeria.selo.ausente': ['Sem validação', 'Not validated', 'Sin validación'],
  'galeria.selo.ausente.dica': [
    'O catálogo não conhece nenhuma validação publicada',
    'The catalogue knows of no published validation',
    'El catálogo no conoce ninguna validación publicada',
  ],
  'galeria.selo.amostra': ['Medido por você', 'Measured by you', 'Medido por usted'],
  'galeria.selo.amostra.exploratorio': [
    'Medida exploratória: são poucos casos para concluir algo',
    'Exploratory measure: too few cases to conclude anything',
    'Medida exploratoria: son pocos casos para concluir algo',
  ],
  'galeria.licenca.aceite_registrado': [
    'Nenhum aceite pendente.',
    'No acceptance pending.',
    'Ninguna aceptación pendiente.',
  ],
  'galeria.licenca.aceite_pendente': [
    'Você ainda não aceitou os termos. O modelo baixa e roda mesmo assim, mas eles valem para quem o usa.',
    'You have not accepted the terms yet. The model downloads and runs all the same, but they bind whoever uses it.',
    'Aún no ha aceptado los términos. El modelo se descarga y funciona igualmente, pero obligan a quien lo usa.',
  ],
  'galeria.tempo.medido': [
    '{valor} {unidade}, em {maquina}',
    '{valor} {unidade}, on {maquina}',
    '{valor} {unidade}, en {maquina}',
  ],
  'galeria.tempo.unidade_padrao': ['por execução', 'per run', 'por ejecución'],
  'galeria.tempo.nao_medido': ['Ainda não medido.', 'Not measured yet.', 'Aún no medido.'],
})
