import { textos } from '../../familia'

/** Streamlines over the slices. */
export default textos({
  'nifti.tratos.abrir': ['Abrir tractografia', 'Open a tractogram', 'Abrir tractografía'],
  'nifti.tratos.alinhamento_afim': [
    'A tractografia foi feita em outra posição: a matriz difere da do volume em até {diferenca}.',
    'The tractogram was made in another position: its matrix differs from that of the volume by up to {diferenca}.',
    'La tractografía se hizo en otra posición: la matriz difiere de la del volumen en hasta {diferenca}.',
  ],
  'nifti.tratos.alinhamento_dims': [
    'O volume tem {volume} voxels e a tractografia foi feita em {tracto}. Abra o volume de que ela veio.',
    'The volume has {volume} voxels, and the tractogram was made on {tracto}. Open the volume that it came from.',
    'El volumen tiene {volume} vóxeles y la tractografía se hizo en {tracto}. Abra el volumen del que proviene.',
  ],
  'nifti.tratos.alinhamento_titulo': [
    'A tractografia não foi desenhada aqui',
    'The tractogram was not drawn here',
    'La tractografía no se dibujó aquí',
  ],
  'nifti.tratos.alinhamento_tracto_sem_afim': [
    'Este arquivo não diz em que volume os feixes foram feitos; arquivos TCK nunca dizem. Abra-o sozinho, ou use a versão TRK.',
    'This file does not say on which volume its streamlines were made; TCK files never do. Open it by itself, or use the TRK version.',
    'Este archivo no dice en qué volumen se hicieron los trayectos; los archivos TCK nunca lo dicen. Ábralo solo o use la versión TRK.',
  ],
  'nifti.tratos.alinhamento_volume_sem_afim': [
    'O volume não diz onde fica no corpo, e por isso nenhum feixe pode ser posto sobre ele.',
    'The volume does not say where it lies in the body, so no streamline can be placed over it.',
    'El volumen no dice dónde está en el cuerpo, así que ningún trayecto puede situarse sobre él.',
  ],
  'nifti.tratos.alinhamento_volume_singular': [
    'A matriz de posição do volume não tem inversa: o cabeçalho está danificado.',
    'The matrix that places the volume has no inverse: its header is damaged.',
    'La matriz de posición del volumen no tiene inversa: la cabecera está dañada.',
  ],
  'nifti.tratos.amostra': [
    '{mostrados} de {total}, 1 em cada {passo}',
    '{mostrados} of {total}, 1 in {passo}',
    '{mostrados} de {total}, 1 de cada {passo}',
  ],
  'nifti.tratos.arquivo_inteiro': ['{total} feixes', '{total} streamlines', '{total} trayectos'],
  'nifti.tratos.cor_direcao': ['Cor pela direção', 'Colour by direction', 'Color por dirección'],
  'nifti.tratos.cor_modo': ['Cor dos feixes', 'Colour of the streamlines', 'Color de los trayectos'],
  'nifti.tratos.cor_unica': [
    'Cor de todos os feixes',
    'Colour of all streamlines',
    'Color de todos los trayectos',
  ],
  'nifti.tratos.cor_uniforme': ['Uma cor só', 'One colour', 'Un solo color'],
  'nifti.tratos.espessura_laje': ['Laje', 'Slab', 'Losa'],
  'nifti.tratos.espessura_laje_ajuda': [
    'Só aparece o que passa a até metade disso do corte',
    'Only what passes within half of this from the slice appears',
    'Solo aparece lo que pasa a menos de la mitad de esto del corte',
  ],
  'nifti.tratos.espessura_laje_aria': [
    'Espessura da laje em torno do corte',
    'Thickness of the slab around the slice',
    'Grosor de la losa en torno al corte',
  ],
  'nifti.tratos.espessura_linha': ['Traço', 'Stroke', 'Trazo'],
  'nifti.tratos.espessura_linha_aria': [
    'Traço dos feixes',
    'Stroke of the streamlines',
    'Trazo de los trayectos',
  ],
  'nifti.tratos.explicacao': [
    'Um papel numa região deixa só os feixes que o cumprem.',
    'A role for a region leaves only the streamlines that meet it.',
    'Un papel en una región deja solo los trayectos que lo cumplen.',
  ],
  'nifti.tratos.opacidade_aria': [
    'Opacidade dos feixes',
    'Opacity of the streamlines',
    'Opacidad de los trayectos',
  ],
  'nifti.tratos.preparo': [
    '{pontos} pontos · {mb} MB · preparados em {ms} ms',
    '{pontos} points · {mb} MB · prepared in {ms} ms',
    '{pontos} puntos · {mb} MB · preparados en {ms} ms',
  ],
  'nifti.tratos.projecao_desliga': [
    'Os feixes aparecem só no corte único, não em projeções.',
    'Streamlines appear in single slices only, not in projections.',
    'Los trayectos aparecen solo en el corte único, no en proyecciones.',
  ],
  'nifti.tratos.regiao_sem_feixe': [
    'Nenhum feixe chega a uma das regiões.',
    'No streamline comes near one of the regions.',
    'Ningún trayecto llega a una de las regiones.',
  ],
  'nifti.tratos.regioes_titulo': ['Escolher por regiões', 'Choose by regions', 'Elegir por regiones'],
  'nifti.tratos.regioes_vazio': [
    'Pinte regiões na aba "Segmentação" para escolher os feixes que passam por elas.',
    'Paint regions in the "Segmentation" tab to choose the streamlines that run through them.',
    'Pinte regiones en la pestaña "Segmentación" para elegir los trayectos que pasan por ellas.',
  ],
  'nifti.tratos.remover_dica': [
    'Tira os feixes das imagens',
    'Takes the streamlines off the images',
    'Quita los trayectos de las imágenes',
  ],
  'nifti.tratos.ressalva': [
    'Feixes são trajetos calculados, não fibras contadas.',
    'Streamlines are computed paths, not counted fibres.',
    'Los trayectos son calculados, no fibras contadas.',
  ],
  'nifti.tratos.rodape': [
    '{n} trechos em {mm} mm · {ms} ms',
    '{n} pieces in {mm} mm · {ms} ms',
    '{n} tramos en {mm} mm · {ms} ms',
  ],
  'nifti.tratos.rodape_truncado': [
    '{n} trechos em {mm} mm, 1 em cada {passo} feixes · {ms} ms',
    '{n} pieces in {mm} mm, 1 in {passo} streamlines · {ms} ms',
    '{n} tramos en {mm} mm, 1 de cada {passo} trayectos · {ms} ms',
  ],
  'nifti.tratos.selecao_ressalva': [
    'A contagem vale para os feixes lidos, não para fibras.',
    'The count holds for the streamlines that were read, not for fibres.',
    'El recuento vale para los trayectos leídos, no para fibras.',
  ],
  'nifti.tratos.selecao_resumo': [
    '{quantos} de {total} feixes · {ms} ms',
    '{quantos} of {total} streamlines · {ms} ms',
    '{quantos} de {total} trayectos · {ms} ms',
  ],
  'nifti.tratos.titulo': ['Feixes', 'Streamlines', 'Trayectos'],
  'nifti.tratos.vazia': [
    'Uma tractografia feita neste volume aparece sobre os cortes.',
    'A tractogram that was made on this volume appears over the slices.',
    'Una tractografía hecha en este volumen aparece sobre los cortes.',
  ],
  'nifti.tratos.visivel': ['Mostrar', 'Show', 'Mostrar'],
})
