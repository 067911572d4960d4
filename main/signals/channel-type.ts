const OTHER =
  /resp|thor|abdo|sao2|spo2|pleth|pulse|snore|temp|light|trig|status|marker|event|aux|misc|position|body|flow|cpap|leg|activity|sound|photic|battery/
/** Electrodes on the midline have no number. */
const MIDLINE = /^(fpz|afz|fz|fcz|cz|cpz|tpz|pz|poz|oz|iz|nz)$/
/** Letters with a number, but for those of accelerometers, direct voltages, triggers and the like. */
const NUMBERED = /^(?!(x|y|z|dc|ev|tr|bp|hr)\d)[a-z]{1,4}\d{1,2}$/

/** What a channel measures, as far as its name tells. */
export function inferChannelType(label: string, isAnnotation: boolean): string {
  const name = label.toLowerCase().trim()
  if (isAnnotation || name.includes('annotation')) return 'ANNOT'
  if (/\b([vh]?eog|loc|roc)\b|(^|[^a-z])[vh]?eog/.test(name)) return 'EOG'
  if (/ecg|ekg/.test(name)) return 'ECG'
  if (/emg|chin|tibial/.test(name)) return 'EMG'
  if (/^(ieeg|seeg|eeg)\b/.test(name)) return 'EEG'
  if (OTHER.test(name)) return 'MISC'
  const electrode = name.split(/[-_\s/]/)[0]!.replace(/['’`]/g, '')
  return MIDLINE.test(electrode) || NUMBERED.test(electrode) ? 'EEG' : 'MISC'
}
