import { Refusal, t } from '../app'

const DATASET_ID = /^ds\d{6,}$/
const VERSION_TAG = /^[\w.+-]{1,64}$/

export function isDatasetId(text: string): boolean {
  return DATASET_ID.test(text)
}

/** A tag also names a folder: "." and ".." are none. */
export function isVersionTag(text: string): boolean {
  return VERSION_TAG.test(text) && text !== '.' && text !== '..'
}

export function acceptedId(text: string): string {
  const id = text.trim()
  if (!isDatasetId(id)) throw new Refusal('INVALID_ID', t('erro.acervo.dataset_invalido_formato'))
  return id
}

export function acceptedTag(text: string): string {
  const tag = text.trim()
  if (!isVersionTag(tag)) throw new Refusal('INVALID_TAG', t('erro.acervo.versao_invalida'))
  return tag
}
