/*
 * Collects errors and warnings in two lists, in the order reported; an empty serieUid marks a
 * finding tied to no series.
 */
import type { CheckEntry } from './records'

/** What a check has found so far. */
export class Findings {
  readonly erros: CheckEntry[] = []
  readonly avisos: CheckEntry[] = []

  erro(regra: string, frase: string, serieUid = ''): void {
    this.erros.push({ gravidade: 'erro', regra, serieUid, frase })
  }

  aviso(regra: string, frase: string, serieUid = ''): void {
    this.avisos.push({ gravidade: 'aviso', regra, serieUid, frase })
  }
}
