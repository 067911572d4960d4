/*
 * Refuses a parameter name that a card neither declares nor mentions in its code, and names the
 * nearest known one in the refusal. The first unknown name ends the check, and distances are
 * measured just for that one.
 */
import type { ScriptCode } from '../../shared/scripts'
import { recusar } from '../app'

/** A misspelt parameter changes nothing, and would pass for one whose values were compared. */
export function requireParameters({ meta, code }: ScriptCode, names: string[]): void {
  const declared = meta.params.map(({ name }) => name)
  const unknown = names.find((name) => !declared.includes(name) && !hasWord(code, name))
  if (unknown === undefined) return
  const read = Array.from(code.matchAll(/\btv_param\w*\(\s*["']([^"']+)/g), ([, name]) => name!)
  const [closest] = [...declared, ...read].sort((a, b) => edits(unknown, a) - edits(unknown, b))
  const values = { cartao: meta.title || meta.id, parametro: unknown }
  if (closest === undefined) recusar('erro.lote.sem_parametros', values, 'PARAMETRO_DESCONHECIDO')
  recusar('erro.lote.parametro_desconhecido', { ...values, proximo: closest }, 'PARAMETRO_DESCONHECIDO')
}

function hasWord(code: string, name: string): boolean {
  // Past either end of the text the index gives undefined, which becomes an empty string and
  // counts as a boundary.
  const isPart = (character = '') => /[\p{L}\p{N}_]/u.test(character)
  for (let at = code.indexOf(name); name && at >= 0; at = code.indexOf(name, at + 1)) {
    if (!isPart(code[at - 1]) && !isPart(code[at + name.length])) return true
  }
  return false
}

/** How many letters to add, drop or change to make one text of the other. */
function edits(a: string, b: string): number {
  // One row of the distance table is enough. From "ab" to "b" the rows are 0 1, then 1 1, then 2
  // 1, so the answer is 1.
  let row = Array.from({ length: b.length + 1 }, (_, i) => i)
  for (let i = 0; i < a.length; i++) {
    const next = [i + 1]
    for (let j = 0; j < b.length; j++) {
      next.push(Math.min(next[j]! + 1, row[j + 1]! + 1, row[j]! + Number(a[i] !== b[j])))
    }
    row = next
  }
  return row.at(-1)!
}
