import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { Ecosystem, PackageStatus, UpdateCheckResult } from '../../../shared/runtimes'
import { api, errorMessage, t, tellFailure, tn, unwrap, useOneAtATime, useStore } from '../../shell'

export const ecosystemLabel = (ecosystem: Ecosystem) => (ecosystem === 'r' ? 'R' : 'Python')

/** Both ecosystems may have a package of the same name. */
export const packageKey = ({ ecosystem, name }: PackageStatus) => `${ecosystem}:${name}`

/** Where the installed versions could not be read, nobody knows. */
export const isMissing = ({ installed, error }: PackageStatus) => !installed && !error

export interface PackageFilter {
  ecosystem: Ecosystem | 'todos'
  onlyMissing: boolean
  onlyUpdatable: boolean
}

export const NO_FILTER: PackageFilter = { ecosystem: 'todos', onlyMissing: false, onlyUpdatable: false }

export function filterPackages(packages: PackageStatus[], filter: PackageFilter): PackageStatus[] {
  return packages.filter(
    (row) =>
      (filter.ecosystem === 'todos' || filter.ecosystem === row.ecosystem) &&
      (!filter.onlyMissing || isMissing(row)) &&
      (!filter.onlyUpdatable || row.updateAvailable),
  )
}

export interface Inventory {
  /** null while nobody knows. */
  packages: PackageStatus[] | null
  /** Why they could not be read. */
  error: string | null
  /** When the published versions were last asked for, as an ISO time. */
  checkedAt: string | null
  unavailable: UpdateCheckResult['unavailable']
}

const UNKNOWN: Inventory = { packages: null, error: null, checkedAt: null, unavailable: [] }

/**
 * The packages that analyses use.
 * @param version They are read again when it changes.
 */
export function useInventory(version: number) {
  const [inventory, setInventory] = useState(UNKNOWN)
  const [loading, setLoading] = useState(true)
  const [checking, check] = useOneAtATime()
  const newest = useRef(0)

  async function reload() {
    const mine = ++newest.current
    setLoading(true)
    const answer = await api.packages.list()
    if (mine !== newest.current) return
    setLoading(false)
    setInventory((before) =>
      answer.ok
        ? {
            ...before,
            packages: answer.data,
            error: null,
            checkedAt: latest([before.checkedAt, ...answer.data.map(({ checkedAt }) => checkedAt)]),
          }
        : { ...before, packages: null, error: answer.error },
    )
  }
  const load = useEffectEvent(reload)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new version is another question
  useEffect(() => {
    load()
  }, [version])

  const checkUpdates = () =>
    check(async () => {
      try {
        const found = unwrap(await api.packages.checkUpdates())
        newest.current++ // a list that was asked for earlier knows less
        setLoading(false)
        setInventory({ ...found, error: null })
        tellNews(found)
      } catch (error) {
        tellFailure('config.pacotes.toast.verificar_erro', errorMessage(error))
      }
    })

  return { ...inventory, loading, reload, checking, checkUpdates }
}

function tellNews({ packages, unavailable }: UpdateCheckResult) {
  const { toast } = useStore.getState()
  const news = packages.filter(({ updateAvailable }) => updateAvailable).length
  if (news > 0)
    toast({
      kind: 'info',
      title: t('config.pacotes.toast.ha_novidades'),
      message: tn('config.pacotes.toast.com_versao_nova', news),
    })
  // Of an index that didn't answer, nobody knows; the page says so.
  else if (unavailable.length === 0)
    toast({
      kind: 'success',
      title: t('config.pacotes.toast.em_dia'),
      message: t('config.pacotes.toast.em_dia_msg'),
    })
}

/** ISO times sort as texts. */
function latest(times: (string | null | undefined)[]): string | null {
  return times.reduce<string | null>((last, time) => (time && (!last || time > last) ? time : last), null)
}
