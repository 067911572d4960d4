import { pause, Refusal, t } from '../../app'
import type { H5DatasetImpl, H5FileImpl, H5Values } from '../hdf5'
import type { WindowPlan } from '../source'
import type { LightChannel } from './channels'

const BLOCK_BYTES = 4 * 1024 * 1024

/** The samples of all channels. */
export interface Series {
  path: string
  samples: number
  /** Columns are channels, as the format has it, or rows are. */
  rowsAre: 'samples' | 'channels'
}

export async function describeSeries(file: H5FileImpl, data: string, canais: number): Promise<Series> {
  const path = `${data}/dataTimeSeries`
  const dataset = await file.dataset(path)
  if (!dataset) throw new Refusal('snirf-no-series', t('erro.sinal.snirf_sem_series', { bloco: data }))
  const [rows, columns, ...others] = dataset.dims
  if (rows === undefined || columns === undefined || others.length > 0) {
    const values = { dimensoes: dataset.dims.length }
    throw new Refusal('snirf-bad-series', t('erro.sinal.snirf_series_dimensoes', values))
  }
  if (columns !== canais && rows !== canais) {
    const values = { linhas: rows, colunas: columns, canais }
    throw new Refusal('snirf-shape-mismatch', t('erro.sinal.snirf_dimensoes_incompativeis', values))
  }
  const rowsAre = columns === canais ? 'samples' : 'channels'
  const samples = rowsAre === 'samples' ? rows : columns
  if (samples === 0) throw new Refusal('empty-recording', t('erro.sinal.snirf_sem_amostras'))
  return { path, samples, rowsAre }
}

export async function readSeries(
  file: H5FileImpl,
  { path, rowsAre }: Series,
  channels: LightChannel[],
  plans: WindowPlan[],
): Promise<void> {
  const dataset = (await file.dataset(path))!
  if (rowsAre === 'samples') await readByRows(dataset, channels, plans)
  else await readByChannels(dataset, channels, plans)
}

/** All channels have one rate, so their windows are the same rows. */
async function readByRows(
  dataset: H5DatasetImpl,
  channels: LightChannel[],
  plans: WindowPlan[],
): Promise<void> {
  const { startSample, count } = plans[0]!
  const width = channels.length
  const rowsOfBlock = Math.max(1, Math.floor(BLOCK_BYTES / 8 / width))
  const run = new Float64Array(Math.min(count, rowsOfBlock))
  for (let done = 0; done < count; done += rowsOfBlock) {
    const rows = Math.min(rowsOfBlock, count - done)
    const block = numbersOf(await dataset.readRows(startSample + done, rows))
    for (const { index, decimator } of plans) {
      const values = run.subarray(0, rows)
      take(block, index, width, channels[index]!.scale, values)
      decimator.pushRun(values)
    }
  }
}

async function readByChannels(
  dataset: H5DatasetImpl,
  channels: LightChannel[],
  plans: WindowPlan[],
): Promise<void> {
  const values = new Float64Array(plans[0]!.count)
  for (const { index, startSample, decimator } of plans) {
    const row = numbersOf(await dataset.readRows(index, 1))
    take(row, startSample, 1, channels[index]!.scale, values)
    decimator.pushRun(values)
    await pause.ifDue()
  }
}

/** Fills `values` from the first one on, each so many further than the last. */
function take(stored: ArrayLike<number>, first: number, step: number, scale: number, values: Float64Array) {
  for (let i = 0, at = first; i < values.length; i++, at += step) values[i] = stored[at]! * scale
}

/** Without a copy, but for the kinds that are no plain numbers. */
function numbersOf(values: H5Values): ArrayLike<number> {
  const isPlain =
    !Array.isArray(values) && !(values instanceof BigInt64Array || values instanceof BigUint64Array)
  return isPlain ? values : Float64Array.from(values as string[], Number)
}
