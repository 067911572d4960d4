import type { BidsEntities } from '../../shared/workspace'

export const MODALITY_DIRS: ReadonlySet<string> = new Set(
  'anat func dwi fmap eeg ieeg meg pet nirs beh perf micr motion'.split(' '),
)

const BIDS_ENTITY_KEYS: ReadonlySet<string> = new Set(
  (
    'sub ses sample task tracksys acq ce trc stain rec dir run mod echo flip inv mt part proc hemi space ' +
    'split recording chunk seg res den label desc atlas from to'
  ).split(' '),
)

const SUFFIXES_BY_MODALITY = {
  anat:
    't1w t2w t1rho t1map t2map t2starw t2star flair flash pd pdw pdmap pdt2 inplanet1 inplanet2 angio unit1 ' +
    'mp2rage mtw mton mtoff mtr defacemask',
  func: 'bold cbv sbref events physio stim phase',
  dwi: 'dwi',
  fmap: 'phasediff phase1 phase2 magnitude magnitude1 magnitude2 fieldmap epi',
  eeg: 'eeg',
  ieeg: 'ieeg',
  meg: 'meg',
  nirs: 'nirs',
  pet: 'pet blood',
  beh: 'beh',
  perf: 'asl m0scan',
  motion: 'motion',
}
const SUFFIX_MODALITY: ReadonlyMap<string, string> = new Map(
  Object.entries(SUFFIXES_BY_MODALITY).flatMap(([modality, suffixes]) =>
    suffixes.split(' ').map((suffix): [string, string] => [suffix, modality]),
  ),
)

const KEPT = new Set(['sub', 'ses', 'task', 'acq', 'ce', 'run'])

/** What a BIDS name and the folders around it say; null when the name holds no entity. */
export function parseBidsEntities(path: unknown): BidsEntities | null {
  if (typeof path !== 'string') return null
  const folders = path
    .trim()
    .split(/[/\\]+/)
    .filter(Boolean)
  const name = folders.pop()
  if (!name) return null

  const dot = name.indexOf('.')
  const pieces = (dot > 0 ? name.slice(0, dot) : name).split('_').filter(Boolean)
  const suffix = pieces.at(-1)?.includes('-') ? undefined : pieces.pop()

  const entities: BidsEntities = {}
  let recognised = false
  for (const piece of pieces) {
    const hyphen = piece.indexOf('-')
    const key = piece.slice(0, Math.max(hyphen, 0)).toLowerCase()
    const value = piece.slice(hyphen + 1)
    if (!BIDS_ENTITY_KEYS.has(key) || !/^[A-Za-z0-9]+$/.test(value)) continue
    recognised = true
    if (KEPT.has(key)) entities[key as 'sub'] = value
  }
  if (!recognised) return null

  if (suffix) entities.suffix = suffix
  const modality =
    folders.map((folder) => folder.toLowerCase()).findLast((folder) => MODALITY_DIRS.has(folder)) ??
    SUFFIX_MODALITY.get(suffix?.toLowerCase() ?? '')
  if (modality) entities.modality = modality
  return entities
}
