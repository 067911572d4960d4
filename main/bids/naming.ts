/*
 * Builds file names and relative paths for a BIDS dataset from entities, a suffix and an
 * extension, and reduces free text to a label. `caminhoRelativo` calls `montarNome` first and
 * passes its failure on, so its folders are built from `sub` and `ses` values that have already
 * been checked. Bad input comes back as a failure with a code and a translated sentence; nothing
 * here throws on purpose or touches the disk.
 */
import { failure, type IpcResult, success } from '../../shared/result'
import { textoDe } from '../../shared/values'
import { t } from '../app'

export const VERSAO_BIDS = '1.10.0'

/** In the order in which a file name has them. */
export const ORDEM_ENTIDADES = (
  'sub ses sample task tracksys acq ce trc stain rec dir run mod echo flip inv mt part proc hemi ' +
  'space split recording chunk seg res den label desc'
).split(' ')

/**
 * Their values must be digits alone, so "run-2" passes and "run-2a" fails; other entities take
 * letters as well.
 */
const ENTIDADES_DE_INDICE = new Set('run echo flip inv split chunk'.split(' '))

export const SUFIXOS_POR_DATATIPO = {
  anat: 'T1w T2w FLAIR PDw T2starw PDT2 inplaneT1 inplaneT2 angio MP2RAGE UNIT1 T1map T2map SWI'.split(' '),
  func: ['bold', 'sbref', 'phase', 'cbv'],
  dwi: ['dwi', 'sbref'],
  fmap: 'magnitude magnitude1 magnitude2 phase1 phase2 phasediff fieldmap epi'.split(' '),
  perf: ['asl', 'm0scan'],
  pet: ['pet'],
  eeg: ['eeg'],
  meg: ['meg'],
  ieeg: ['ieeg'],
  nirs: ['nirs'],
  beh: ['beh'],
  micr: ['TEM', 'SEM', 'BF'],
  motion: ['motion'],
  mrs: ['svs', 'mrsi'],
}
type Datatype = keyof typeof SUFIXOS_POR_DATATIPO

export interface BidsNameParts {
  entidades: Record<string, string>
  sufixo: string
  /** With its leading point. */
  extensao: string
}

export function isDatatype(value: string): value is Datatype {
  // `in` would also accept inherited names such as "toString"; `hasOwn` takes the listed keys
  // alone.
  return Object.hasOwn(SUFIXOS_POR_DATATIPO, value)
}

/** The name of a file in a BIDS dataset. Entities that BIDS doesn't know are left out. */
export function montarNome({ entidades, sufixo, extensao }: BidsNameParts): IpcResult<string> {
  const suffix = textoDe(sufixo)
  if (!/^[A-Za-z0-9]+$/.test(suffix)) {
    return failure('sufixo-invalido', t('publicavel.nome.sufixo_invalido', { sufixo: suffix || '—' }))
  }
  const extension = textoDe(extensao)
  if (!/^\.[A-Za-z0-9.]+$/.test(extension)) {
    const sentence = t('erro.publicavel.extensao_invalida', { extensao: extension || '—' })
    return failure('extensao-invalida', sentence)
  }
  const blocks: string[] = []
  // Walking this list, not the caller's keys, fixes the order: acq "hi", run "2", sub "01" with
  // "bold" and ".nii.gz" give "sub-01_acq-hi_run-2_bold.nii.gz". Empty values are skipped.
  for (const entidade of ORDEM_ENTIDADES) {
    const valor = textoDe(entidades[entidade])
    if (!valor) continue
    if (ENTIDADES_DE_INDICE.has(entidade)) {
      if (!/^[0-9]+$/.test(valor)) {
        return failure('indice-invalido', t('publicavel.nome.indice_invalido', { entidade, valor }))
      }
    } else if (!/^[A-Za-z0-9]+$/.test(valor)) {
      return failure('rotulo-invalido', t('publicavel.nome.rotulo_invalido', { entidade, valor }))
    }
    blocks.push(`${entidade}-${valor}`)
  }
  // Checked after the loop, so an invalid value of another entity is reported before a missing
  // subject.
  if (!textoDe(entidades.sub)) return failure('sem-sub', t('publicavel.nome.sem_sub'))
  return success(`${blocks.join('_')}_${suffix}${extension}`)
}

/** Where the file belongs, from the dataset's root, with forward slashes on every system. */
export function caminhoRelativo(parts: BidsNameParts, datatipo: string): IpcResult<string> {
  const nome = montarNome(parts)
  if (!nome.ok) return nome
  const folder = textoDe(datatipo)
  if (!isDatatype(folder)) {
    const sentence = t('erro.publicavel.datatipo_desconhecido', { datatipo: folder || '—' })
    return failure('datatipo-invalido', sentence)
  }
  const ses = textoDe(parts.entidades.ses)
  const folders = [`sub-${textoDe(parts.entidades.sub)}`, ...(ses ? [`ses-${ses}`] : []), folder]
  return success([...folders, nome.data].join('/'))
}

/** What is left of a text in a BIDS label. */
export function normalizarRotulo(text: unknown): { rotulo: string; mudou: boolean } {
  const before = textoDe(text)
  // NFD splits "é" into "e" and its accent, and the filter drops the accent: "José-01" becomes
  // "Jose01". Letters that don't decompose vanish, so the label may end up empty.
  const rotulo = before.normalize('NFD').replace(/[^A-Za-z0-9]/g, '')
  return { rotulo, mudou: rotulo !== before }
}
