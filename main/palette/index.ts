/*
 * Gathers screens, tabs, cards, models, tools and actions into one list of palette items. The
 * builders in items turn each source into the same shape; entries without a title or with an id
 * already taken are then logged and dropped.
 */
import type { Language } from '../../shared/i18n'
import type { ItemDaPaleta } from '../../shared/palette'
import { messageOf } from '../../shared/result'
import { idiomaAtual, log } from '../app'
import { definicoes } from '../models'
import { listScripts } from '../scripts'
import { cardItem, modelItem, placeItem } from './items'
import { ABAS, ACOES, FERRAMENTAS, TELAS } from './places'

/** Everything that the command palette offers, titled in one language and found in all three. */
export function indice(idioma: Language = idiomaAtual()): ItemDaPaleta[] {
  // Read once, because cards need the models for their search terms too.
  const modelos = definicoes()
  const itens = [
    ...[...TELAS, ...ABAS].map((place) => placeItem(place, idioma)),
    ...cartoes().map((cartao) => cardItem(cartao, modelos, idioma)),
    ...modelos.map((modelo) => modelItem(modelo, idioma)),
    ...[...FERRAMENTAS, ...ACOES].map((place) => placeItem(place, idioma)),
  ]
  // A Map keeps the order of insertion, so the items stay in the order above, and of two with one
  // id the earlier wins.
  const usable = new Map<string, ItemDaPaleta>()
  for (const item of itens) {
    if (!item.titulo) log.warn(`[paleta] Sem título traduzido, ignorado: "${item.id}".`)
    else if (usable.has(item.id)) log.warn(`[paleta] Identificador repetido, ignorado: "${item.id}".`)
    else usable.set(item.id, item)
  }
  return [...usable.values()]
}

/** Without its cards the palette still leads to everything else. */
function cartoes() {
  try {
    return listScripts()
  } catch (erro) {
    log.error('[paleta] Falha ao listar os cartões:', messageOf(erro))
    return []
  }
}
