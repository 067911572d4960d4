import table from '../r-library/lib/data/channel-types.tsv?raw'

/** The first pattern that a name fits tells its type, unless another channel's name shows that it means another thing. */
const RULES = table
  .trim()
  .split('\n')
  .slice(1)
  .map((line) => {
    const [type, pattern, unless] = line.split('\t')
    return { type: type!, pattern: new RegExp(pattern!), unless: unless ? new RegExp(unless) : null }
  })

/** What each channel of a recording measures, as far as their names tell; `unknown` where they don't. */
export function inferChannelType(labels: readonly string[], unknown = 'MISC'): string[] {
  const names = labels.map((label) => label.toLowerCase().trim().replace(/['’`]/g, ''))
  const rules = RULES.filter(({ unless }) => !unless || !names.some((name) => unless.test(name)))
  return names.map((name) => rules.find(({ pattern }) => pattern.test(name))?.type ?? unknown)
}
