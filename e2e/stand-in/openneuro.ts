/*
 * Answers GraphQL queries about made-up datasets from memory, and works out where each of their
 * files is fetched. answerQuery picks a handler in ANSWERS by the operation's name, the handler
 * builds a full record, and project cuts that down to the fields that readSelection finds in the
 * query's text. Handlers and project refuse by throwing, which answerQuery turns into a GraphQL
 * error. Listings and publishedFiles both take their addresses from addressOf, so a listed file is
 * found where it was published. Nothing is kept between calls: the datasets come in with each
 * query.
 */
import { createHash } from 'node:crypto'
import type { DatasetDescription } from '../../shared/openneuro'
import type { Content } from './reply'

export const QUERY_ADDRESS = 'https://openneuro.org/crn/graphql'

export interface MadeUpDataset {
  id: string
  /** null leaves the dataset without the record that most have. */
  description?: Partial<DatasetDescription> | null
  summary?: { modalities: string[]; subjects: string[]; sessions?: string[]; tasks?: string[] } | null
  downloads?: number
  /** Oldest first. */
  versions: MadeUpVersion[]
  /** The list of its versions is refused. */
  unlistable?: true
}

export interface MadeUpVersion {
  tag: string
  /** Like "2024-03-05T12:00:00.000Z". */
  created: string
  readme?: string
  /** By path, like "sub-01/anat/sub-01_T1w.nii.gz". */
  files: Record<string, Content>
  /** Folders whose listing is refused. */
  unlistable?: string[]
}

/** Every file of the dataset with the address at which it is fetched. */
export function publishedFiles({ id, versions }: MadeUpDataset): { address: string; content: Content }[] {
  return versions.flatMap(({ tag, files }) =>
    Object.entries(files).map(([path, content]) => ({ address: addressOf(id, tag, path), content })),
  )
}

/**
 * The hash covers the tag too, so the same path in two versions gets two addresses. Each part of
 * the path is encoded by itself, which keeps the slashes: "anat/a b.nii" becomes "anat/a%20b.nii".
 */
function addressOf(id: string, tag: string, path: string): string {
  const place = path.split('/').map(encodeURIComponent).join('/')
  return `https://s3.amazonaws.com/openneuro.org/${id}/${place}?versionId=${hashOf(`${id} ${tag} ${path}`)}`
}

export interface Query {
  query: string
  variables: Variables
}

/** Those of all queries; each has some of them. */
interface Variables {
  id: string
  datasetId: string
  tag: string
  tree: string | null
  first?: number
  after: string | null
  q: { keywords?: string[]; modality?: string; sortBy: string }
}

/** Answers the application's queries as the service does; a field that it doesn't know refuses the query. */
export function answerQuery(datasets: MadeUpDataset[], { query, variables }: Query): unknown {
  // A query without a name, or with one that ANSWERS lacks, ends in countParticipants.
  const operation = /^\s*query\s+(\w+)/.exec(query)?.[1] ?? ''
  try {
    const answer = (ANSWERS[operation] ?? countParticipants)(datasets, variables)
    // This has to stay within the try: project throws at unknown fields, and reading a lazy file
    // listing may throw as well.
    return { data: project(answer, readSelection(query)) }
  } catch (error) {
    return { errors: [{ message: (error as Error).message }], data: null }
  }
}

const ANSWERS: Record<string, (datasets: MadeUpDataset[], variables: Variables) => unknown> = {
  Search: (datasets, variables) => ({ advancedSearch: search(datasets, variables) }),
  Dataset: (datasets, { id }) => ({ dataset: datasetRecord(find(datasets, id)) }),
  Snapshots: (datasets, { id }) => {
    const dataset = find(datasets, id)
    // Only this list is refused; the other operations still answer for such a dataset.
    if (dataset.unlistable) throw new Error('The listing took too long.')
    return { dataset: { id, snapshots: dataset.versions.map((version) => versionRecord(dataset, version)) } }
  },
  Snapshot: (datasets, { datasetId, tag }) => {
    const dataset = find(datasets, datasetId)
    const version = dataset.versions.find((version) => version.tag === tag)
    // An unknown tag gives null, while an unknown dataset is an error thrown by find.
    return { snapshot: version ? versionRecord(dataset, version) : null }
  },
  Files: (datasets, { datasetId, tag, tree }) => {
    const version = find(datasets, datasetId).versions.find((version) => version.tag === tag)
    return { snapshot: version ? { files: entriesOf(datasetId, version, tree) } : null }
  },
  Probe: (datasets, { after }) => {
    // The cursor is base64 of JSON such as {"offset":2}, which yields the third dataset alone. An
    // offset past the end yields no edges.
    const { offset } = after ? JSON.parse(Buffer.from(after, 'base64').toString()) : { offset: 0 }
    return { datasets: { edges: datasets.slice(offset, offset + 1).map(({ id }) => ({ node: { id } })) } }
  },
}

function countParticipants(datasets: MadeUpDataset[]): unknown {
  // Labels are counted once over all datasets: "01" in two of them is one participant.
  return { participantCount: new Set(datasets.flatMap(({ summary }) => summary?.subjects ?? [])).size }
}

function find(datasets: MadeUpDataset[], id: string): MadeUpDataset {
  const dataset = datasets.find((dataset) => dataset.id === id)
  if (!dataset) throw new Error(`Dataset ${id} does not exist.`)
  return dataset
}

/**
 * Here the cursor is base64 of a bare offset, unlike Probe's. With 30 found and 25 a page, the
 * first answer has a next page and a cursor for 25; the second covers 25 to 50, holds five and has
 * none.
 */
function search(datasets: MadeUpDataset[], { q, first = 25, after }: Variables): unknown {
  // Keywords are split at blanks, so "motor cortex" asks for both words in any place. Without
  // words, every dataset passes.
  const words: string[] = (q.keywords ?? []).join(' ').toLowerCase().split(/\s+/).filter(Boolean)
  // filter makes a new array, so the sort below leaves the caller's order alone. The modality has
  // to come in lower case, as only the dataset's side is lowered.
  const found = datasets
    .filter(
      ({ summary }) => !q.modality || summary?.modalities.some((name) => name.toLowerCase() === q.modality),
    )
    .filter(({ id, description }) => {
      const text = `${id} ${JSON.stringify(description ?? {})}`.toLowerCase()
      return words.every((word) => text.includes(word))
    })
    .sort(ORDERS[q.sortBy] ?? (() => 0))
  const start = after ? Number(Buffer.from(after, 'base64').toString()) : 0
  const end = start + first
  return {
    edges: found.slice(start, end).map((dataset) => ({ node: datasetRecord(dataset) })),
    pageInfo: {
      hasNextPage: end < found.length,
      endCursor: found.length > start ? Buffer.from(String(end)).toString('base64') : null,
    },
  }
}

/**
 * Dates compare as text, which follows time only while all are written in the same ISO form.
 */
const ORDERS: Record<string, (a: MadeUpDataset, b: MadeUpDataset) => number> = {
  newest: (a, b) => (firstDate(a) < firstDate(b) ? 1 : -1),
  oldest: (a, b) => (firstDate(a) < firstDate(b) ? -1 : 1),
  activity: (a, b) => (b.downloads ?? 0) - (a.downloads ?? 0),
}

function datasetRecord(dataset: MadeUpDataset): unknown {
  const { id, downloads = 0, versions } = dataset
  return {
    id,
    created: firstDate(dataset),
    publishDate: firstDate(dataset),
    public: true,
    analytics: { downloads, views: 4 * downloads },
    latestSnapshot: versions.length ? versionRecord(dataset, versions.at(-1)!) : null,
  }
}

/**
 * The fallback gives a dataset without versions a date to be sorted by and shown with.
 */
const firstDate = ({ versions }: MadeUpDataset) => versions[0]?.created ?? '2020-01-01T00:00:00.000Z'

/**
 * A missing description becomes a record of nulls, a partial one fills in over them, and null
 * stays null. The file count and size come after the summary's own fields, so they win over them.
 */
function versionRecord({ id, description, summary }: MadeUpDataset, version: MadeUpVersion): unknown {
  const { tag, created, readme = null, files } = version
  const sizes = Object.values(files).map(sizeOf)
  const size = sizes.reduce((sum, bytes) => sum + bytes, 0)
  return {
    id: `${id}:${tag}`,
    tag,
    created,
    size,
    readme,
    description: description === null ? null : { ...NO_DESCRIPTION, ...description },
    summary: summary ? { sessions: [], tasks: [], ...summary, totalFiles: sizes.length, size } : null,
    // Thousands, in some: only a query that asks for them pays for them.
    get files() {
      return entriesOf(id, version, null)
    },
  }
}

const NO_DESCRIPTION: DatasetDescription = {
  Name: null,
  Authors: null,
  DatasetDOI: null,
  License: null,
  Acknowledgements: null,
  Funding: null,
  ReferencesAndLinks: null,
}

/** The files and folders of one folder, which its tree id names. */
function entriesOf(
  datasetId: string,
  { tag, files, unlistable }: MadeUpVersion,
  tree: string | null,
): unknown[] {
  // A tree id is the folder's path in hex, so it can be read back without a table: "616e6174" is
  // "anat". null means the top folder.
  const folder = tree ? Buffer.from(tree, 'hex').toString() : ''
  if (unlistable?.includes(folder)) throw new Error('The listing took too long.')
  // The slash keeps "sub-1" from also taking in the files of "sub-10".
  const prefix = folder && `${folder}/`
  // Keyed by name, so that a folder with many files below it is listed once.
  const entries = new Map<string, unknown>()
  for (const [path, content] of Object.entries(files)) {
    if (!path.startsWith(prefix)) continue
    // In folder "sub-01", the path "sub-01/anat/a.nii" leaves "anat" with something below it,
    // hence a folder, whose id is the hex of "sub-01/anat". Nothing below means a file.
    const [filename, ...below] = path.slice(prefix.length).split('/') as [string, ...string[]]
    if (below.length) {
      const id = Buffer.from(prefix + filename).toString('hex')
      entries.set(filename, { id, filename, size: 0, urls: [], directory: true })
    } else {
      const urls = [addressOf(datasetId, tag, path)]
      entries.set(filename, { id: hashOf(path), filename, size: sizeOf(content), urls, directory: false })
    }
  }
  return [...entries.values()]
}

function sizeOf(content: Content): number {
  return typeof content === 'number' ? content : content.length
}

function hashOf(text: string): string {
  return createHash('sha1').update(text).digest('hex')
}

/** The fields that a query asks for, each with those below it. */
interface Selection {
  [field: string]: Selection
}

/**
 * Drops what stands before the first brace and all argument lists, then reads names and braces: "{
 * dataset(id: $id) { id created } }" gives dataset with id and created below it. Each remaining
 * word counts as a field, so aliases and fragments aren't understood.
 */
function readSelection(query: string): Selection {
  const words = query
    .slice(query.indexOf('{'))
    .replace(/\([^()]*\)/g, '')
    .match(/\w+|[{}]/g)!
  const read = (): Selection => {
    const fields: Selection = {}
    // All calls take from the same list of words. An opening brace belongs to the name just before
    // it, which is why that is remembered.
    for (let last = ''; ; ) {
      const word = words.shift()
      if (!word || word === '}') return fields
      if (word === '{') {
        fields[last] = read()
      } else {
        fields[word] = {}
        last = word
      }
    }
  }
  // read expects to start behind the opening brace.
  words.shift()
  return read()
}

/** Only what was asked for: else nobody would notice a field that a query forgot. */
function project(value: unknown, selection: Selection): unknown {
  if (Array.isArray(value)) return value.map((item) => project(item, selection))
  // null ends the descent, so a missing snapshot is answered as null whatever was asked of it.
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(selection).map(([field, below]) => {
      // "in" finds a field whose value is null or undefined, and doesn't run the getter of files.
      if (!(field in value)) throw new Error(`Cannot query field "${field}".`)
      return [field, project(value[field as keyof typeof value], below)]
    }),
  )
}
