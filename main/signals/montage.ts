import {
  type DisplayFilters,
  type MontageLine,
  type SignalMontage,
  type SignalWindow,
  type SignalWindowRequest,
  samplesWithin,
  type WeighedChannel,
} from '../../shared/signals'
import { pause, Refusal, t } from '../app'
import { MinMaxDecimator } from './decimator'
import { fastGain, filterTogether, reused, type Stretch, trendEnd, trendGain } from './filters'
import { MeanDecimator, SharedRun } from './means'
import type { SignalSource } from './source'
import { chooseSpan, type Span } from './window'

/** So far around a page a low-pass and a notch reach: what lies further away changes it by less than a thousandth. */
const REACH_SECONDS = 0.5
/** A high-pass reaches the further the lower its corner is: beyond this, less than three thousandths are left. */
const trendReach = (corner: number) => 3 / (0.75 * corner + 0.05)
/** For each period of the fastest trend. Of a rhythm as fast as the means, half a hundredth stays in them. */
const MEANS_PER_PERIOD = 100
/** Fewer samples stay as they are. */
const SHORTEST = 16
/** 64 MB. */
const SAMPLES_AT_ONCE = 16_000_000

/** What is read for some lines of a montage; for the next ones it is written over. */
interface Memory {
  samples: Float32Array
}

// Of the last page: for a new one the system would take as long as for filtering a third of it.
let spare: Float32Array | null = null
/** 16 MB. */
const MOST_SPARE = 4_000_000

/**
 * The lines of a montage as they are in that stretch of the whole filtered recording: differences and filters work on
 * every sample, and what is drawn is thinned afterwards.
 */
export async function readMontage(
  source: SignalSource,
  request: SignalWindowRequest,
  montage: SignalMontage,
): Promise<SignalWindow> {
  const memory: Memory = { samples: spare ?? new Float32Array() }
  // Another page may be asked for meanwhile.
  spare = null
  try {
    return await readInto(memory, source, request, montage)
  } finally {
    if (memory.samples.length <= MOST_SPARE) spare = memory.samples
  }
}

async function readInto(
  memory: Memory,
  source: SignalSource,
  request: SignalWindowRequest,
  { lines, average, filters }: SignalMontage,
): Promise<SignalWindow> {
  const { recording } = source
  const isKnown = ({ index }: { index: number }) => index < recording.channels.length
  if (lines.length === 0 || ![...lines, ...average].every(isKnown)) {
    throw new Refusal('no-channels', t('erro.sinal.nenhum_canal_selecionado'))
  }
  const span = chooseSpan(recording, request)
  const { passaAlta } = filters
  const views: View[] = [{ span: widened(span, hasFast(filters) ? REACH_SECONDS : 0), means: Infinity }]
  if (passaAlta !== null) {
    const means = MEANS_PER_PERIOD * trendEnd(passaAlta)
    views.push({ span: widened(span, trendReach(passaAlta)), means })
  }
  const readLines = await lineReader(source, average, views, memory)

  const pages: Pick<SignalWindow['channels'][number], 'data' | 'min' | 'max'>[] = []
  for (const batch of inBatches(lines, channelsAtOnce(source, span) / 2)) {
    const read = (await readLines(batch)).map(([samples, trend], i): Line => {
      const isFiltered = batch[i]!.isFiltered && samples!.data.length >= SHORTEST
      return { isFiltered, samples: samples!, trend }
    })
    for (const pair of pairsOf(read)) {
      const filtered = pair[0]!.isFiltered ? filterPair(pair, filters) : pair.map(({ samples }) => samples)
      for (const stretch of filtered) pages.push(pageOf(stretch, span, request.maxPoints))
      await pause.ifDue()
    }
  }
  return {
    ...span,
    channels: lines.map(({ index }, i) => ({
      index,
      label: recording.channels[index]!.label,
      ...pages[i]!,
    })),
    samplingRate: Math.max(...pages.map(({ data }) => data.length)) / span.durationSeconds,
  }
}

interface Line {
  isFiltered: boolean
  samples: Stretch
  /** Where there is a high-pass: the means from which it knows what is slow. */
  trend: Stretch | undefined
}

function hasFast({ passaBaixa, notch }: DisplayFilters): boolean {
  return passaBaixa !== null || notch !== null
}

function widened({ startSeconds, durationSeconds }: Span, by: number): Span {
  return { startSeconds: startSeconds - by, durationSeconds: durationSeconds + 2 * by }
}

/** Two of one length and rate are filtered at the price of one. */
function* pairsOf(lines: Line[]): Generator<Line[]> {
  const keyOf = ({ isFiltered, samples: { data, rate } }: Line) => `${isFiltered} ${data.length} ${rate}`
  for (let i = 0; i < lines.length; ) {
    const next = lines[i + 1]
    const pair = lines.slice(i, next && keyOf(next) === keyOf(lines[i]!) ? i + 2 : i + 1)
    yield pair
    i += pair.length
  }
}

function filterPair(pair: Line[], filters: DisplayFilters): Stretch[] {
  let stretches = pair.map(({ samples }) => samples)
  if (filters.passaAlta !== null) {
    const trends = pair.map(({ trend }) => trend!)
    const slow = filterTogether(trends, trendGain(filters.passaAlta), trendReach(filters.passaAlta))
    stretches = stretches.map((stretch, i) => withoutTrend(stretch, slow[i]!, i))
  }
  return hasFast(filters) ? filterTogether(stretches, fastGain(filters), REACH_SECONDS) : stretches
}

/** Between the means lies a straight line. */
function withoutTrend({ data, ...place }: Stretch, trend: Stretch, line: number): Stretch {
  const out = reused(`without trend ${line}`, data.length)
  const step = trend.rate / place.rate
  const first = (place.start - trend.start) * trend.rate
  const means = trend.data
  const last = means.length - 1
  for (let i = 0; i < data.length; i++) {
    const at = Math.min(last, Math.max(0, first + i * step))
    const before = at | 0
    const value = means[before]!
    const next = before < last ? means[before + 1]! : value
    out[i] = data[i]! - value - (at - before) * (next - value)
  }
  return { ...place, data: out }
}

function pageOf({ data, rate, start }: Stretch, { startSeconds, durationSeconds }: Span, maxPoints: number) {
  const { first, end } = samplesWithin(rate, startSeconds, durationSeconds)
  const before = Math.round(start * rate)
  const page = data.subarray(Math.max(0, first - before), Math.max(0, end - before))
  const decimator = new MinMaxDecimator(page.length, maxPoints, 'kept')
  decimator.pushRun(page)
  return decimator.finish()
}

/** A stretch of time in which channels are read: every sample, or means of so many a second or a few more. */
interface View {
  span: Span
  means: number
}

/** Reads the lines of a montage, each in all views. */
async function lineReader(source: SignalSource, average: WeighedChannel[], views: View[], memory: Memory) {
  const read = (indices: number[]) => readChannels(source, [...new Set(indices)], views, memory)
  const common = await averageOf(source, average, views, read)
  return async (lines: MontageLine[]): Promise<Stretch[][]> => {
    const others = lines.flatMap(({ less }) => (less && less.index !== 'average' ? less.index : []))
    const channels = await read([...lines.map(({ index }) => index), ...others])
    return lines.map(({ index, less }) =>
      channels.get(index)!.map((own, view) => {
        if (!less) return own
        if (less.index === 'average') {
          const all = common[view]
          return all ? difference(own, all, less.times, own) : own
        }
        const other = channels.get(less.index)![view]!
        return difference(own, other, less.times, other.rate > own.rate ? other : own)
      }),
    )
  }
}

/** Each channel in all views. The file is read once. */
async function readChannels(
  source: SignalSource,
  indices: number[],
  views: View[],
  memory: Memory,
): Promise<Map<number, Stretch[]>> {
  const { channels, sampleCountPerChannel } = source.recording
  let length = 0
  const places = indices.map((index) => {
    const { type, samplingRate } = channels[index]!
    const available = type === 'ANNOT' ? 0 : sampleCountPerChannel[index]!
    return views.map(({ span, means }) => {
      const block = Math.max(1, Math.floor(samplingRate / means))
      const { first, end } = samplesWithin(samplingRate, span.startSeconds, span.durationSeconds)
      // Blocks begin at the same samples on every page.
      const wanted = { first: Math.floor(first / block), end: Math.ceil(end / block) }
      const start = Math.min(Math.max(0, wanted.first * block), available)
      const count = Math.max(0, Math.min(wanted.end * block, available) - start)
      const at = length
      length += Math.ceil(count / block)
      return { start, count, block, wanted, at, end: length }
    })
  })
  if (memory.samples.length < length) memory.samples = new Float32Array(length)
  const plans = indices.map((index, i) => {
    const { label, samplingRate } = channels[index]!
    const parts = places[i]!.map((place) => {
      return {
        ...place,
        decimator: new MeanDecimator(memory.samples.subarray(place.at, place.end), place.block),
      }
    })
    const decimator = new SharedRun(parts)
    return {
      index,
      label,
      startSample: decimator.start,
      count: decimator.count,
      decimator,
      parts,
      samplingRate,
    }
  })
  await source.read(plans)
  return new Map(
    plans.map(({ index, parts, samplingRate }) => [
      index,
      parts.map(({ decimator, start, block, wanted }) => ({
        data: decimator.finish(),
        rate: samplingRate / block,
        start: (start + (block - 1) / 2) / samplingRate,
        missing: Math.max(0, -wanted.first),
        wanted: wanted.end - wanted.first,
      })),
    ]),
  )
}

/** For each view; null where there is none. */
async function averageOf(
  source: SignalSource,
  average: WeighedChannel[],
  views: View[],
  read: (indices: number[]) => Promise<Map<number, Stretch[]>>,
): Promise<(Stretch | null)[]> {
  const rateOf = ({ index }: WeighedChannel) => source.recording.channels[index]!.samplingRate
  const sums = views.map(() => ({ like: null as Stretch | null, sum: new Float64Array(), count: 0 }))
  // The fastest comes first, and its samples are those of the average.
  for (const batch of inBatches(
    average.toSorted((a, b) => rateOf(b) - rateOf(a)),
    channelsAtOnce(source, views[0]!.span),
  )) {
    const channels = await read(batch.map(({ index }) => index))
    for (const { index, times } of batch) {
      channels.get(index)!.forEach((stretch, view) => {
        const own = sums[view]!
        if (stretch.data.length === 0) return
        if (!own.like) own.sum = new Float64Array(stretch.data.length)
        own.like ??= stretch
        add(alongside(stretch, own.like), times, own.sum)
        own.count++
      })
    }
  }
  return sums.map(({ like, sum, count }) => {
    return like && { ...like, data: Float32Array.from(sum, (value) => value / count) }
  })
}

function add(values: Float32Array, times: number, sum: Float64Array) {
  for (let i = 0; i < sum.length; i++) sum[i]! += times * values[i]!
}

function difference(own: Stretch, other: Stretch, times: number, like: Stretch): Stretch {
  const from = alongside(own, like)
  const off = alongside(other, like)
  const data = new Float32Array(like.data.length)
  for (let i = 0; i < data.length; i++) data[i] = from[i]! - times * off[i]!
  return { ...like, data }
}

/** The values that a stretch had at the moments of another one's: the nearest earlier ones. */
function alongside({ data, rate, start }: Stretch, like: Stretch): Float32Array {
  if (rate === like.rate && start === like.start && data.length === like.data.length) return data
  const first = (like.start - start) * rate + 1e-6
  const step = rate / like.rate
  return Float32Array.from(
    like.data,
    (_, i) => data[Math.min(data.length - 1, Math.max(0, Math.floor(first + i * step)))] ?? 0,
  )
}

function channelsAtOnce({ recording }: SignalSource, { durationSeconds }: Span): number {
  const fastest = Math.max(...recording.channels.map(({ samplingRate }) => samplingRate))
  return SAMPLES_AT_ONCE / (fastest * durationSeconds)
}

function* inBatches<T>(items: T[], size: number): Generator<T[]> {
  const step = Math.max(1, Math.floor(size))
  for (let i = 0; i < items.length; i += step) yield items.slice(i, i + step)
}
