import { existsSync } from 'node:fs'
import { mkdir, readdir, rename } from 'node:fs/promises'
import { isAbsolute, join, parse, resolve, sep } from 'node:path'
import { messageOf } from '../../shared/result'
import { isPathInside, log, paths } from '../app'
import { JOB_OUT_DIR } from './folders'

/**
 * What the application and the support library keep in a job's folder. Whoever adds a file there adds its name here: all
 * others are taken for outputs.
 */
const OWN_FILES = new RegExp(
  `^(${JOB_OUT_DIR}|(script|input)\\.R|console\\.txt|relatorio\\.html|(opened|packages)\\.log|` +
    '(results|record|outputs|entradas|ambiente|start|decisao-pre-execucao|ficha-modelo.*)\\.json)(\\.tmp)?$',
)

/** Tells by its name whether a file of a job's folder belongs to the run itself, and is no output. */
export function isOwnFile(name: string): boolean {
  return OWN_FILES.test(name)
}

interface Strays {
  /** Where a file lies now that the script knows by another path. */
  placeOf: (path: string) => string
  /** The folders among them, as they lie now. */
  folders: string[]
}

/** Ordinary scripts write to "resultado.csv", which lies beside the folder of the outputs: it goes there. */
export async function moveStrays(jobDir: string): Promise<Strays> {
  const out = join(jobDir, JOB_OUT_DIR)
  const folders: string[] = []
  const moved = new Map<string, string>()
  const entries = isPathInside(jobDir, paths.jobsDir())
    ? await readdir(jobDir, { withFileTypes: true }).catch(() => [])
    : []
  for (const entry of entries) {
    const { name } = entry
    if (isOwnFile(name) || name.startsWith('.') || !(entry.isFile() || entry.isDirectory())) continue
    const place = join(out, unusedName(out, name))
    try {
      await mkdir(out, { recursive: true })
      await rename(join(jobDir, name), place)
      moved.set(join(jobDir, name), place)
      if (entry.isDirectory()) folders.push(place)
    } catch (error) {
      log.warn(`[jobs] "${name}" não pôde ir para as saídas da execução:`, messageOf(error))
    }
  }
  const placeOf = (path: string) => {
    const known = isAbsolute(path) ? path : resolve(jobDir, path)
    for (const [from, to] of moved)
      if (known === from || known.startsWith(from + sep)) return to + known.slice(from.length)
    return known
  }
  return { placeOf, folders }
}

/** "resultado-2.csv" when the script wrote a "resultado.csv" among its outputs too. */
function unusedName(folder: string, file: string): string {
  const { name, ext } = parse(file)
  let unused = file
  for (let n = 2; existsSync(join(folder, unused)); n++) unused = `${name}-${n}${ext}`
  return unused
}
