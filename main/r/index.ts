import type { RInfo } from '../../shared/r'

export async function detectR(_force = false): Promise<RInfo> {
  return getRInfo()
}

export function getRInfo(): RInfo {
  return {
    available: false,
    rscriptPath: null,
    rHome: null,
    version: null,
    versionMajorMinor: null,
    platform: null,
    libPaths: [],
    source: 'none',
  }
}

export async function setRPath(_path: string): Promise<RInfo> {
  return getRInfo()
}
