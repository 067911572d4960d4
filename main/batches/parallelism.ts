/*
 * Estimates what a batch needs from the sizes of its input files, and chooses how many items run
 * at once. The estimate's item count and memory per item feed the plan, which limits the number
 * asked for by memory, by a fixed maximum and by the items there are, and names the reason. The
 * plan is only numbers: nothing here reserves memory or starts work.
 */
import { stat } from 'node:fs/promises'
import { totalmem } from 'node:os'
import type { PreparedItem } from './items'

/** What a batch will need, judged by its inputs. */
export interface BatchEstimate {
  itens: number
  maiorEntradaBytes: number
  totalEntradaBytes: number
  memoriaPorItemBytes: number
  discoTotalBytes: number
  /** At least one input could be measured. */
  medido: boolean
}

export interface ParallelismPlan {
  valor: number
  motivo: 'padrao' | 'memoria' | 'pedido' | 'itens'
  tetoPorTrabalhadorBytes: number
  memoriaConsideradaBytes: number
}

const PADRAO = 2
const MAX_AT_ONCE = 4
const MIB = 1024 ** 2
const GIB = 1024 ** 3
const DEFAULT_CEILING = 4 * GIB
const LEAST_CEILING_MIB = 256
const USABLE_FRACTION = 0.5
const MEMORY_PER_BYTE = 6
const DISK_PER_BYTE = 1.5

export async function estimarRecursos(queue: PreparedItem[]): Promise<BatchEstimate> {
  let largest = 0
  let total = 0
  let medido = false
  // Sizes are added up per item, since one run gets all of its inputs. Items of 100 and 300 MB
  // give a largest of 300 and a total of 400, hence 1800 MB of memory per item and 600 MB of disk.
  for (const { entradas } of queue) {
    let bytes = 0
    for (const path of entradas) {
      const size = (await stat(path).catch(() => null))?.size
      medido ||= size !== undefined
      // A file that can't be measured adds nothing; `medido` tells such a zero from inputs that
      // are really empty.
      bytes += size ?? 0
    }
    largest = Math.max(largest, bytes)
    total += bytes
  }
  return {
    itens: queue.length,
    maiorEntradaBytes: largest,
    totalEntradaBytes: total,
    memoriaPorItemBytes: Math.round(largest * MEMORY_PER_BYTE),
    discoTotalBytes: Math.round(total * DISK_PER_BYTE),
    medido,
  }
}

/** How many items run at once: as many as half of the memory has room for, two unless somebody asks for more. */
export function paralelismoEfetivo(
  pedido: number | undefined,
  { itens, memoriaPorItemBytes }: Pick<BatchEstimate, 'itens' | 'memoriaPorItemBytes'>,
  memory = totalmem() > 0 ? totalmem() : 8 * GIB,
): ParallelismPlan {
  const ceiling = ceilingPerWorker()
  // Never below one worker's ceiling. With 16 GiB of memory and a ceiling of 4, the budget is 8
  // and two items fit; if each needs 6 GiB, only one does.
  const budget = Math.max(ceiling, USABLE_FRACTION * memory)
  const fitting = Math.floor(budget / Math.max(ceiling, memoriaPorItemBytes, 1))
  // At least one, or an item larger than the budget would keep the batch from ever advancing.
  const most = Math.min(MAX_AT_ONCE, Math.max(1, fitting))
  // Zero, negative numbers and NaN count as no request; 2.7 becomes 2, and 9 becomes 4.
  const asked = pedido !== undefined && pedido >= 1 ? Math.min(Math.floor(pedido), MAX_AT_ONCE) : null
  const wanted = asked ?? PADRAO
  const allowed = Math.min(wanted, most)
  // An empty queue doesn't limit, so the plan never says zero.
  const isLimited = itens >= 1 && allowed > itens
  // Too few items outranks memory as the reason: 4 asked, room for 2 and a single item give 1 with
  // `itens`.
  return {
    valor: isLimited ? itens : allowed,
    motivo: isLimited ? 'itens' : allowed < wanted ? 'memoria' : asked ? 'pedido' : 'padrao',
    tetoPorTrabalhadorBytes: ceiling,
    memoriaConsideradaBytes: Math.round(budget),
  }
}

function ceilingPerWorker(): number {
  // An unset variable parses to NaN, which fails the comparison and leads to the default. 512
  // gives 512 MiB; 100 is below the least and gives 4 GiB.
  const mebibytes = Number.parseInt(process.env.LUMACREST_LOTE_MEM_MB ?? '', 10)
  return mebibytes >= LEAST_CEILING_MIB ? mebibytes * MIB : DEFAULT_CEILING
}
