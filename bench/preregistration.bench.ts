/*
 * Times selarMaterial on a plan whose lists hold 200 long items each, beside canonicalising the
 * same plan with a library and hashing the text. The plan is normalised once while the module
 * loads, outside both timed functions.
 */
import { createHash } from 'node:crypto'
import canonicalize from 'canonicalize'
import { normalizarConteudo } from '../main/preregistration/content'
import { selarMaterial } from '../main/preregistration/seals'
import type { Benchmark } from './frame'

/**
 * Five characters 799 times make 3,995, or 5,593 bytes in UTF-8, where ç and ã take two each.
 */
const LONG = 'ação '.repeat(799)
const items = Array.from({ length: 200 }, (_, i) => ({
  id: `i${i}`,
  texto: LONG,
  nome: LONG,
  medida: LONG,
  descricao: LONG,
}))
const plan = normalizarConteudo({
  titulo: 'As large as a plan can be',
  notas: LONG,
  hipoteses: items,
  desfechos: items,
  familias: items,
  exclusoes: items.map(() => ({ criterio: LONG, motivo: LONG })),
  multiverso: {
    scriptId: 'card',
    eixos: items.map(({ id }) => ({ nome: id, valores: items.map((_, i) => `${i}`.padEnd(200, 'x')) })),
  },
})

export default [
  {
    name: 'The seal of a plan as large as the limits allow',
    ours: () => selarMaterial(plan, '2026-01-01T00:00:00.000Z', null),
    beside: 'canonicalize, SHA-256',
    theirs: () => createHash('sha256').update(canonicalize(plan)!).digest('hex'),
    runs: 15,
  },
] satisfies Benchmark[]
