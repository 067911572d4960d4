import { textos } from '../familia'

/** Masks and what models say of them. */
export default textos({
  'mascara.aviso.descartados': [
    'Uma máscara guarda rótulos de 1 a 255. Ficaram de fora {quantos}, com {voxels} voxels ao todo: {valores}.',
    'A mask holds labels from 1 to 255. Left out were {quantos}, with {voxels} voxels in all: {valores}.',
    'Una máscara guarda etiquetas de 1 a 255. Quedaron fuera {quantos}, con {voxels} vóxeles en total: {valores}.',
  ],
  'mascara.probabilidade.ajuda': [
    'Cada voxel diz quanto o modelo confia no que marcou, não a que parte pertence.',
    'Each voxel says how sure the model is of what it marked, not which part it belongs to.',
    'Cada vóxel indica cuánto confía el modelo en lo que marcó, no a qué parte pertenece.',
  ],
  'mascara.probabilidade.rotulo': ['Probabilidade', 'Probability', 'Probabilidad'],
  'mascara.segmento.lesao': ['{estrutura} {n}', '{estrutura} {n}', '{estrutura} {n}'],
  'mascara.segmento.proposta': [
    '{estrutura} (proposta de {modelo})',
    '{estrutura} (proposed by {modelo})',
    '{estrutura} (propuesta de {modelo})',
  ],
})
