export interface RInfo {
  available: boolean
  rscriptPath: string | null
  rHome: string | null
  version: string | null
  versionMajorMinor: string | null
  platform: string | null
  libPaths: string[]
  source: 'none' | 'manual' | 'path' | 'registry' | 'default-location'
  error?: string
}
