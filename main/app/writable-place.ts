import { join } from 'node:path'
import { isPathInside, realPlace } from './containment'
import { currentHost } from './platform'
import { recusar } from './requests/validators'

/** The place that writing to a path reaches: a link stays one. Refuses the application's own folders. */
export function writablePlace(path: string): string {
  const host = currentHost()
  const place = realPlace(path) ?? path
  const own = [host.folder('resources'), join(host.folder('app'), 'node_modules')]
  if (own.some((folder) => isPathInside(place, folder))) {
    recusar('erro.gravar.pasta_do_programa', undefined, 'forbidden')
  }
  return place
}
