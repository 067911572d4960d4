import { isRecord, lista as listOf, textoDe } from '../../shared/values'
import type { Scalar } from './records'

const MAX_TEXTO = 4000
export const MAX_SHORT = 200
const MAX_ITEMS = 200
/** As keys, these would change every object. */
const FORBIDDEN = ['__proto__', 'constructor', 'prototype']

/** A text over the limit is left out whole: half a hypothesis would be another one. */
export function texto(valor: unknown, limite = MAX_TEXTO): string {
  const text = textoDe(valor)
  return text.length <= limite ? text : ''
}

export function identificador(valor: unknown): string {
  const id = texto(valor, MAX_SHORT)
  return FORBIDDEN.includes(id) ? '' : id
}

export function lista(valor: unknown): unknown[] {
  return listOf(valor).slice(0, MAX_ITEMS)
}

export function escalar(valor: unknown): Scalar | undefined {
  if (typeof valor === 'string') return valor.slice(0, MAX_SHORT)
  return typeof valor === 'boolean' || Number.isFinite(valor) ? (valor as Scalar) : undefined
}

export function escalares(valor: unknown): Record<string, Scalar> {
  return mapa(valor, escalar)
}

/** The members whose key is an identifier and whose value passes `parse`. */
export function mapa<T>(valor: unknown, parse: (valor: unknown) => T | undefined): Record<string, T> {
  const members = isRecord(valor) ? Object.entries(valor) : []
  const read = members.map(([key, value]) => [identificador(key), parse(value)] as const)
  return Object.fromEntries(
    read.filter((member): member is [string, T] => !!member[0] && member[1] !== undefined),
  )
}
