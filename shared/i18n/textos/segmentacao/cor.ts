/*
 * Names of colours in the three languages; no colour values are kept here.
 */
import { textos } from '../../familia'

/**
 * The last part of each key is a Portuguese word without accents, while the labels keep theirs:
 * `ambar` gives “Âmbar”, “Amber” and “Ámbar”. Translating a label leaves its key as it is, since
 * the key is what identifies the entry.
 */
export default textos({
  'segmentacao.cor.amarelo': ['Amarelo', 'Yellow', 'Amarillo'],
  'segmentacao.cor.ambar': ['Âmbar', 'Amber', 'Ámbar'],
  'segmentacao.cor.azul': ['Azul', 'Blue', 'Azul'],
  'segmentacao.cor.ceu': ['Azul-céu', 'Sky blue', 'Azul cielo'],
  'segmentacao.cor.ciano': ['Ciano', 'Cyan', 'Cian'],
  'segmentacao.cor.cinza': ['Cinza', 'Grey', 'Gris'],
  'segmentacao.cor.esmeralda': ['Esmeralda', 'Emerald', 'Esmeralda'],
  'segmentacao.cor.indigo': ['Índigo', 'Indigo', 'Índigo'],
  'segmentacao.cor.laranja': ['Laranja', 'Orange', 'Naranja'],
  'segmentacao.cor.lima': ['Lima', 'Lime', 'Lima'],
  'segmentacao.cor.magenta': ['Magenta', 'Magenta', 'Magenta'],
  'segmentacao.cor.rosa': ['Rosa', 'Pink', 'Rosa'],
  'segmentacao.cor.turquesa': ['Turquesa', 'Turquoise', 'Turquesa'],
  'segmentacao.cor.verde': ['Verde', 'Green', 'Verde'],
  'segmentacao.cor.vermelho': ['Vermelho', 'Red', 'Rojo'],
  'segmentacao.cor.violeta': ['Violeta', 'Violet', 'Violeta'],
})
