import type { TextKey } from '../../../shared/i18n'

/** In the order of their buttons. */
export const FERRAMENTAS = [
  'nenhuma',
  'pincel',
  'borracha',
  'clique',
  'contorno',
  'limiar',
  'ilhas',
  'preencher_fatias',
  'propagar',
  'componentes',
  'sementes',
  'margem',
  'suavizar',
  'logica',
] as const
export type Tool = (typeof FERRAMENTAS)[number]

/** Those that are used on the image itself. */
export const DRAWING: readonly Tool[] = ['pincel', 'borracha', 'sementes', 'clique', 'contorno']

export const ROTULO_FERRAMENTA = {
  nenhuma: 'segmentacao.ferramenta.nenhuma',
  pincel: 'segmentacao.ferramenta.pincel',
  borracha: 'segmentacao.ferramenta.borracha',
  clique: 'ferramentas.clique.rotulo',
  contorno: 'ferramentas.contorno.rotulo',
  limiar: 'segmentacao.ferramenta.limiar',
  ilhas: 'segmentacao.ferramenta.ilhas',
  preencher_fatias: 'segmentacao.ferramenta.preencher_fatias',
  propagar: 'ferramentas.propagar.rotulo',
  componentes: 'ferramentas.componentes.rotulo',
  sementes: 'segmentacao.ferramenta.sementes',
  margem: 'segmentacao.ferramenta.margem',
  suavizar: 'segmentacao.ferramenta.suavizar',
  logica: 'segmentacao.ferramenta.logica',
} as const satisfies Record<Tool, TextKey>

export const AJUDA_FERRAMENTA = {
  nenhuma: 'segmentacao.ferramenta.nenhuma.ajuda',
  pincel: 'segmentacao.ferramenta.pincel.ajuda',
  borracha: 'segmentacao.ferramenta.borracha.ajuda',
  clique: 'ferramentas.clique.ajuda',
  contorno: 'ferramentas.contorno.ajuda',
  limiar: 'segmentacao.ferramenta.limiar.ajuda',
  ilhas: 'segmentacao.ferramenta.ilhas.ajuda',
  preencher_fatias: 'segmentacao.ferramenta.preencher_fatias.ajuda',
  propagar: 'ferramentas.propagar.ajuda',
  componentes: 'ferramentas.componentes.ajuda',
  sementes: 'segmentacao.ferramenta.sementes.ajuda',
  margem: 'segmentacao.ferramenta.margem.ajuda',
  suavizar: 'segmentacao.ferramenta.suavizar.ajuda',
  logica: 'segmentacao.ferramenta.logica.ajuda',
} as const satisfies Record<Tool, TextKey>
