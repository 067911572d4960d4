/*
 * Compares a written volume and its sidecar with small tables keyed by "datatype/suffix", and
 * gives a translated note for each lack it finds. Nothing is thrown or changed here: the notes go
 * back to the caller, and an empty list means that these tables had nothing to object to.
 */
import { t } from '../app'
import type { RequestedSeries } from './records'

/** What validators refuse when a sidecar lacks it. */
const FIELDS: Record<string, string> = {
  'func/bold': 'RepetitionTime',
  'fmap/phasediff': 'EchoTime1 EchoTime2',
  'fmap/phase1': 'EchoTime',
  'fmap/phase2': 'EchoTime',
  'fmap/fieldmap': 'Units',
  'perf/asl': `ArterialSpinLabelingType PostLabelingDelay BackgroundSuppression M0Type RepetitionTimePreparation
    MagneticFieldStrength MRAcquisitionType EchoTime`,
  'perf/m0scan': 'RepetitionTimePreparation EchoTime',
  'pet/pet': `ManufacturersModelName Units TracerName TracerRadionuclide InjectedRadioactivity InjectedRadioactivityUnits
    InjectedMass InjectedMassUnits SpecificRadioactivity SpecificRadioactivityUnits ModeOfAdministration TimeZero ScanStart
    InjectionStart FrameTimesStart FrameDuration AcquisitionMode ImageDecayCorrected ImageDecayCorrectionTime
    ReconMethodName ReconMethodParameterLabels ReconMethodParameterUnits ReconMethodParameterValues ReconFilterType
    ReconFilterSize AttenuationCorrection`,
}

/**
 * One entity for each kind, by its short key: a field map of kind epi without `dir` gets a note.
 */
const ENTITIES: Record<string, string> = { 'fmap/epi': 'dir', 'anat/MP2RAGE': 'inv' }

/** Known to people, and not to BIDS. */
const UNKNOWN = new Set(['anat/SWI'])

/** Of these, one file may hold several volumes. */
const MAY_HAVE_MORE = new Set(['anat/PDT2', 'fmap/epi'])

/** What a written volume lacks for BIDS, and what to do about it. */
export function whatIsLacking(
  { datatipo, sufixo, entidades }: RequestedSeries,
  volume: string,
  sidecar: Record<string, unknown>,
  volumes: number,
): string[] {
  const kind = `${datatipo}/${sufixo}`
  const notes: string[] = []
  // Splitting at any run of blanks lets the lists above span lines. Only undefined is lacking: a
  // false or a 0 in the sidecar counts as given.
  const campos = (FIELDS[kind]?.split(/\s+/) ?? []).filter((field) => sidecar[field] === undefined)
  if (campos.length) {
    const arquivo = volume.replace(/\.nii\.gz$/, '.json')
    notes.push(t('dicombids.pendencia.campos_ausentes', { arquivo, campos: campos.join(', ') }))
  }
  const entidade = ENTITIES[kind]
  if (entidade && !entidades[entidade]) {
    notes.push(t('dicombids.pendencia.entidade_ausente', { arquivo: volume, entidade }))
  }
  if (UNKNOWN.has(kind)) notes.push(t('dicombids.pendencia.sufixo_sem_lugar', { arquivo: volume, sufixo }))
  // Other datatypes may hold any number of volumes.
  const single = (datatipo === 'anat' || datatipo === 'fmap') && !MAY_HAVE_MORE.has(kind)
  // A count that isn't a number fails this comparison and the next, so it brings no note about
  // volumes.
  if (single && volumes > 1) {
    notes.push(t('dicombids.pendencia.volumes_demais', { arquivo: volume, n: volumes }))
  }
  if (kind === 'func/bold' && volumes === 1) {
    notes.push(t('dicombids.pendencia.volume_unico', { arquivo: volume }))
  }
  return notes
}
