import { readFileSync, renameSync } from 'node:fs'
import { writeFileAtomic } from '../main/app/write-file-atomic'

/** One JSON file, held in memory. A change counts only once it is on the disk. */
export class DataFile<T> {
  private value: T

  constructor(
    private readonly path: string,
    empty: T,
  ) {
    this.value = read<T>(path) ?? empty
  }

  get(): Readonly<T> {
    return this.value
  }

  /** Runs `edit` on a copy, saves the copy and answers what `edit` answered. Nothing changes if either throws. */
  change<R>(edit: (draft: T) => R): R {
    const draft = structuredClone(this.value)
    const result = edit(draft)
    writeFileAtomic(this.path, JSON.stringify(draft))
    this.value = draft
    return result
  }
}

function read<T>(path: string): T | null {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
  try {
    return JSON.parse(text)
  } catch {
    const aside = `${path}.damaged-${Date.now()}`
    renameSync(path, aside)
    console.error(`portal: ${path} could not be read. It was kept as ${aside}, and the portal starts empty.`)
    return null
  }
}
