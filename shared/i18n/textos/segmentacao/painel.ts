import { textos } from '../../familia'

/** The segment editor around its tools: notices, history and saving. */
export default textos({
  'segmentacao.aviso.projecao': [
    'Os planos mostram vários cortes de uma vez, e as ferramentas desenham em um só. Para desenhar, escolha “Fatia”.',
    'The planes show several slices at once, and tools draw on one. To draw, choose “Slice”.',
    'Los planos muestran varios cortes a la vez, y las herramientas dibujan en uno solo. Para dibujar, elija “Corte”.',
  ],
  'segmentacao.aviso.sem_segmento': [
    'Nenhum segmento está ativo. Escolha um na lista ou crie um novo.',
    'No segment is active. Choose one in the list or create a new one.',
    'Ningún segmento está activo. Elija uno en la lista o cree uno nuevo.',
  ],
  'segmentacao.aviso.travado': [
    'O segmento ativo está travado. Destrave-o para mudá-lo.',
    'The active segment is locked. Unlock it to change it.',
    'El segmento activo está bloqueado. Desbloquéelo para cambiarlo.',
  ],
  'segmentacao.gravar.acao': ['Gravar a máscara', 'Save the mask', 'Guardar la máscara'],
  'segmentacao.gravar.aviso_ocultos': [
    'Segmentos escondidos também são gravados.',
    'Hidden segments are saved too.',
    'Los segmentos ocultos también se guardan.',
  ],
  'segmentacao.gravar.geometria': ['{dims} de {pix} mm', '{dims} of {pix} mm', '{dims} de {pix} mm'],
  'segmentacao.gravar.resumo.outros': ['{n} rótulos', '{n} labels', '{n} etiquetas'],
  'segmentacao.gravar.resumo.um': ['{n} rótulo', '{n} label', '{n} etiqueta'],
  'segmentacao.gravar.tamanho': ['{tamanho}', '{tamanho}', '{tamanho}'],
  'segmentacao.gravar.titulo': ['Gravar', 'Save', 'Guardar'],
  'segmentacao.gravar.total': ['{volume} mL · {voxels}', '{volume} mL · {voxels}', '{volume} mL · {voxels}'],
  'segmentacao.gravar.vazio': [
    'A máscara ainda está vazia.',
    'The mask is still empty.',
    'La máscara todavía está vacía.',
  ],
  'segmentacao.historico.cabem': ['cabem mais {n}', 'room for {n} more', 'caben {n} más'],
  'segmentacao.historico.desfazer': ['Desfazer', 'Undo', 'Deshacer'],
  'segmentacao.historico.memoria': ['{usado} de {teto}', '{usado} of {teto}', '{usado} de {teto}'],
  'segmentacao.historico.passos.outros': ['{n} passos', '{n} steps', '{n} pasos'],
  'segmentacao.historico.passos.um': ['{n} passo', '{n} step', '{n} paso'],
  'segmentacao.historico.refazer': ['Refazer', 'Redo', 'Rehacer'],
  'segmentacao.historico.titulo': ['Histórico', 'History', 'Historial'],
  'segmentacao.historico.vazio': [
    'Cada mudança da máscara fica aqui, para ser desfeita.',
    'Each change of the mask is kept here, to be undone.',
    'Cada cambio de la máscara queda aquí, para poder deshacerlo.',
  ],
  'segmentacao.painel.criar': ['Criar uma máscara', 'Create a mask', 'Crear una máscara'],
  'segmentacao.painel.criar_dica': [
    'Cria uma máscara vazia na grade do exame.',
    'Creates an empty mask on the grid of the scan.',
    'Crea una máscara vacía en la cuadrícula del examen.',
  ],
  'segmentacao.painel.processando': [
    '{operacao}: em andamento',
    '{operacao}: in progress',
    '{operacao}: en curso',
  ],
  'segmentacao.painel.processando_dica': [
    'O exame continua à vista; as ferramentas voltam ao fim.',
    'The scan stays in view; the tools come back at the end.',
    'El examen sigue a la vista; las herramientas vuelven al final.',
  ],
  'segmentacao.painel.sem_mascara': [
    'Este exame ainda não tem máscara.',
    'This scan has no mask yet.',
    'Este examen todavía no tiene máscara.',
  ],
  'segmentacao.painel.titulo': ['Editor de segmentos', 'Segment editor', 'Editor de segmentos'],
  'segmentacao.resultado.nenhuma_mudanca': [
    'Nada mudou na máscara.',
    'Nothing changed in the mask.',
    'Nada cambió en la máscara.',
  ],
})
