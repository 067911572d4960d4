/*
 * Turns places, cards and models into palette items of one shape. The title and detail are in the
 * language asked for, while termos joins the texts of all three languages with identifiers, so
 * that a search can match any of them. Texts are looked up by keys built from the ids.
 */
import { ROUTES, SCRIPT_CATEGORIES } from '../../shared/constants'
import type { Language } from '../../shared/i18n'
import type { ItemDaPaleta } from '../../shared/palette'
import type { RScriptMeta } from '../../shared/scripts'
import { cartoesDoModelo, type ModelDefinition } from '../models'
import type { Place } from './places'
import { juntar, textoDe, tresIdiomas } from './texts'

/**
 * Categories that aren't in this map get the page icon in cardItem.
 */
const ICONE_DA_CATEGORIA = new Map<string, string>(SCRIPT_CATEGORIES.map(({ value, icon }) => [value, icon]))

export function placeItem(place: Place, idioma: Language): ItemDaPaleta {
  // otherNames and identifiers are taken out here so that they serve only the search; the rest of
  // the place goes into the item unchanged.
  const { titulo, dica, otherNames = [], identifiers, ...item } = place
  return {
    ...item,
    titulo: textoDe(idioma, titulo),
    ...detalhe(textoDe(idioma, dica)),
    termos: juntar(...tresIdiomas(titulo, dica, ...otherNames), ...identifiers),
  }
}

/** A card is also found by the names of the models it uses. */
export function cardItem(
  cartao: RScriptMeta,
  modelos: readonly ModelDefinition[],
  idioma: Language,
): ItemDaPaleta {
  const { id, title, summary, category, tags } = cartao
  const chave = `catalogo.${id}`
  // The link is kept on the model's side, so the models are searched for those that list this
  // card.
  const used = modelos.filter((modelo) => cartoesDoModelo(modelo.id).includes(id))
  return {
    id: `card:${id}`,
    kind: 'card',
    titulo: textoDe(idioma, `${chave}.title`) || title,
    ...detalhe(textoDe(idioma, `${chave}.summary`) || summary),
    icone: ICONE_DA_CATEGORIA.get(category) ?? '📄',
    rota: ROUTES.lab,
    params: { script: id },
    termos: juntar(
      ...tresIdiomas(`${chave}.title`, `${chave}.summary`),
      title,
      summary,
      ...tresIdiomas(`biblioteca.categoria.${category}`),
      ...tags,
      ...used.flatMap((modelo) => [
        ...tresIdiomas(`${prefixoDoModelo(modelo)}.titulo`, `${prefixoDoModelo(modelo)}.proposito`),
        modelo.id,
      ]),
      id,
    ),
  }
}

/**
 * Unlike a card, a model has no text of its own to fall back on: without a translated title,
 * indice leaves it out.
 */
export function modelItem(modelo: ModelDefinition, idioma: Language): ItemDaPaleta {
  const { id, tarefa, familia, runtime, modalidades } = modelo
  const chave = prefixoDoModelo(modelo)
  return {
    id: `modelo:${id}`,
    kind: 'modelo',
    titulo: textoDe(idioma, `${chave}.titulo`),
    ...detalhe(textoDe(idioma, `${chave}.proposito`)),
    icone: '🤖',
    rota: ROUTES.models,
    params: { modelo: id },
    termos: juntar(
      ...tresIdiomas(`${chave}.titulo`, `${chave}.proposito`, `${chave}.ressalva`, `${chave}.populacao`),
      id,
      tarefa,
      familia,
      runtime,
      ...modalidades,
      ...cartoesDoModelo(id),
    ),
  }
}

/**
 * Translation keys have underscores where ids have hyphens: "a-b" is looked up under
 * "modelos.a_b".
 */
function prefixoDoModelo({ id }: ModelDefinition): string {
  return `modelos.${id.replaceAll('-', '_')}`
}

/**
 * Made to be spread: an empty text adds no field at all, instead of an empty detalhe.
 */
function detalhe(texto: string): { detalhe?: string } {
  return texto ? { detalhe: texto } : {}
}
