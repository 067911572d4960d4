const DESCRIPTION = 'Name Authors DatasetDOI License Acknowledgements Funding ReferencesAndLinks'
const SUMMARY = 'modalities subjects sessions tasks totalFiles size'
const FILES = 'id filename size urls directory'

const NODE_FIELDS = `
  id created publishDate
  analytics { downloads views }
  latestSnapshot { tag size created description { Name Authors } summary { ${SUMMARY} } }`

export const SEARCH_QUERY = `query Search($q: DatasetSearchInput!, $first: Int, $after: String) {
  advancedSearch(query: $q, first: $first, after: $after, datasetType: "All Public") {
    edges { node { ${NODE_FIELDS} } }
    pageInfo { hasNextPage endCursor }
  }
}`

export const DATASET_QUERY = `query Dataset($id: ID!) {
  dataset(id: $id) {
    id created publishDate public
    analytics { downloads views }
    latestSnapshot {
      id tag created size readme
      description { ${DESCRIPTION} }
      summary { ${SUMMARY} }
      files { ${FILES} }
    }
  }
}`

export const FILES_QUERY = `query Files($datasetId: ID!, $tag: String!, $tree: String) {
  snapshot(datasetId: $datasetId, tag: $tag) { files(tree: $tree) { ${FILES} } }
}`

export const SNAPSHOT_QUERY = `query Snapshot($datasetId: ID!, $tag: String!) {
  snapshot(datasetId: $datasetId, tag: $tag) {
    id tag created size readme
    description { ${DESCRIPTION} }
    summary { ${SUMMARY} }
  }
}`

export const SNAPSHOTS_QUERY = `query Snapshots($id: ID!) {
  dataset(id: $id) { id snapshots { id tag created size } }
}`

export const PROBE_QUERY = `query Probe($after: String) {
  datasets(first: 1, after: $after, filterBy: { public: true }) { edges { node { id } } }
}`

export const PARTICIPANTS_QUERY = '{ participantCount }'
