import { canonizar } from '../../shared/compat'

const SUFIXO_SEQUENCIA = new Map([
  ['t1w', 't1'],
  ['t2w', 't2'],
  ['flair', 'flair'],
  ['t2f', 'flair'],
  ['dwi', 'dwi'],
  ['bold', 'bold'],
  ['t2starw', 't2star'],
  ['swi', 'swi'],
  ['pdw', 'pd'],
  ['ct', 'ct'],
  ['pet', 'pet'],
])
const ENTIDADES = ['sub', 'ses', 'task', 'acq', 'ce', 'rec', 'run', 'echo', 'part', 'space', 'desc']

/** Which MRI sequence a file is, as far as its name or somebody's label tells. */
export interface SequenceRecognition {
  sequencia: string | null
  origem: 'bids' | 'manual' | 'desconhecida'
  /** What told it. */
  evidencia?: string
  /** The template space that the file's name states. */
  espaco?: string
}

export const DESCONHECIDA: SequenceRecognition = { sequencia: null, origem: 'desconhecida' }

/** "sub-01_ce-gd_T1w.nii.gz" is a T1 with contrast. */
export function reconhecer(path: string): SequenceRecognition {
  const { entidades, sufixo } = partirNomeBids(path)
  const ce = entidades.get('ce')
  const space = entidades.get('space')
  const espaco = space && { espaco: space }
  const sequencia = SUFIXO_SEQUENCIA.get(sufixo ?? '')
  if (!sequencia) return { ...DESCONHECIDA, ...espaco }
  if (ce && sequencia === 't1')
    return { sequencia: 't1c', origem: 'bids', evidencia: `ce-${ce} + _${sufixo}`, ...espaco }
  return { sequencia, origem: 'bids', evidencia: ce ? `_${sufixo} (ce-${ce})` : `_${sufixo}`, ...espaco }
}

/** What somebody typed: "T1 pós-contraste". */
export function reconhecerManual(label: string): SequenceRecognition {
  const evidencia = label.trim()
  return evidencia ? { sequencia: canonizar(evidencia), origem: 'manual', evidencia } : DESCONHECIDA
}

export interface BidsNameParts {
  entidades: ReadonlyMap<string, string>
  /** In lower case. */
  sufixo: string | null
}

export function partirNomeBids(path: string): BidsNameParts {
  const name = path.split(/[/\\]/).findLast((part) => part !== '') ?? path
  const terms = name
    .replace(/(?<=.)\..*$/s, '')
    .split('_')
    .filter(Boolean)
  const sufixo = terms.at(-1)?.includes('-') === false ? terms.pop()!.toLowerCase() : null
  const entidades = new Map(
    terms
      .map((term): [string, string] => {
        const hyphen = term.indexOf('-')
        return [term.slice(0, Math.max(0, hyphen)).toLowerCase(), term.slice(hyphen + 1)]
      })
      .filter(([key, value]) => ENTIDADES.includes(key) && value !== ''),
  )
  return { entidades, sufixo }
}
