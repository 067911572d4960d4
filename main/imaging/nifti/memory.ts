import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/**
 * Gives back what nobody refers to any more. A back end without work allocates nothing, so that by itself it would
 * hold on to gigabytes of old volumes.
 */
export function collectGarbage(): void {
  // Node.js shows the function only in contexts that are made after the flag is set.
  setFlagsFromString('--expose-gc')
  const collect: (options: { execution: 'async' }) => unknown = runInNewContext('gc')
  collect({ execution: 'async' })
}
