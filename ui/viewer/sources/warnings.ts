/*
 * Turns what is known of a source result into a list of warnings, each a text key with the values
 * its sentence needs. Some depend on the electrodes or the method, others are given for every
 * result. They come out in the order they are added here; `grave` marks some but doesn't move
 * them.
 */
import type { TextKey } from '../../../shared/i18n'
import { number } from '../../shell'
import type { SourceResultMeta } from './manifest'

export const ELETRODOS_MINIMOS = 32

export interface SourceWarning {
  chave: TextKey
  valores?: Record<string, string | number>
  /** To be read before the map. */
  grave?: boolean
}

/** What a map of sources can't claim. */
export function avisosDeFonte(meta: SourceResultMeta): SourceWarning[] {
  const { nEletrodos, nFontes, razaoSubdeterminacao, metodo, moldeDeEletrodos } = meta
  const warnings: SourceWarning[] = []
  // An unknown count gives no warning; 19 does, while 32 itself is enough.
  if (nEletrodos !== null && nEletrodos < ELETRODOS_MINIMOS) {
    const valores = { n: nEletrodos, minimo: ELETRODOS_MINIMOS }
    warnings.push({ chave: 'bancada.limite.montagem_esparsa', valores, grave: true })
  }
  if (nEletrodos !== null && razaoSubdeterminacao !== null) {
    const fontes = nFontes ?? 0
    const razao = Math.round(razaoSubdeterminacao)
    // Three unknowns per source: 2000 sources give 6000, and a ratio of 333.3 is shown as 333.
    const valores = {
      fontes: number(fontes),
      incognitas: number(3 * fontes),
      eletrodos: number(nEletrodos),
      razao: number(razao),
    }
    warnings.push({ chave: 'bancada.limite.eletrodos_e_razao', valores })
  } else if (nEletrodos !== null) {
    warnings.push({ chave: 'bancada.limite.eletrodos_sem_razao', valores: { eletrodos: nEletrodos } })
  }
  warnings.push({ chave: 'catalogo.fonte-inversa.limite.subdeterminado' })
  warnings.push({ chave: 'catalogo.fonte-inversa.limite.resolucao' })
  // Matches the lower-case spelling only.
  if (metodo === 'sloreta') warnings.push({ chave: 'catalogo.fonte-inversa.limite.sloreta' })
  warnings.push({ chave: 'catalogo.fonte-inversa.limite.epilepsia', grave: true })
  if (moldeDeEletrodos) warnings.push({ chave: 'catalogo.eeg-localizacao-de-fonte.limite.molde' })
  return warnings
}
