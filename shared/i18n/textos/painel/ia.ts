import { textos } from '../../familia'

/** The AI models at a glance. No weights on the machine is the usual state, and must not read as a fault. */
export default textos({
  'painel.ia.titulo': ['Modelos de IA', 'AI models', 'Modelos de IA'],
  'painel.ia.ver_galeria': ['Ver todos', 'See all', 'Ver todos'],
  'painel.ia.ver_galeria_dica': [
    'Ver todos os modelos na galeria',
    'See all models in the gallery',
    'Ver todos los modelos en la galería',
  ],
  'painel.ia.subtitulo': [
    'Cada modelo é baixado quando você precisar dele.',
    'Each model is downloaded when you need it.',
    'Cada modelo se descarga cuando usted lo necesita.',
  ],
  'painel.ia.erro': [
    'Os modelos não foram lidos: {erro}',
    'The models could not be read: {erro}',
    'No se pudieron leer los modelos: {erro}',
  ],
  'painel.ia.sugestao.rotulo': ['Para o arquivo aberto', 'For the open file', 'Para el archivo abierto'],
  'painel.ia.sugestao.sem_arquivo': [
    'Abra um arquivo para saber quais modelos o leem.',
    'Open a file to learn which models read it.',
    'Abra un archivo para saber qué modelos lo leen.',
  ],
  'painel.ia.sugestao.sequencia.um': [
    '{n} modelo usa {sequencia}, como {arquivo}',
    '{n} model uses {sequencia}, like {arquivo}',
    '{n} modelo usa {sequencia}, como {arquivo}',
  ],
  'painel.ia.sugestao.sequencia.outros': [
    '{n} modelos usam {sequencia}, como {arquivo}',
    '{n} models use {sequencia}, like {arquivo}',
    '{n} modelos usan {sequencia}, como {arquivo}',
  ],
  'painel.ia.sugestao.tipo.um': [
    '{n} modelo lê arquivos como {arquivo} ({tipo})',
    '{n} model reads files like {arquivo} ({tipo})',
    '{n} modelo lee archivos como {arquivo} ({tipo})',
  ],
  'painel.ia.sugestao.tipo.outros': [
    '{n} modelos leem arquivos como {arquivo} ({tipo})',
    '{n} models read files like {arquivo} ({tipo})',
    '{n} modelos leen archivos como {arquivo} ({tipo})',
  ],
  'painel.ia.sugestao.evidencia': [
    'Sequência reconhecida no nome: {evidencia}.',
    'Sequence recognised in the name: {evidencia}.',
    'Secuencia reconocida en el nombre: {evidencia}.',
  ],
  'painel.ia.sugestao.ver': ['Ver modelos', 'See models', 'Ver modelos'],
  'painel.ia.sugestao.ver_dica': [
    'Abrir a galeria com estes modelos',
    'Open the gallery with these models',
    'Abrir la galería con estos modelos',
  ],
  'painel.ia.sugestao.nota': [
    'A ficha de cada modelo diz o que mais ele exige.',
    "Each model's sheet says what else it needs.",
    'La ficha de cada modelo dice qué más exige.',
  ],
  'painel.ia.abrir_familia': [
    'Ver os modelos de “{familia}”',
    'See the models of “{familia}”',
    'Ver los modelos de “{familia}”',
  ],
  'painel.ia.contagem': [
    'Baixados: {prontos} de {total}',
    '{prontos} of {total} downloaded',
    'Descargados: {prontos} de {total}',
  ],
  'painel.ia.familia.vazia': ['Nenhum modelo', 'No model', 'Ningún modelo'],
  'painel.ia.familia.tumor': ['Tumor', 'Tumour', 'Tumor'],
  'painel.ia.familia.tumor_resumo': [
    'gliomas e outros tumores cerebrais',
    'gliomas and other brain tumours',
    'gliomas y otros tumores cerebrales',
  ],
  'painel.ia.familia.lesao': ['Lesão', 'Lesion', 'Lesión'],
  'painel.ia.familia.lesao_resumo': [
    'AVC, substância branca, esclerose múltipla',
    'stroke, white matter, multiple sclerosis',
    'ictus, sustancia blanca, esclerosis múltiple',
  ],
  'painel.ia.familia.anatomia': ['Anatomia e preparo', 'Anatomy and preparation', 'Anatomía y preparación'],
  'painel.ia.familia.anatomia_resumo': [
    'extração do encéfalo',
    'brain extraction',
    'extracción del encéfalo',
  ],
  'painel.ia.familia.sinal': ['Sinal', 'Signal', 'Señal'],
  'painel.ia.familia.sinal_resumo': [
    'sono, crises epilépticas, descritores de EEG',
    'sleep, epileptic seizures, EEG descriptors',
    'sueño, crisis epilépticas, descriptores de EEG',
  ],
  'painel.ia.familia.biomarcador': ['Biomarcador', 'Biomarker', 'Biomarcador'],
  'painel.ia.familia.biomarcador_resumo': [
    'idade cerebral, comprometimento cognitivo',
    'brain age, cognitive impairment',
    'edad cerebral, deterioro cognitivo',
  ],
  'painel.ia.familia.outros': ['Outros', 'Others', 'Otros'],
  'painel.ia.familia.outros_resumo': [
    'modelos sem família',
    'models without a family',
    'modelos sin familia',
  ],
})
