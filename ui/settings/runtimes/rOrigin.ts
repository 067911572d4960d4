import type { AppInfo } from '../../../shared/app'
import type { RInfo } from '../../../shared/r'
import type { Translate } from '../../shell'

/** The folder below the application's resources in which it may bring its own R. */
const PASTA_R_NO_PACOTE = 'R'

/** Where this R comes from, in words. */
export function rOrigemLabel(t: Translate, { source, rscriptPath, rHome }: RInfo, app: AppInfo | null) {
  const { resourcesPath = null, platform = null } = app ?? {}
  if (rVeioNoPacote({ rscriptPath, rHome, resourcesPath, platform }))
    return t(source === 'manual' ? 'config.r.origem.embarcado_manual' : 'config.r.origem.embarcado')
  return t(source === 'default-location' ? 'config.r.origem.default_location' : `config.r.origem.${source}`)
}

type Places = Record<'rscriptPath' | 'rHome' | 'resourcesPath' | 'platform', string | null>

/** Whether this R lies in the application's own folder. */
export function rVeioNoPacote({ rscriptPath, rHome, resourcesPath, platform }: Places): boolean {
  if (!resourcesPath?.trim()) return false
  const ignoresCase = platform === 'win32' || platform === 'darwin'
  const comparavel = (path: string) => {
    const plain = path.trim().replaceAll('\\', '/').replace(/\/+$/, '')
    return `${ignoresCase ? plain.toLowerCase() : plain}/`
  }
  const root = comparavel(`${comparavel(resourcesPath)}${PASTA_R_NO_PACOTE}`)
  return [rscriptPath, rHome].some((path) => path && comparavel(path).startsWith(root))
}
