/*
 * Keeps, for each project, the folders marked as raw data, and answers whether a path may be
 * written to. Marking and unmarking both go through one function that replaces the project's whole
 * list in the store, then read the list back for the answer. The check before a write looks at the
 * marks of all projects together and, when it refuses, proposes a place under the mark's
 * destination.
 */
import { existsSync } from 'node:fs'
import { join, relative } from 'node:path'
import { failure, type IpcResult, messageOf, success } from '../../shared/result'
import { createStore, envelope, isPathInside, log, Refusal, t } from '../app'
import { caminhoDe, requireProject, writeFailed } from './values'

/** A folder of raw data, and where what is derived from it belongs. */
export interface ReadOnlyOriginalsMark {
  pasta: string
  destino: string
  marcadoEm: string
}

const store = createStore<{ projetos: Record<string, ReadOnlyOriginalsMark[]> }>(
  'originais-somente-leitura.json',
  { projetos: {} },
)

function marksOf(projeto: string): ReadOnlyOriginalsMark[] {
  return store.get().projetos[projeto] ?? []
}

type Marks = Promise<IpcResult<{ projectId: string; marcas: ReadOnlyOriginalsMark[] }>>

export function listarOriginais(projeto: unknown): Marks {
  return envelope(() => answer(requireProject(projeto)))
}

export function marcarOriginais(projeto: unknown, pasta: unknown, destino?: unknown): Marks {
  return envelope(() => {
    const id = requireProject(projeto)
    const folder = caminhoDe(pasta)
    if (!folder) throw new Refusal('pasta-invalida', t('erro.rigor.pasta_invalida'))
    if (!existsSync(folder)) {
      throw new Refusal('pasta-ausente', t('erro.rigor.pasta_bruta_ausente', { pasta: folder }))
    }
    const mark = {
      pasta: folder,
      destino: caminhoDe(destino) || join(folder, 'derivatives'),
      marcadoEm: new Date().toISOString(),
    }
    // A folder marked again loses its old mark first, so it has one destination per project, the
    // latest.
    keep(id, [...marksOf(id).filter((one) => one.pasta !== folder), mark])
    log.info('[rigor] pasta de originais marcada:', folder, '→', mark.destino)
    return answer(id)
  })
}

/** Without a folder, none of the project's stays marked. */
export function desmarcarOriginais(projeto: unknown, pasta?: unknown): Marks {
  return envelope(() => {
    const id = requireProject(projeto)
    // A path that equals no marked folder removes nothing; leaving the folder out removes all.
    const isOther = (one: ReadOnlyOriginalsMark) => one.pasta !== caminhoDe(pasta)
    keep(id, pasta === undefined || pasta === null ? [] : marksOf(id).filter(isOther))
    return answer(id)
  })
}

function keep(projeto: string, marks: ReadOnlyOriginalsMark[]): void {
  // The project is taken out first, so an empty list leaves no key behind for it.
  const { [projeto]: _, ...others } = store.get().projetos
  const failed = store.trySet({ projetos: marks.length > 0 ? { ...others, [projeto]: marks } : others })
  // Thrown inside the envelope of the callers, which then answer with a failure instead of a list
  // that wasn't kept.
  if (failed) throw writeFailed(failed)
}

function answer(projectId: string) {
  // A copy, so that whoever gets the answer doesn't hold the store's own array.
  return { projectId, marcas: [...marksOf(projectId)] }
}

/** Refuses a path among somebody's raw data, and says where the file belongs. */
export function conferirDestinoDeGravacao(path: unknown): IpcResult<null> {
  const refused = caminhoDe(path) && suggestionFor(caminhoDe(path))
  return refused ? failure('origem-somente-leitura', t('rigor.originais.recusa', refused)) : success(null)
}

/** Any mark can refuse, also one of another project. */
function suggestionFor(path: string): { pasta: string; destino: string } | null {
  for (const { pasta, destino } of allMarks()) {
    // This mark has no objection, but a later one may still refuse the same path.
    if (!isPathInside(path, pasta) || isPathInside(path, destino)) continue
    const inside = relative(pasta, path)
    return { pasta, destino: inside.startsWith('..') ? destino : join(destino, inside) }
  }
  return null
}

function allMarks(): ReadOnlyOriginalsMark[] {
  try {
    return Object.values(store.get().projetos).flat()
  } catch (error) {
    log.warn('[rigor] leitura das pastas marcadas falhou:', messageOf(error))
    return []
  }
}
