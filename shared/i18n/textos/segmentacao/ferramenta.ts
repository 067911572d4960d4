import { textos } from '../../familia'

export default textos({
  'segmentacao.ferramenta.borracha': ['Borracha', 'Eraser', 'Borrador'],
  'segmentacao.ferramenta.borracha.ajuda': [
    'Apagar o segmento ativo por onde o cursor passa.',
    'Erase the active segment wherever the cursor goes.',
    'Borrar el segmento activo por donde pasa el cursor.',
  ],
  'segmentacao.ferramenta.ilhas': ['Ilhas', 'Islands', 'Islas'],
  'segmentacao.ferramenta.ilhas.ajuda': [
    'Manter a maior parte conectada, remover ilhas pequenas ou preencher furos.',
    'Keep the largest connected part, remove small islands or fill holes.',
    'Conservar la mayor parte conectada, quitar islas pequeñas o rellenar huecos.',
  ],
  'segmentacao.ferramenta.limiar': ['Limiar', 'Threshold', 'Umbral'],
  'segmentacao.ferramenta.limiar.ajuda': [
    'Incluir os voxels cuja intensidade fica entre dois limites.',
    'Include the voxels whose intensity lies between two limits.',
    'Incluir los vóxeles cuya intensidad está entre dos límites.',
  ],
  'segmentacao.ferramenta.logica': ['Operação lógica', 'Logical operation', 'Operación lógica'],
  'segmentacao.ferramenta.logica.ajuda': [
    'Combinar o segmento ativo com outro: unir, cruzar ou subtrair.',
    'Combine the active segment with another: unite, intersect or subtract.',
    'Combinar el segmento activo con otro: unir, intersecar o restar.',
  ],
  'segmentacao.ferramenta.margem': ['Margem', 'Margin', 'Margen'],
  'segmentacao.ferramenta.margem.ajuda': [
    'Aumentar ou reduzir o segmento ativo por uma distância em milímetros.',
    'Grow or shrink the active segment by a distance in millimetres.',
    'Ampliar o reducir el segmento activo en una distancia en milímetros.',
  ],
  'segmentacao.ferramenta.pincel': ['Pincel', 'Brush', 'Pincel'],
  'segmentacao.ferramenta.pincel.ajuda': [
    'Pintar o segmento ativo por onde o cursor passa.',
    'Paint the active segment wherever the cursor goes.',
    'Pintar el segmento activo por donde pasa el cursor.',
  ],
  'segmentacao.ferramenta.preencher_fatias': [
    'Preencher entre fatias',
    'Fill between slices',
    'Rellenar entre cortes',
  ],
  'segmentacao.ferramenta.preencher_fatias.ajuda': [
    'Desenhar em algumas fatias e completar as que ficam entre elas.',
    'Draw on a few slices and complete those in between.',
    'Dibujar en algunos cortes y completar los que quedan entre ellos.',
  ],
  'segmentacao.ferramenta.sementes': [
    'Crescer a partir de sementes',
    'Grow from seeds',
    'Crecer desde semillas',
  ],
  'segmentacao.ferramenta.sementes.ajuda': [
    'Marcar um pouco de cada segmento e deixar que cresçam pela imagem.',
    'Mark a little of each segment and let them grow over the image.',
    'Marcar un poco de cada segmento y dejar que crezcan por la imagen.',
  ],
  'segmentacao.ferramenta.suavizar': ['Suavizar', 'Smooth', 'Suavizar'],
  'segmentacao.ferramenta.suavizar.ajuda': [
    'Alisar o contorno do segmento ativo.',
    'Even out the outline of the active segment.',
    'Alisar el contorno del segmento activo.',
  ],
})
