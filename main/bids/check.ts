/*
 * Checks a request against the scanned series and collects errors, warnings and the path planned
 * for each volume, without writing to the dataset. The request as a whole comes first, then
 * identifiers in typed text, then the people behind the labels, and last each confirmed row by
 * itself. These steps add to one Findings object, and the rows also share one Places object, which
 * is how two rows wanting the same path are noticed. Only errors stop the writing; warnings leave
 * podeGravar true.
 */
import { basename } from 'node:path'
import type { IpcResult } from '../../shared/result'
import { envelope, isPathInside, t } from '../app'
import type { SourcedSeries } from '../imaging'
import { comparavel, readMap, varrerSaida } from '../privacy'
import { checkPeople } from './check-people'
import { Findings } from './findings'
import { Recogniser } from './identifying-texts'
import { caminhoRelativo, isDatatype, ORDEM_ENTIDADES, SUFIXOS_POR_DATATIPO } from './naming'
import type { DicomBidsCheck, DicomBidsRequest, RequestedSeries } from './records'
import { normalizarPedido } from './request'
import { compressionOf, MAX_ARQUIVOS, personIn, rotuloDaSerie, scanSeries } from './series'
import { SourceIdentifiers } from './source-identifiers'

const EXTENSAO_VOLUME = '.nii.gz'
const DATATIPOS_CONFERIDOS = ['anat', 'func', 'dwi']
/**
 * A func row without a task entity gets an error; datatypes that are not listed here need no
 * entity of their own.
 */
const ENTIDADE_OBRIGATORIA: Record<string, string> = { func: 'task' }

/** Says what stands in the way of writing, before anything is written. */
export function conferir(request: unknown): Promise<IpcResult<DicomBidsCheck>> {
  return envelope(async () => {
    const pedido = normalizarPedido(request)
    return conferirContra(pedido, await scanSeries(pedido.pasta))
  })
}

/**
 * Takes series that are already scanned, so it does no scan of its own. The paths answered can
 * include those of rows that have errors, so podeGravar has to be looked at before they are used.
 */
export async function conferirContra(
  pedido: DicomBidsRequest,
  series: SourcedSeries[],
): Promise<DicomBidsCheck> {
  const findings = new Findings()
  const confirmed = pedido.series.filter(({ confirmada }) => confirmada)
  checkRequest(pedido, confirmed, series, findings)
  await checkIdentifiers(pedido, confirmed, series, findings)

  const scanned = new Map(series.map((one) => [one.seriesInstanceUid, one]))
  await checkPeople(pedido.destino, confirmed, scanned, findings)
  const places = new Places()
  const caminhos: DicomBidsCheck['caminhos'] = []
  for (const row of confirmed) {
    const caminho = checkRow(row, scanned.get(row.seriesInstanceUid), places, findings)
    if (caminho) caminhos.push({ seriesInstanceUid: row.seriesInstanceUid, caminhoRelativo: caminho })
  }
  const { erros, avisos } = findings
  return { erros, avisos, caminhos, podeGravar: erros.length === 0 }
}

function checkRequest(
  { pasta, destino, series: rows }: DicomBidsRequest,
  confirmed: RequestedSeries[],
  series: SourcedSeries[],
  findings: Findings,
): void {
  // A destination inside the source blocks writing, while a source inside the destination only
  // warns.
  if (isPathInside(destino, pasta)) {
    findings.erro('destino-dentro-da-origem', t('dicombids.erro.destino_dentro_da_origem'))
  } else if (isPathInside(pasta, destino)) {
    findings.aviso('origem-no-destino', t('dicombids.aviso.origem_no_destino'))
  }
  if (series.some(({ truncated }) => truncated)) {
    findings.erro('varredura-incompleta', t('dicombids.erro.varredura_incompleta', { teto: MAX_ARQUIVOS }))
  }
  if (!confirmed.length) findings.erro('nenhuma-confirmada', t('dicombids.erro.nenhuma_confirmada'))
  // Each repeat after the first is an error of its own: a uid confirmed three times gives two.
  const seen = new Set<string>()
  for (const { seriesInstanceUid: uid } of confirmed) {
    if (seen.has(uid)) {
      findings.erro('serie-repetida', t('dicombids.erro.serie_repetida', { uid: uid || '—' }), uid)
    }
    seen.add(uid)
  }
  const n = rows.length - confirmed.length
  if (n > 0) findings.aviso('nao-confirmada', t('dicombids.aviso.nao_confirmadas', { n }))
}

/** Looks for patients in what people typed and the dataset will show. */
async function checkIdentifiers(
  { nomeDoConjunto, autores = [] }: DicomBidsRequest,
  confirmed: RequestedSeries[],
  series: SourcedSeries[],
  findings: Findings,
): Promise<void> {
  const identifiers = new SourceIdentifiers(series)
  const recogniser = await Recogniser.of(series)
  // The argument names the place where the identifier was found, such as autores[1] or sub-01, and
  // goes into the message.
  const found = (campo: string) =>
    findings.erro('identificador-do-paciente', t('dicombids.erro.identificador_no_nome', { campo }))

  if (identifiers.areIn(nomeDoConjunto)) found('nomeDoConjunto')
  for (const [i, author] of autores.entries()) if (identifiers.areIn(author)) found(`autores[${i}]`)
  // Made at random, and so they can hold a short number that is somebody's id.
  const pseudonyms = new Set(
    Object.values(readMap().estudos).flatMap(({ participantes }) =>
      Object.values(participantes).map(({ pseudonimo }) => comparavel(pseudonimo)),
    ),
  )
  for (const { sub, ses = '', sufixo, entidades } of confirmed) {
    // A label that equals a known pseudonym, as comparavel sees it, skips this test; ses has no
    // such exemption.
    if (!pseudonyms.has(comparavel(sub)) && identifiers.areInLabel(sub)) found(`sub-${sub}`)
    if (identifiers.areInLabel(ses)) found(`ses-${ses}`)
    // Entity labels are free text, so they also go through the recogniser's search for numbers.
    for (const [key, label] of Object.entries(entidades)) {
      if (identifiers.areIn(label) || recogniser.haveNumberIn(label)) found(`${key}-${label}`)
    }
    if (identifiers.areIn(sufixo)) found(sufixo)
  }
  // One string for each row, with blanks keeping neighbouring labels apart: sub 01, no session,
  // task rest and suffix bold give "01  rest bold", where the empty session leaves a second blank.
  const rotulos = confirmed.map(({ sub, ses = '', sufixo, entidades }) =>
    [sub, ses, ...Object.values(entidades), sufixo].join(' '),
  )
  for (const { padrao, campo, trecho } of await varrerSaida({ nome: nomeDoConjunto, autores, rotulos })) {
    findings.erro('padrao-identificador', t('dicombids.erro.padrao_identificador', { padrao, campo, trecho }))
  }
}

/** Answers the path of the series' volume in the dataset, when it has one. */
function checkRow(
  row: RequestedSeries,
  series: SourcedSeries | undefined,
  places: Places,
  findings: Findings,
): string | null {
  // The early returns are for rows that cannot have a path: no series, no instances, no single
  // person or an unknown datatype. Later problems are gathered without stopping, so that one check
  // shows as many as it can.
  const { seriesInstanceUid: uid, sub, ses, datatipo, sufixo } = row
  if (!series) {
    findings.erro('serie-ausente', t('dicombids.erro.serie_ausente', { uid: uid || '—' }), uid)
    return null
  }
  // Errors name the series by rotuloDaSerie, unlike the warnings below, which use the file name.
  const erro = (regra: string, frase: string) =>
    findings.erro(regra, `${rotuloDaSerie(series)}: ${frase}`, uid)
  if (!series.instances.length) {
    erro('serie-vazia', t('dicombids.erro.serie_vazia'))
    return null
  }
  if (!personIn(series)) {
    erro('serie-de-duas-pessoas', t('dicombids.erro.serie_de_duas_pessoas'))
    return null
  }
  if (!isDatatype(datatipo)) {
    erro('datatipo-invalido', t('dicombids.erro.datatipo_invalido', { datatipo: datatipo || '—' }))
    return null
  }
  // The row's own sub and ses come last and so win over entities of the same name. An empty ses
  // adds no key.
  const entidades = { ...row.entidades, sub, ...(ses && { ses }) }
  const path = caminhoRelativo({ entidades, sufixo, extensao: EXTENSAO_VOLUME }, datatipo)
  // Warnings go into the dataset's README, which must not show the scanner's description.
  const name = path.ok ? basename(path.data, EXTENSAO_VOLUME) : `sub-${sub}`
  const aviso = (regra: string, frase: string) => findings.aviso(regra, `${name}: ${frase}`, uid)

  if (series.source.showsText) aviso('texto-na-imagem', t('dicombids.aviso.texto_na_imagem'))
  if (!DATATIPOS_CONFERIDOS.includes(datatipo)) {
    aviso('campos-da-modalidade', t('dicombids.aviso.campos_da_modalidade', { datatipo }))
  }
  // A suffix outside the list only warns, and an empty one is not looked up here.
  const known = SUFIXOS_POR_DATATIPO[datatipo]
  if (sufixo && !known.includes(sufixo)) {
    const values = { sufixo, datatipo, conhecidos: known.join(', ') }
    aviso('sufixo-fora-da-lista', t('dicombids.aviso.sufixo_fora_da_lista', values))
  }
  for (const entidade of Object.keys(row.entidades)) {
    if (ORDEM_ENTIDADES.includes(entidade)) continue
    erro('entidade-desconhecida', t('dicombids.erro.entidade_desconhecida', { entidade }))
  }
  const entidade = ENTIDADE_OBRIGATORIA[datatipo]
  if (entidade && !row.entidades[entidade]) {
    erro('entidade-obrigatoria', t('dicombids.erro.entidade_obrigatoria', { entidade, datatipo }))
  }
  // Left until now so that the findings on suffix and entities are reported even when no name can
  // be built. Places is asked only about valid paths.
  if (!path.ok) {
    erro('nome-invalido', path.error)
    return null
  }
  // The answer is what is in the way, either the whole path or another spelling of its first
  // folder, and null when the path is free.
  const taken = places.take(path.data, uid)
  if (taken) erro('caminho-repetido', t('dicombids.erro.caminho_repetido', { caminho: taken }))
  const total = series.instances.length
  // Counts the instances that are not supported: 3 among 120 give one warning with n 3 and total
  // 120, not three warnings.
  const n = series.instances.filter(({ supported }) => !supported).length
  if (n > 0) aviso('instancias-nao-nativas', t('dicombids.aviso.instancias_nao_nativas', { n, total }))
  const sintaxe = compressionOf(series)
  if (sintaxe) aviso('transcodificacao', t('dicombids.aviso.transcodificacao', { sintaxe }))
  return path.data
}

/**
 * Who has which path. BIDS allows no two names that differ in letter case only, because many disks take them for one:
 * there, sub-a would end up among the files of sub-A.
 */
class Places {
  /**
   * Both maps are keyed in lower case and the first comer stays: owners holds the uid that took a
   * path, folders the first spelling of a top folder.
   */
  private readonly owners = new Map<string, string>()
  private readonly folders = new Map<string, string>()

  /** The path that is taken already, if there is one. */
  take(path: string, uid: string): string | null {
    // Asking again with the same uid is no conflict. If one series takes sub-A/anat/x.nii.gz and
    // another asks for sub-a/anat/y.nii.gz, the paths differ but the folder key sub-a already
    // holds sub-A, so sub-A is answered.
    const key = path.toLowerCase()
    const owner = this.owners.get(key) ?? uid
    this.owners.set(key, owner)
    if (owner !== uid) return path
    const folder = path.split('/')[0]!
    const spelling = this.folders.get(folder.toLowerCase()) ?? folder
    this.folders.set(folder.toLowerCase(), spelling)
    return spelling === folder ? null : spelling
  }
}
