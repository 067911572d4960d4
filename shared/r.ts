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

/** What is known when no usable R is. */
export function withoutR(error: string): RInfo {
  return {
    available: false,
    rscriptPath: null,
    rHome: null,
    version: null,
    versionMajorMinor: null,
    platform: null,
    libPaths: [],
    source: 'none',
    error,
  }
}
