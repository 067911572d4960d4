import { basename, join } from 'node:path'
import { Refusal, readRegularFile, t } from '../app'
import { exists } from './files'

export const PARTICIPANTS = 'participants.tsv'
const ID_COLUMN = 'participant_id'

/**
 * The participants table with a row for each subject. People add columns to it for years, so what it holds stays as it
 * is, byte by byte, and new rows come below.
 */
export async function tabelaMescladaDeParticipantes(path: string, labels: string[]): Promise<Uint8Array> {
  const unreadable = () =>
    new Refusal('EPARTICIPANTS', t('erro.dicombids.participantes_ilegivel', { arquivo: basename(path) }))
  const ids = labels.map((label) => `sub-${label}`)
  const before = await readRegularFile(path).catch(async () => {
    if (await exists(path)) throw unreadable()
    return Buffer.alloc(0)
  })
  // One character for each byte, whatever the encoding: the ids are plain letters.
  const text = before.toString('latin1')
  if (!text.trim()) return Buffer.from([ID_COLUMN, ...ids, ''].join('\n'))

  const lines = text.replace(/^\xef\xbb\xbf/, '').split(/\r\n|\n|\r/)
  const [header, ...rows] = lines.filter((line) => line.trim()).map((line) => line.split('\t'))
  if (header![0]!.trim() !== ID_COLUMN) throw unreadable()
  const known = new Set(rows.map((cells) => cells[0]!.trim()))
  const newIds = ids.filter((id) => !known.has(id))
  if (!newIds.length) return before

  const lineEnd = /\r\n|\n|\r/.exec(text)?.[0] ?? '\n'
  const added = newIds.map((id) => [id, ...header!.slice(1).map(() => 'n/a')].join('\t') + lineEnd)
  const gap = /[\r\n]$/.test(text) ? '' : lineEnd
  return Buffer.concat([before, Buffer.from(gap + added.join(''))])
}

/** Whether a dataset has images or a row of a subject. Who was taken out of it leaves the label free. */
export async function isParticipant(dataset: string, label: string): Promise<boolean> {
  const id = `sub-${label}`
  if (await exists(join(dataset, id))) return true
  const table = await readRegularFile(join(dataset, PARTICIPANTS)).catch(() => null)
  const lines = table?.toString('latin1').split(/\r\n|\n|\r/) ?? []
  return lines.some((line) => line.split('\t')[0]!.trim().toLowerCase() === id.toLowerCase())
}
