import { textos } from '../../familia'

/** A volume laid over another. */
export default textos({
  'nifti.dialogo.filtro': ['Volumes NIfTI', 'NIfTI volumes', 'Volúmenes NIfTI'],
  'nifti.fora_do_lugar.elsewhere': [
    'A sobreposição está fora do lugar',
    'The overlay is not where it belongs',
    'La superposición está fuera de lugar',
  ],
  'nifti.fora_do_lugar.mirrored': [
    'Esquerda e direita estão trocadas na sobreposição',
    'Left and right are swapped in the overlay',
    'Izquierda y derecha están invertidas en la superposición',
  ],
  'nifti.fora_do_lugar.texto': [
    'Pelos cabeçalhos, os dois volumes ficam em lugares diferentes do corpo. Antes de tirar conclusões, leve a sobreposição à grade do volume.',
    'By their headers, the two volumes lie in different places of the body. Before you draw conclusions, bring the overlay onto the volume’s grid.',
    'Según los encabezados, los dos volúmenes están en lugares distintos del cuerpo. Antes de sacar conclusiones, lleve la superposición a la cuadrícula del volumen.',
  ],
  'nifti.incompativel.dispensar': ['Dispensar', 'Dismiss', 'Descartar'],
  'nifti.incompativel.reamostrar': ['Reamostrar…', 'Resample…', 'Remuestrear…'],
  'nifti.incompativel.reamostrar_dica': [
    'Abrir o Laboratório com os dois arquivos e a análise escolhida',
    'Open the Lab with both files and the analysis chosen',
    'Abrir el Laboratorio con los dos archivos y el análisis elegido',
  ],
  'nifti.incompativel.script_antes': ['A análise', 'The analysis', 'El análisis'],
  'nifti.incompativel.script_depois': [
    'a leva à grade do volume.',
    'brings it onto the volume’s grid.',
    'la lleva a la cuadrícula del volumen.',
  ],
  'nifti.incompativel.texto': [
    'O volume aberto tem {base} voxels e a sobreposição {sobreposicao}: uma não cabe sobre o outro.',
    'The open volume has {base} voxels and the overlay {sobreposicao}: one doesn’t fit over the other.',
    'El volumen abierto tiene {base} vóxeles y la superposición {sobreposicao}: una no encaja sobre el otro.',
  ],
  'nifti.incompativel.titulo': [
    'A sobreposição está em outra grade',
    'The overlay is on another grid',
    'La superposición está en otra cuadrícula',
  ],
  'nifti.info.sobreposicao': ['Sobreposição', 'Overlay', 'Superposición'],
  'nifti.sobreposicao.adicionar': ['Sobrepor', 'Overlay', 'Superponer'],
  'nifti.sobreposicao.adicionar_dica': [
    'Escolher um mapa ou uma máscara para ver sobre o volume',
    'Choose a map or a mask to see over the volume',
    'Elegir un mapa o una máscara para ver sobre el volumen',
  ],
  'nifti.sobreposicao.cor': [
    'Mapa de cores da sobreposição',
    'Colour map of the overlay',
    'Mapa de colores de la superposición',
  ],
  'nifti.sobreposicao.erro_titulo': [
    'A sobreposição não pôde ser lida',
    'The overlay could not be read',
    'No se pudo leer la superposición',
  ],
  'nifti.sobreposicao.primeiro_volume': [
    'É uma série de {total} volumes. Aparece sempre o volume 1, em qualquer momento da imagem.',
    'It is a series of {total} volumes. Volume 1 is always shown, whatever the moment of the image.',
    'Es una serie de {total} volúmenes. Siempre aparece el volumen 1, en cualquier momento de la imagen.',
  ],
  'nifti.sobreposicao.dois_sinais': [
    'Vai de {minimo} a {maximo}. Os valores positivos vão do vermelho ao amarelo, os negativos do azul ao ciano. Entre o limite inferior e o seu negativo, aparece o volume.',
    'It goes from {minimo} to {maximo}. Positive values run from red to yellow, negative ones from blue to cyan. Between the lower limit and its negative, the volume shows.',
    'Va de {minimo} a {maximo}. Los valores positivos van del rojo al amarillo, los negativos del azul al cian. Entre el límite inferior y su negativo se ve el volumen.',
  ],
  'nifti.sobreposicao.explicacao': [
    'Vai de {minimo} a {maximo}. Abaixo do limite inferior, aparece o volume.',
    'It goes from {minimo} to {maximo}. Below the lower limit, the volume shows.',
    'Va de {minimo} a {maximo}. Por debajo del límite inferior se ve el volumen.',
  ],
  'nifti.sobreposicao.negativos': [
    'Os valores mais fortes são negativos, e os negativos não são desenhados.',
    'The strongest values are negative, and negative ones are not drawn.',
    'Los valores más fuertes son negativos, y los negativos no se dibujan.',
  ],
  'nifti.sobreposicao.limiar_inf': ['Inferior', 'Lower', 'Inferior'],
  'nifti.sobreposicao.limiar_inf_aria': [
    'Limite inferior da sobreposição',
    'Lower limit of the overlay',
    'Límite inferior de la superposición',
  ],
  'nifti.sobreposicao.limiar_sup': ['Superior', 'Upper', 'Superior'],
  'nifti.sobreposicao.limiar_sup_aria': [
    'Limite superior da sobreposição',
    'Upper limit of the overlay',
    'Límite superior de la superposición',
  ],
  'nifti.sobreposicao.opacidade': ['Opacidade', 'Opacity', 'Opacidad'],
  'nifti.sobreposicao.opacidade_aria': [
    'Opacidade da sobreposição',
    'Opacity of the overlay',
    'Opacidad de la superposición',
  ],
  'nifti.sobreposicao.remover_dica': [
    'Tirar a sobreposição; o arquivo fica como está',
    'Take the overlay away; the file stays as it is',
    'Quitar la superposición; el archivo queda como está',
  ],
  'nifti.sobreposicao.titulo': ['Sobreposição', 'Overlay', 'Superposición'],
  'nifti.sobreposicao.valor_cursor': [
    'Valor sob o ponteiro ou a cruz:',
    'Value under the pointer or the cross-hair:',
    'Valor bajo el puntero o la cruz:',
  ],
  'nifti.sobreposicao.vazia': [
    'Mostra um mapa ou uma máscara sobre o volume. O arquivo precisa ter o mesmo tamanho: {dims} voxels.',
    'Shows a map or a mask over the volume. The file must have the same size: {dims} voxels.',
    'Muestra un mapa o una máscara sobre el volumen. El archivo debe tener el mismo tamaño: {dims} vóxeles.',
  ],
  'nifti.sobreposicao.visivel': ['Visível', 'Visible', 'Visible'],
})
