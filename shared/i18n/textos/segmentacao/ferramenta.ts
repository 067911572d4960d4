import { textos } from '../../familia'

/** Each tool by its name, and in two sentences what it does and when to reach for it. */
export default textos({
  'segmentacao.ferramenta.aria': [
    'Ferramentas de segmentação',
    'Segmentation tools',
    'Herramientas de segmentación',
  ],
  'segmentacao.ferramenta.borracha': ['Borracha', 'Eraser', 'Borrador'],
  'segmentacao.ferramenta.borracha.ajuda': [
    'Apaga o segmento ativo por onde o cursor passa. Serve para tirar o que entrou a mais, sem tocar nos outros segmentos. As teclas ↑ e ↓ mudam o corte.',
    'Erases the active segment wherever the cursor goes. Use it to take out what came in by mistake, without touching the other segments. The keys ↑ and ↓ change the slice.',
    'Borra el segmento activo por donde pasa el cursor. Sirve para quitar lo que entró de más, sin tocar los otros segmentos. Las teclas ↑ y ↓ cambian el corte.',
  ],
  'segmentacao.ferramenta.ilhas': ['Ilhas', 'Islands', 'Islas'],
  'segmentacao.ferramenta.ilhas.ajuda': [
    'Mantém só a maior parte conectada, remove partes pequenas ou preenche furos. Serve para limpar o que um limiar deixou.',
    'Keeps only the largest connected part, removes small parts or fills holes. Use it to tidy up after a threshold.',
    'Conserva solo la mayor parte conectada, quita partes pequeñas o rellena huecos. Sirve para limpiar lo que dejó un umbral.',
  ],
  'segmentacao.ferramenta.limiar': ['Limiar', 'Threshold', 'Umbral'],
  'segmentacao.ferramenta.limiar.ajuda': [
    'Inclui os voxels cuja intensidade fica entre dois limites. Serve para estruturas bem mais claras ou escuras do que o que há em volta.',
    'Includes the voxels whose intensity lies between two limits. Use it for structures much brighter or darker than their surroundings.',
    'Incluye los vóxeles cuya intensidad está entre dos límites. Sirve para estructuras mucho más claras u oscuras que su entorno.',
  ],
  'segmentacao.ferramenta.logica': ['Operação lógica', 'Logical operation', 'Operación lógica'],
  'segmentacao.ferramenta.logica.ajuda': [
    'Combina o segmento ativo com outro: une, cruza, subtrai ou copia. Serve para juntar partes feitas em separado ou tirar uma da outra.',
    'Combines the active segment with another: unites, intersects, subtracts or copies. Use it to join parts made separately, or to take one out of the other.',
    'Combina el segmento activo con otro: une, interseca, resta o copia. Sirve para juntar partes hechas por separado o quitar una de la otra.',
  ],
  'segmentacao.ferramenta.margem': ['Margem', 'Margin', 'Margen'],
  'segmentacao.ferramenta.margem.ajuda': [
    'Aumenta ou reduz o segmento ativo por uma distância em milímetros. Serve para incluir a vizinhança de uma lesão ou descontar a sua borda.',
    'Grows or shrinks the active segment by a distance in millimetres. Use it to include what surrounds a lesion, or to leave out its border.',
    'Amplía o reduce el segmento activo en una distancia en milímetros. Sirve para incluir el entorno de una lesión o descontar su borde.',
  ],
  'segmentacao.ferramenta.nenhuma': ['Nenhuma', 'None', 'Ninguna'],
  'segmentacao.ferramenta.nenhuma.ajuda': [
    'O cursor volta a mover a cruz e a imagem. Escolha uma ferramenta para mudar a máscara.',
    'The cursor moves the cross-hair and the image again. Choose a tool to change the mask.',
    'El cursor vuelve a mover la cruz y la imagen. Elija una herramienta para cambiar la máscara.',
  ],
  'segmentacao.ferramenta.pincel': ['Pincel', 'Brush', 'Pincel'],
  'segmentacao.ferramenta.pincel.ajuda': [
    'Pinta o segmento ativo por onde o cursor passa. Serve para começar uma lesão e para retocar bordas. As teclas ↑ e ↓ mudam o corte.',
    'Paints the active segment wherever the cursor goes. Use it to start a lesion and to touch up borders. The keys ↑ and ↓ change the slice.',
    'Pinta el segmento activo por donde pasa el cursor. Sirve para empezar una lesión y para retocar bordes. Las teclas ↑ y ↓ cambian el corte.',
  ],
  'segmentacao.ferramenta.preencher_fatias': [
    'Preencher entre cortes',
    'Fill between slices',
    'Rellenar entre cortes',
  ],
  'segmentacao.ferramenta.preencher_fatias.ajuda': [
    'Completa os cortes que ficam entre aqueles em que você desenhou. Serve para estruturas lisas, desenhadas a cada poucos cortes.',
    'Completes the slices between those you drew on. Use it for smooth structures, drawn on every few slices.',
    'Completa los cortes que quedan entre aquellos en que dibujó. Sirve para estructuras lisas, dibujadas cada pocos cortes.',
  ],
  'segmentacao.ferramenta.sementes': [
    'Crescer a partir de sementes',
    'Grow from seeds',
    'Crecer desde semillas',
  ],
  'segmentacao.ferramenta.sementes.ajuda': [
    'Faz crescer todos os segmentos destravados pela imagem até se encontrarem. Serve para separar estruturas vizinhas a partir de poucos traços.',
    'Grows all unlocked segments over the image until they meet. Use it to tell neighbouring structures apart from a few strokes.',
    'Hace crecer todos los segmentos desbloqueados por la imagen hasta que se encuentran. Sirve para separar estructuras vecinas a partir de pocos trazos.',
  ],
  'segmentacao.ferramenta.suavizar': ['Suavizar', 'Smooth', 'Suavizar'],
  'segmentacao.ferramenta.suavizar.ajuda': [
    'Alisa o contorno do segmento ativo nos três planos. Serve depois de pintar corte a corte ou de usar um limiar.',
    'Evens out the outline of the active segment in all three planes. Use it after painting slice by slice, or after a threshold.',
    'Alisa el contorno del segmento activo en los tres planos. Sirve después de pintar corte a corte o de usar un umbral.',
  ],
  'segmentacao.ferramenta.titulo': ['Ferramenta', 'Tool', 'Herramienta'],
})
