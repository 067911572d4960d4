const TWO_ELECTRODES =
  /^(?:(?:[si]?eeg|ecog|meg)[ _-]+)?[a-z]+[0-9z]+h?\s*[-–:/_]\s*(?:eeg[ _-]+)?([a-z]+[0-9z]+h?)$/
const EARS = ['a1', 'a2', 'm1', 'm2']

/**
 * Which channels are differences between two electrodes, such as "EEG Fp1-F7". What most are measured against, as Cz in
 * Fp1-Cz and C3-Cz, is their reference, and they are no pairs.
 */
export function areElectrodePairs(labels: readonly string[]): boolean[] {
  const second = labels.map((label) => {
    const name = label
      .toLowerCase()
      .trim()
      .replace(/['’`]|\s*\[.*|\.+$/g, '')
    // A name that stands there twice has a number at its end.
    return TWO_ELECTRODES.exec(name.replace(/-\d+$/, ''))?.[1]
  })
  const isReference = (name: string) =>
    EARS.includes(name) ||
    (labels.length > 1 && second.filter((other) => other === name).length > labels.length / 2)
  return second.map((name) => name !== undefined && !isReference(name))
}
