import { basename, dirname, extname } from 'node:path'
import type { DicomSeries } from '../../../shared/imaging'
import { type IpcResult, messageOf } from '../../../shared/result'
import { envelope, fileReasonOf, idiomaAtual, log, Refusal, t } from '../../app'
import { collectBeside, collectFromDir, type DicomCandidate, type ScanLimits } from './candidates'
import { statusOf, withFile } from './files'
import { dataSetOfFrame } from './functional-groups'
import { type DicomHeader, ProbeMemory, readHeader } from './header'
import { sanitizePath } from './path'
import { cacheGet, cacheSet, signatureOf } from './scan-cache'
import { compareRecords, compareSeries, type DicomScanRecord, toInstanceRecord, toSeries } from './series'
import { type DicomPerson, SeriesSource, type WantedText } from './source'

/** Enough that the threads that read never wait for more work. */
const SCAN_CONCURRENCY = 16

/** Names of files that may be DICOM without the mark that others begin with. */
const HEADERLESS_EXTENSIONS = new Set(['', '.dcm', '.dic', '.dicom', '.ima', '.img0', '.dcm30'])

/**
 * The series in a folder, or in a file and those beside it. Only headers are read, and of a folder only as much as
 * people look through, unless `limits` allow more.
 */
export function scanDicom(pathOrDir: string, limits?: ScanLimits): Promise<IpcResult<DicomSeries[]>> {
  return answerOf(pathOrDir, () => scan(sanitizePath(pathOrDir), limits))
}

export type SourcedSeries = DicomSeries & { source: SeriesSource }

/** The same with what the files say of their source, of which `wanted` chooses the texts. */
export function scanDicomSource(
  pathOrDir: string,
  limits: ScanLimits,
  wanted: WantedText,
): Promise<IpcResult<SourcedSeries[]>> {
  return answerOf(
    pathOrDir,
    async () => (await scan(sanitizePath(pathOrDir), limits, wanted)) as SourcedSeries[],
  )
}

/** Whose images some files hold; those that aren't DICOM tell nobody. */
export async function peopleInDicom(paths: string[]): Promise<DicomPerson[]> {
  const source = new SeriesSource(() => false)
  await mapLimited(paths, async (filePath, _, memory) => {
    const status = await statusOf(filePath).catch(() => null)
    const header = status && (await parseCandidateHeader({ filePath, size: status.size }, memory))
    if (header) await source.add(header.dataSet)
  })
  return source.people
}

function answerOf<T>(pathOrDir: string, work: () => Promise<T>): Promise<IpcResult<T>> {
  return envelope(work, (error) => {
    const values = { pasta: basename(pathOrDir), detalhe: fileReasonOf(error) }
    return new Refusal('LEITURA_FALHOU', t('erro.dicom.listagem_falhou', values))
  })
}

async function scan(path: string, limits?: ScanLimits, wanted?: WantedText): Promise<DicomSeries[]> {
  const isFolder = await checkIsFolder(path)
  const folder = isFolder ? path : dirname(path)
  const { files, truncated } = await (isFolder ? collectFromDir(path, limits) : collectBeside(path))
  if (!files.length) throw new Refusal('SEM_DICOM', t('erro.dicom.nenhum_arquivo'))

  // What a file doesn't say becomes a text in the language in use, by which others know it for missing.
  const language = idiomaAtual()
  const key = `${language}:${isFolder ? 'dir' : 'arquivo'}:${wanted ? 'source:' : ''}${folder}`
  const signature = `${signatureOf(files)}${truncated ? '+' : ''}`
  const known = cacheGet(key, signature)
  if (known) return known

  const series = await readSeries(files, wanted)
  if (!series.length) throw new Refusal('SEM_DICOM', t('erro.dicom.nenhuma_imagem_valida'))
  if (idiomaAtual() !== language) return scan(path, limits, wanted)
  if (truncated) {
    log.warn(`[dicom] a pasta tem mais arquivos que os ${files.length} de uma varredura:`, folder)
    for (const one of series) one.truncated = true
  }
  cacheSet(key, signature, series)
  const images = series.reduce((sum, { instances }) => sum + instances.length, 0)
  log.info(`[dicom] varredura concluída: ${series.length} série(s) e ${images} instância(s) em ${folder}`)
  return series
}

async function checkIsFolder(path: string): Promise<boolean> {
  const status = await statusOf(path).catch((error) => {
    const values = { arquivo: basename(path), detalhe: fileReasonOf(error) }
    throw new Refusal('ACESSO_NEGADO', t('erro.dicom.acesso_falhou', values))
  })
  if (!status.isDirectory() && !status.isFile()) {
    throw new Refusal('TIPO_INVALIDO', t('erro.dicom.tipo_invalido'))
  }
  return status.isDirectory()
}

/** Keeps of each file only what the answer needs, and of a series what its first file says. */
async function readSeries(files: DicomCandidate[], wanted?: WantedText): Promise<DicomSeries[]> {
  const records: (DicomScanRecord | null)[] = files.map(() => null)
  const firsts = new Map<string, { index: number; series: DicomSeries }>()
  const sources = new Map<string, SeriesSource>()
  await mapLimited(files, async (file, index, memory) => {
    const header = await parseCandidateHeader(file, memory)
    const record = header && toInstanceRecord(header, file.filePath)
    if (!record) return
    records[index] = record
    if (wanted) {
      const source = sources.get(record.seriesUid) ?? new SeriesSource(wanted)
      sources.set(record.seriesUid, source)
      await source.add(header.dataSet)
    }
    const first = firsts.get(record.seriesUid)
    // Files end in any order.
    if (first && first.index < index) return
    firsts.set(record.seriesUid, { index, series: toSeries(header, record.seriesUid) })
  })
  const groups = new Map<string, DicomScanRecord[]>()
  for (const record of records) {
    if (!record) continue
    const group = groups.get(record.seriesUid)
    if (group) group.push(record)
    else groups.set(record.seriesUid, [record])
  }
  return [...groups]
    .map(([seriesUid, group]) => {
      const { series } = firsts.get(seriesUid)!
      series.instances = group.sort(compareRecords).map((record) => record.instance)
      const count = String(group.length)
      series.tags.push({ tag: 'x00201209', name: t('dicom.meta.tag.instancias'), value: count })
      return wanted ? Object.assign(series, { source: sources.get(seriesUid)! }) : series
    })
    .sort(compareSeries)
}

async function mapLimited<T>(
  items: T[],
  work: (item: T, index: number, memory: ProbeMemory) => Promise<void>,
): Promise<void> {
  const queue = items.entries()
  const workOff = async () => {
    const memory = new ProbeMemory()
    for (const [index, item] of queue) await work(item, index, memory)
  }
  await Promise.all(Array.from({ length: SCAN_CONCURRENCY }, workOff))
}

/** Null for what isn't DICOM or can't be read. */
async function parseCandidateHeader(
  { filePath, size }: Pick<DicomCandidate, 'filePath' | 'size'>,
  memory: ProbeMemory,
): Promise<DicomHeader | null> {
  const headerless = HEADERLESS_EXTENSIONS.has(extname(filePath).toLowerCase())
  try {
    return await withFile(filePath, size, async (file) => {
      const header = await readHeader(file, headerless, memory)
      return header && { ...header, dataSet: await dataSetOfFrame(header.dataSet, 0) }
    })
  } catch (error) {
    log.warn('[dicom] arquivo ignorado na varredura:', filePath, messageOf(error))
    return null
  }
}
