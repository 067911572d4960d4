const KIND = '(?:(?:[si]?eeg|ecog|meg|pol)[ _-]+)?'
const ELECTRODE = "([a-z]+)('?[0-9z]+h?'?)"
const TWO_ELECTRODES = new RegExp(`^${KIND}${ELECTRODE}\\s*[-–:/_]\\s*${KIND}${ELECTRODE}$`)
const EARS = ['a1', 'a2', 'm1', 'm2']

/**
 * Which channels are differences between two electrodes, such as "EEG Fp1-F7". What most are measured against, as Cz in
 * Fp1-Cz and C3-Cz, is their reference, and they are no pairs. So are the ears, but where A2-A3 or A'1-A'2 is there too,
 * A1-A2 lie along one electrode in the brain.
 */
export function areElectrodePairs(labels: readonly string[]): boolean[] {
  const pairs = spelledOut(labels.map(plain)).map((name) => {
    const [, from, first, to, second] = TWO_ELECTRODES.exec(name) ?? []
    return from && { along: from === to && from, first: from + first, second: to! + second }
  })
  const inBrain = new Set(
    pairs.map((pair) => pair && !(EARS.includes(pair.first) && EARS.includes(pair.second)) && pair.along),
  )
  const isReference = (name: string) =>
    labels.length > 1 && pairs.filter((pair) => pair && pair.second === name).length > labels.length / 2
  return pairs.map((pair) => {
    if (!pair || isReference(pair.second)) return false
    return !EARS.includes(pair.second) || (pair.along !== false && inBrain.has(pair.along))
  })
}

function plain(label: string): string {
  const name = label.toLowerCase().trim().replace(/['’`]/g, "'")
  return name.replace(/\s*\[.*|\.+$/g, '').replace(/^'(.*)'$/, '$1')
}

/** "LA1-2" as LA1-LA2 where LA2-3 or the like is there too. Else a number at the end tells channels of one name apart. */
function spelledOut(names: readonly string[]): string[] {
  const steps = names.map((name) => {
    const [, electrode, from, to] = /^(.*[a-z]'?)(\d+)\s*[-–:/_]\s*(\d+)$/.exec(name) ?? []
    return Number(to) === Number(from) + 1 ? { electrode, from, to } : null
  })
  return names.map((name, i) => {
    const step = steps[i]
    const goesOn =
      step && steps.some((other) => other?.electrode === step.electrode && other?.from !== step.from)
    return goesOn ? `${step.electrode}${step.from}-${step.electrode}${step.to}` : name.replace(/-\d+$/, '')
  })
}
