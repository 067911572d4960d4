import { open } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import type { SignalRecording } from '../../../shared/signals'
import { fileReasonOf, log, Refusal, readAt, safeResolve, t } from '../../app'
import { type FileState, isUsable, statFile } from '../files'
import { type H5FileImpl, HDF5_SIGNATURE } from '../hdf5'
import { withHdf5 } from '../open-files'
import type { SignalSource } from '../source'
import { buildChannel, readMeasurementList, readProbe } from './channels'
import { readClock } from './clock'
import { Fields } from './fields'
import { describeSeries, readSeries } from './series'
import { readMarkers } from './stimuli'

/** The path of an fNIRS recording that this reader is for; null for any other file. */
export async function resolveSnirf(asked: string): Promise<string | null> {
  const path = safeResolve(asked)
  if (!path) return null
  // What is wrong with a file of that name is ours to say.
  if (extname(path).toLowerCase() === '.snirf') return path
  if (!(await isHdf5(path))) return null
  const groups = await statFile(path)
    .then((state) => withHdf5(state, (file) => new Fields(file).groups('/', 'nirs')))
    .catch(() => [])
  return groups.length > 0 ? path : null
}

async function isHdf5(path: string): Promise<boolean> {
  if (!(await isUsable(path))) return false
  const file = await open(path).catch(() => null)
  if (!file) return false
  try {
    return HDF5_SIGNATURE.equals(await readAt(file, 0, Buffer.alloc(HDF5_SIGNATURE.length)))
  } catch {
    return false
  } finally {
    await file.close()
  }
}

export async function parseSnirf(path: string): Promise<SignalSource> {
  const file = await statFile(path)
  return withHdf5(file, (h5) => buildSource(file, h5)).catch((error) => {
    if (error instanceof Refusal && error.code !== 'hdf5-open-failed') throw error
    const values = { arquivo: basename(path), detalhe: fileReasonOf(error) }
    throw new Refusal('not-snirf', t('erro.sinal.snirf_ilegivel', values))
  })
}

async function buildSource(file: FileState, h5: H5FileImpl): Promise<SignalSource> {
  const fields = new Fields(h5)
  const arquivo = basename(file.path)
  const nirs = await firstGroup(fields, '/', 'nirs', () => {
    throw new Refusal('not-snirf', t('erro.sinal.snirf_sem_grupo_nirs', { arquivo }))
  })
  const data = await firstGroup(fields, nirs, 'data', () => {
    throw new Refusal('snirf-no-data', t('erro.sinal.snirf_sem_bloco_dados', { grupo: nirs }))
  })
  const tags = await readTags(fields, nirs)
  const toSeconds = factorOf(SECONDS, tags.get('TimeUnit'), 1)
  const entries = await readMeasurementList(fields, data)
  const series = await describeSeries(h5, data, entries.length)
  const clock = await readClock(fields, data, series.samples, toSeconds)
  const samplingRate = 1 / clock.seconds
  const probe = await readProbe(fields, nirs, factorOf(MILLIMETRES, tags.get('LengthUnit'), 1))
  const channels = entries.map((entry, index) => buildChannel(entry, index, probe, samplingRate))
  const recording: SignalRecording = {
    filePath: file.path,
    format: 'snirf',
    patient: tags.get('SubjectID') ?? '',
    recording: await describeRecording(fields, tags, data),
    startDateTime: buildStartDateTime(tags),
    durationSeconds: series.samples / samplingRate,
    channels: channels.map(({ scale: _, ...channel }) => channel),
    annotations: await readMarkers(fields, nirs, clock),
    sampleCountPerChannel: channels.map(() => series.samples),
  }
  return {
    recording,
    files: [file],
    read: (plans) => withHdf5(file, (h5) => readSeries(h5, series, channels, plans)),
  }
}

/** The path of the first; the others, which few files have, are not shown. */
async function firstGroup(
  fields: Fields,
  parent: string,
  prefix: 'nirs' | 'data',
  refuse: () => never,
): Promise<string> {
  const [first, ...others] = await fields.groups(parent, prefix)
  if (!first) return refuse()
  const path = `${parent === '/' ? '' : parent}/${first}`
  if (others.length > 0) log.warn(`[snirf] ${others.length + 1} grupos "${prefix}"; só ${path} é mostrado.`)
  return path
}

async function readTags(fields: Fields, nirs: string): Promise<Map<string, string>> {
  const tags = new Map<string, string>()
  for (const name of await fields.file.list(`${nirs}/metaDataTags`)) {
    const text = await fields.firstText(`${nirs}/metaDataTags/${name}`)
    if (text) tags.set(name, text)
  }
  return tags
}

const MILLIMETRES = new Map([
  ['m', 1000],
  ['metro', 1000],
  ['meter', 1000],
  ['cm', 10],
  ['centimeter', 10],
  ['mm', 1],
  ['millimeter', 1],
  ['um', 0.001],
  ['µm', 0.001],
])
const SECONDS = new Map([
  ['s', 1],
  ['second', 1],
  ['ms', 0.001],
  ['millisecond', 0.001],
  ['us', 0.000001],
  ['µs', 0.000001],
  ['min', 60],
  ['minute', 60],
])

function factorOf(factors: Map<string, number>, unit: string | undefined, otherwise: number): number {
  if (!unit) return otherwise
  const factor = factors.get(unit.toLowerCase())
  if (factor === undefined) log.warn(`[snirf] unidade "${unit}" desconhecida; valores lidos como estão.`)
  return factor ?? otherwise
}

async function describeRecording(fields: Fields, tags: Map<string, string>, data: string): Promise<string> {
  const format = `fNIRS · SNIRF ${await fields.firstText('/formatVersion')}`.trimEnd()
  const task = tags.get('TaskName') ?? tags.get('ExperimentName')
  return [format, task, data].filter(Boolean).join(' · ')
}

function buildStartDateTime(tags: Map<string, string>): string | null {
  const date = tags.get('MeasurementDate') ?? ''
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) return null
  const [, clock, seconds = ':00'] = /^(\d{2}:\d{2})(:\d{2})?/.exec(tags.get('MeasurementTime') ?? '') ?? []
  return `${date}T${clock ? clock + seconds : '00:00:00'}`
}
