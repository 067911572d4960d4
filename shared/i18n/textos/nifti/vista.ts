import { textos } from '../../familia'

/** The planes, and the bar above them. */
export default textos({
  'nifti.barra.volumes.outros': ['{n} volumes', '{n} volumes', '{n} volúmenes'],
  'nifti.barra.volumes.um': ['{n} volume', '{n} volume', '{n} volumen'],
  'nifti.opcao.cruz': ['Cruz', 'Cross-hair', 'Cruz'],
  'nifti.opcao.cruz_dica': [
    'Marcar em cada plano onde os outros dois o cortam',
    'Mark in each plane where the other two cut it',
    'Marcar en cada plano dónde lo cortan los otros dos',
  ],
  'nifti.opcao.interpolar': ['Interpolar', 'Smooth', 'Interpolar'],
  'nifti.opcao.interpolar_dica': [
    'Suavizar a imagem ampliada; desligado, cada voxel aparece como é',
    'Smooth the enlarged picture; when off, each voxel shows as it is',
    'Suavizar la imagen ampliada; desactivado, cada vóxel aparece como es',
  ],
  'nifti.pane.aria': [
    'Plano {plano}, corte {corte} de {total}',
    '{plano} plane, slice {corte} of {total}',
    'Plano {plano}, corte {corte} de {total}',
  ],
  'nifti.pane.corte': ['Corte {atual}/{total}', 'Slice {atual}/{total}', 'Corte {atual}/{total}'],
  'nifti.pane.valor_no_corte': [
    'no corte {corte}: {valor}',
    'in slice {corte}: {valor}',
    'en el corte {corte}: {valor}',
  ],
  'nifti.pane.dica': [
    'Clique e arraste para mover a cruz no plano {plano}; clique duplo para vê-lo sozinho',
    'Click and drag to move the cross-hair in the {plano} plane; double click to see it alone',
    'Haga clic y arrastre para mover la cruz en el plano {plano}; doble clic para verlo solo',
  ],
  'nifti.pane.espelhada': ['Espelhado', 'Mirrored', 'Reflejado'],
  'nifti.transformacao.ajustar': [
    'Ajustar ao painel, e manter ajustado',
    'Fit to the pane, and keep it fitted',
    'Ajustar al panel, y mantenerlo ajustado',
  ],
  'nifti.transformacao.ajustar_todos': ['Ajustar todos', 'Fit all', 'Ajustar todos'],
  'nifti.transformacao.ajustar_todos_dica': [
    'Ajustar os três planos aos seus painéis',
    'Fit the three planes to their panes',
    'Ajustar los tres planos a sus paneles',
  ],
  'nifti.transformacao.ampliar': ['Ampliar', 'Zoom in', 'Ampliar'],
  'nifti.transformacao.espelhada': ['Espelhado: {planos}', 'Mirrored: {planos}', 'Reflejado: {planos}'],
  'nifti.transformacao.espelhada_dica': [
    'Os lados aparecem trocados em relação ao habitual. Confira as letras nas bordas antes de dizer direita ou esquerda.',
    'The sides appear swapped. Check the letters at the edges before you say right or left.',
    'Los lados aparecen invertidos respecto a lo habitual. Compruebe las letras de los bordes antes de decir derecha o izquierda.',
  ],
  'nifti.transformacao.espelhar_h': [
    'Espelhar na horizontal',
    'Mirror horizontally',
    'Reflejar en horizontal',
  ],
  'nifti.transformacao.espelhar_v': ['Espelhar na vertical', 'Mirror vertically', 'Reflejar en vertical'],
  'nifti.transformacao.estado_dica': [
    'Como o plano está ampliado, girado e espelhado',
    'How the plane is zoomed, turned and mirrored',
    'Cómo está ampliado, girado y reflejado el plano',
  ],
  'nifti.transformacao.girar_direita': [
    'Girar 90° para a direita',
    'Turn 90° to the right',
    'Girar 90° a la derecha',
  ],
  'nifti.transformacao.girar_esquerda': [
    'Girar 90° para a esquerda',
    'Turn 90° to the left',
    'Girar 90° a la izquierda',
  ],
  'nifti.transformacao.plano': ['Plano', 'Plane', 'Plano'],
  'nifti.transformacao.plano_dica': [
    'Os botões ao lado agem neste plano: o último em que o ponteiro esteve',
    'The buttons beside it act on this plane: the last one under the pointer',
    'Los botones de al lado actúan en este plano: el último por el que pasó el puntero',
  ],
  'nifti.transformacao.reduzir': ['Reduzir', 'Zoom out', 'Reducir'],
  'nifti.transformacao.reiniciar': ['Reiniciar', 'Reset', 'Restablecer'],
  'nifti.transformacao.reiniciar_dica': [
    'Desfazer giros, espelhamentos e ampliação deste plano',
    'Undo the turns, mirrorings and zoom of this plane',
    'Deshacer los giros, reflejos y ampliación de este plano',
  ],
  'nifti.transformacao.tamanho_real': [
    'Um ponto da tela para cada voxel, pelo seu lado menor',
    'One point of the screen for each voxel, by its shorter side',
    'Un punto de la pantalla por cada vóxel, por su lado menor',
  ],
  'nifti.vista.ortogonal_dica': [
    'Mostrar os três planos juntos',
    'Show the three planes together',
    'Mostrar los tres planos juntos',
  ],
  'nifti.vista.tridimensional': ['3D', '3D', '3D'],
  'nifti.vista.tridimensional_dica': [
    'Mostrar o volume como um sólido que se gira',
    'Show the volume as a solid that can be turned',
    'Mostrar el volumen como un sólido que se gira',
  ],
  'nifti.vista.unica_dica': [
    'Mostrar só o plano {plano}',
    'Show the {plano} plane only',
    'Mostrar solo el plano {plano}',
  ],
})
