/** How CRAN and Python's index write versions, compare them, and say which R or Python a package runs on. */

type Field = number | string

/** Words in a version, the older ones first. Below zero they come before the version without a word. */
const ORDEM_ROTULO: Record<string, number> = {
  dev: -5,
  alpha: -4,
  a: -4,
  beta: -3,
  b: -3,
  c: -2,
  rc: -2,
  pre: -2,
  preview: -2,
  post: 1,
  rev: 1,
  r: 1,
  patch: 1,
  p: 1,
}
const ORDEM_DESCONHECIDA = -1

/** -1 when `a` is the older one, 1 when it is the newer one, 0 when they are the same or one says nothing. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [camposDaVersao(a), camposDaVersao(b)]
  if (!left.length || !right.length) return 0
  for (let i = 0; i < Math.max(left.length, right.length); i++) {
    const difference = compareFields(left[i], right[i])
    if (difference) return difference < 0 ? -1 : 1
  }
  return 0
}

export function hasUpdate(installed: string | null, published: string | null): boolean {
  return Boolean(installed && published) && compareVersions(published!, installed!) === 1
}

/** Like "R (>= 4.3), methods". */
export function fitsR(depends: string, r: string): boolean {
  const conditions = depends.matchAll(/(?:^|,)\s*R\s*\(\s*([<>=!]+)\s*([\w.-]+)\s*\)/g)
  return [...conditions].every(([, operator, version]) => holds(r, operator!, version!))
}

/** Like ">=3.10,!=3.12.0,<4". */
export function fitsPython(requires: string, python: string): boolean {
  return requires.split(',').every((condition) => {
    const [, operator, version] = /^\s*([<>=!~]+)\s*(\S+)\s*$/.exec(condition) ?? []
    // What it can't read, pip doesn't heed either.
    return !operator || !version || holds(python, operator, version)
  })
}

function holds(version: string, operator: string, wanted: string): boolean {
  const plain = wanted.replace(/\.\*$/, '')
  const order = compareVersions(version, plain)
  const isSame = plain === wanted ? order === 0 : isWithin(version, plain)
  switch (operator) {
    case '>=':
      return order >= 0
    case '>':
      return order > 0
    case '<=':
      return order <= 0
    case '<':
      return order < 0
    case '!=':
      return !isSame
    case '~=':
      return order >= 0 && isWithin(version, plain.replace(/\.[^.]*$/, ''))
    default:
      return isSame
  }
}

/** 3.11.2 is within 3.11. */
function isWithin(version: string, series: string): boolean {
  return `${version}.`.startsWith(`${series}.`)
}

/** The epoch that Python's versions may begin with, like "1!", then each run of digits or letters. */
function camposDaVersao(version: string): Field[] {
  const text = version.trim().replace(/^v/i, '').replace(/\+.*/s, '')
  if (!text) return []
  const [, epoch = '', body] = /^(?:([^!]*)!)?(.*)$/s.exec(text)!
  const runs = body!.toLowerCase().match(/\d+|[a-z]+/g) ?? []
  return [Number.parseInt(epoch, 10) || 0, ...runs.map((run) => (/\d/.test(run) ? Number(run) : run))]
}

/** 1.0 is 1.0.0, newer than 1.0rc1 and older than 1.0.post1. */
function compareFields(a: Field | undefined, b: Field | undefined): number {
  if (a === undefined) return b === undefined ? 0 : -compareFields(b, a)
  if (typeof a === 'number') return typeof b === 'string' ? 1 : a - (b ?? 0)
  if (typeof b === 'number') return -1
  const rank = rankOf(a)
  if (b === undefined) return rank
  return rank - rankOf(b) || (a < b ? -1 : Number(a > b))
}

function rankOf(label: string): number {
  return Object.hasOwn(ORDEM_ROTULO, label) ? ORDEM_ROTULO[label]! : ORDEM_DESCONHECIDA
}
