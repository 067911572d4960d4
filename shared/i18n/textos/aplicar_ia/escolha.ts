import { textos } from '../../familia'

/** Where a model is chosen for the open file. */
export default textos({
  'aplicar_ia.titulo': ['Aplicar IA', 'Apply AI', 'Aplicar IA'],
  'aplicar_ia.subtitulo': [
    'Modelos treinados para {arquivo} ({tipo}).',
    'Trained models for {arquivo} ({tipo}).',
    'Modelos entrenados para {arquivo} ({tipo}).',
  ],
  'aplicar_ia.conjunto.titulo': [
    'Conjunto do mesmo participante',
    'Set of the same participant',
    'Conjunto del mismo participante',
  ],
  'aplicar_ia.conjunto.texto.um': [
    '1 volume de {participante} aberto: {sequencias}.',
    '1 open volume of {participante}: {sequencias}.',
    '1 volumen de {participante} abierto: {sequencias}.',
  ],
  'aplicar_ia.conjunto.texto.outros': [
    '{n} volumes de {participante} abertos: {sequencias}.',
    '{n} open volumes of {participante}: {sequencias}.',
    '{n} volúmenes de {participante} abiertos: {sequencias}.',
  ],
  'aplicar_ia.conjunto.sem_nome': [
    'sequência não reconhecida',
    'sequence not recognised',
    'secuencia no reconocida',
  ],
  'aplicar_ia.secao.serve': ['Serve agora', 'Fits now', 'Sirve ahora'],
  'aplicar_ia.secao.serve_vazio': [
    'Nenhum modelo roda com este arquivo sem preparo.',
    'No model runs on this file without preparation.',
    'Ningún modelo funciona con este archivo sin preparación.',
  ],
  'aplicar_ia.secao.preparo': ['Precisa de preparo', 'Needs preparation', 'Necesita preparación'],
  'aplicar_ia.secao.preparo_vazio': [
    'Nenhum modelo depende de preparo deste arquivo.',
    'No model depends on preparing this file.',
    'Ningún modelo depende de preparar este archivo.',
  ],
  'aplicar_ia.secao.outros': ['Outros tipos de dado', 'Other kinds of data', 'Otros tipos de datos'],
  'aplicar_ia.secao.outros_expandir.um': ['mostrar 1', 'show 1', 'mostrar 1'],
  'aplicar_ia.secao.outros_expandir.outros': ['mostrar {n}', 'show {n}', 'mostrar {n}'],
  'aplicar_ia.secao.outros_recolher': ['recolher', 'hide', 'ocultar'],
  'aplicar_ia.secao.outros_vazio': [
    'Todos os modelos do catálogo leem este tipo de arquivo.',
    'All models of the catalogue read this kind of file.',
    'Todos los modelos del catálogo leen este tipo de archivo.',
  ],
  'aplicar_ia.secao.outros_dica': [
    'Estes modelos leem outro tipo de arquivo. Ficam aqui para você saber que existem.',
    'These models read another kind of file. They stand here so that you know they exist.',
    'Estos modelos leen otro tipo de archivo. Están aquí para que sepa que existen.',
  ],
  'aplicar_ia.evidencia.com_n': [
    '{metrica} {valor} · {selo} · n = {n}',
    '{metrica} {valor} · {selo} · n = {n}',
    '{metrica} {valor} · {selo} · n = {n}',
  ],
  'aplicar_ia.evidencia.sem_n': [
    '{metrica} {valor} · {selo}',
    '{metrica} {valor} · {selo}',
    '{metrica} {valor} · {selo}',
  ],
  'aplicar_ia.falta': ['Falta: {itens}', 'Missing: {itens}', 'Falta: {itens}'],
  'aplicar_ia.toast.sem_cartao_titulo': [
    'Sem cartão para este modelo',
    'No card for this model',
    'Sin tarjeta para este modelo',
  ],
  'aplicar_ia.toast.sem_cartao_msg': [
    'Nenhum cartão da biblioteca declara este modelo. Escolha o cartão no Laboratório.',
    'No card of the library declares this model. Choose the card in the Lab.',
    'Ninguna tarjeta de la biblioteca declara este modelo. Elija la tarjeta en el Laboratorio.',
  ],
})
