/*
 * Describes two datasets, one with a single file of 1 GB and one with 2,000 files of 50 kB, and
 * serves them over HTTP. The descriptions are exported so that the benchmark asks for just what
 * the server process publishes.
 */
import { startStandIn } from '../e2e/stand-in'
import { publishedFiles } from '../e2e/stand-in/openneuro'

const versions = (files: Record<string, number>) => [{ tag: '1.0.0', created: '2024-01-01T00:00:00Z', files }]
/**
 * The index goes round 100 folders, 20 files in each, and keeps every path distinct.
 */
const small = Array.from({ length: 2000 }, (_, i) => [`sub-${i % 100}/file-${i}.tsv`, 50_000])

export const LARGE = { id: 'ds000001', versions: versions({ 'large.bin': 1_000_000_000 }) }
export const SMALL = { id: 'ds000002', versions: versions(Object.fromEntries(small)) }

/** Each small file comes as late as over a real network. */
export async function serve(): Promise<string> {
  const standIn = await startStandIn()
  standIn.publish(LARGE, SMALL)
  for (const { address, content } of publishedFiles(SMALL)) standIn.answer(address, { content, delayMs: 20 })
  return standIn.address
}
