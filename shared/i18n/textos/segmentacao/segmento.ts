import { textos } from '../../familia'

/** The list of segments. */
export default textos({
  'segmentacao.segmento.apagar': ['Apagar o segmento', 'Delete the segment', 'Borrar el segmento'],
  'segmentacao.segmento.apagar_confirma': [
    '“{nome}” e os seus voxels saem da máscara. Dá para desfazer.',
    '“{nome}” and its voxels leave the mask. This can be undone.',
    '“{nome}” y sus vóxeles salen de la máscara. Se puede deshacer.',
  ],
  'segmentacao.segmento.apagar_lesoes.outros': [
    '“{nome}” e as {n} lesões que contém saem da máscara. Dá para desfazer.',
    '“{nome}” and the {n} lesions in it leave the mask. This can be undone.',
    '“{nome}” y las {n} lesiones que contiene salen de la máscara. Se puede deshacer.',
  ],
  'segmentacao.segmento.apagar_lesoes.um': [
    '“{nome}” e a lesão que contém saem da máscara. Dá para desfazer.',
    '“{nome}” and the lesion in it leave the mask. This can be undone.',
    '“{nome}” y la lesión que contiene salen de la máscara. Se puede deshacer.',
  ],
  'segmentacao.segmento.apagar_titulo': [
    'Apagar este segmento?',
    'Delete this segment?',
    '¿Borrar este segmento?',
  ],
  'segmentacao.segmento.cor': ['Trocar a cor', 'Change the colour', 'Cambiar el color'],
  'segmentacao.segmento.cor_aria': ['Cor de {nome}', 'Colour of {nome}', 'Color de {nome}'],
  'segmentacao.segmento.destravar': ['Destravar', 'Unlock', 'Desbloquear'],
  'segmentacao.segmento.esconder': ['Esconder', 'Hide', 'Ocultar'],
  'segmentacao.segmento.medida': [
    '{volume} mL · {voxels}',
    '{volume} mL · {voxels}',
    '{volume} mL · {voxels}',
  ],
  'segmentacao.segmento.mostrar': ['Mostrar', 'Show', 'Mostrar'],
  'segmentacao.segmento.nome_aria': ['Nome do segmento', 'Name of the segment', 'Nombre del segmento'],
  'segmentacao.segmento.nome_padrao': ['Segmento {n}', 'Segment {n}', 'Segmento {n}'],
  'segmentacao.segmento.numero': ['valor {valor}', 'value {valor}', 'valor {valor}'],
  'segmentacao.segmento.renomear': ['Renomear', 'Rename', 'Cambiar el nombre'],
  'segmentacao.segmento.selecionar': ['Editar {nome}', 'Edit {nome}', 'Editar {nome}'],
  'segmentacao.segmento.travado_dica': ['travado', 'locked', 'bloqueado'],
  'segmentacao.segmento.travar': [
    'Travar: nenhuma ferramenta muda os seus voxels',
    'Lock: no tool changes its voxels',
    'Bloquear: ninguna herramienta cambia sus vóxeles',
  ],
  'segmentacao.segmento.vazio_medida': ['vazio', 'empty', 'vacío'],
  'segmentacao.segmentos.aria': ['Segmentos da máscara', 'Segments of the mask', 'Segmentos de la máscara'],
  'segmentacao.segmentos.atualizando': ['atualizando', 'updating', 'actualizando'],
  'segmentacao.segmentos.limite': [
    'Uma máscara guarda no máximo 255 segmentos. Apague um para criar outro.',
    'A mask holds at most 255 segments. Delete one to create another.',
    'Una máscara guarda como máximo 255 segmentos. Borre uno para crear otro.',
  ],
  'segmentacao.segmentos.novo': ['Novo segmento', 'New segment', 'Nuevo segmento'],
  'segmentacao.segmentos.titulo': ['Segmentos', 'Segments', 'Segmentos'],
  'segmentacao.segmentos.vazio': [
    'Nenhum segmento ainda. Crie o primeiro para começar a marcar.',
    'No segments yet. Create the first one to start marking.',
    'Todavía no hay segmentos. Cree el primero para empezar a marcar.',
  ],
})
