/*
 * Turns the table's definitions into catalogue entries with texts, sizes and cards. A definition
 * holds no wording, only flags and counts; the keys are built from the model's id and a position,
 * and looked up at each call. No result is kept here, so a change of language shows in the next
 * call.
 */
import type { TextKey } from '../../shared/i18n'
import type { ModelCatalogEntry, ModelEvidence, ModelWeightFile } from '../../shared/models'
import { t } from '../app'
import { cartoesDoModelo } from './cards'
import {
  bytesDeTransferencia,
  bytesTotais,
  type EvidenceDefinition,
  type ModelDefinition,
} from './definition'
import { definicoes } from './table'

/** Every model, its texts in the current language. */
export function catalogo(): ModelCatalogEntry[] {
  return definicoes().map(entrada)
}

/**
 * Optional fields are spread in only when they hold something, so an empty list or a count of 0
 * leaves the field out instead of giving undefined. Until the clone, lists such as modalidades are
 * still the definition's own.
 */
export function entrada(definition: ModelDefinition): ModelCatalogEntry {
  const { id, repo, tarefa, runtime, licencaUrl, usoComercial, modalidades, sourceUnknown } = definition
  const { exige, familia, requisitos, prepara, evidencia, populacao, limites, tempoCpu } = definition
  const prefix = prefixOf(id)
  const cartoes = cartoesDoModelo(id)
  // A copy: callers may do with it what they like.
  return structuredClone({
    id,
    ...(repo && { repo }),
    tarefa,
    runtime,
    ...(licencaUrl && { licencaUrl }),
    usoComercial,
    titulo: tituloDoModelo(definition),
    proposito: text(`${prefix}.proposito`),
    licenca: nomeDaLicenca(definition),
    ressalva: text(`${prefix}.ressalva`),
    modalidades,
    bytes: bytesTotais(definition),
    bytesTransferencia: bytesDeTransferencia(definition),
    arquivos: definition.arquivos.map(withRecipe),
    ...(sourceUnknown && { sourceUnknown }),
    ...(exige && { exige }),
    ...(familia && { familia }),
    ...(requisitos && { requisitos }),
    ...(prepara?.length && { prepara }),
    ...(evidencia?.length && {
      evidencia: evidencia.map((item, i) => traduzirEvidencia(prefix, item, i + 1)),
    }),
    ...(populacao && { populacao: text(`${prefix}.populacao`) }),
    ...(limites && {
      limites: Array.from({ length: limites }, (_, i) => text(`${prefix}.limites.${i + 1}`)),
    }),
    ...(tempoCpu && { tempoCpu }),
    ...(cartoes.length && { cartoes }),
  })
}

export function tituloDoModelo({ id }: ModelDefinition): string {
  return text(`${prefixOf(id)}.titulo`)
}

/**
 * Only the name of the terms, from the translations; their full wording is fetched by
 * textoDaLicenca.
 */
export function nomeDaLicenca({ id }: ModelDefinition): string {
  return text(`${prefixOf(id)}.licenca`)
}

/**
 * Positions start at 1: the second item of lst-ai has its cohort under
 * `modelos.lst_ai.evidencia.2` and its value under the same key plus `.valor`. Reordering the
 * items therefore means renumbering the texts. The flag `valor: true` is replaced by the text
 * itself.
 */
function traduzirEvidencia(prefix: string, item: EvidenceDefinition, position: number): ModelEvidence {
  const { valor, ...evidence } = item
  const key = `${prefix}.evidencia.${position}`
  return { ...evidence, ...(valor && { valor: text(`${key}.valor`) }), coorte: text(key) }
}

/** The recipe of a file that people make themselves is a key. */
function withRecipe(file: ModelWeightFile): ModelWeightFile {
  // The file is copied rather than changed, so the definition keeps the key and can be translated
  // again into another language.
  const { produzidoLocalmente: made } = file
  return made ? { ...file, produzidoLocalmente: { ...made, receita: text(made.receita) } } : file
}

/**
 * Ids have hyphens and keys have underscores: `brats-glioma` gives `modelos.brats_glioma`.
 */
function prefixOf(id: string): string {
  return `modelos.${id.replaceAll('-', '_')}`
}

/**
 * The keys are put together at run time, so the compiler can't check them against TextKey; a
 * missing text shows only when it is looked up.
 */
function text(key: string): string {
  return t(key as TextKey)
}
