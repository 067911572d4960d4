import type { StandIn } from '.'

/** The versions of a Python package, the newest last, each with the Python that it runs on, like ">=3.10". */
export type MadeUpReleases = Record<string, string>

/** Plays what Python's index says of packages. pip doesn't ask it here. */
export function publishPypi(standIn: StandIn, packages: Record<string, MadeUpReleases>): void {
  for (const [name, versions] of Object.entries(packages)) {
    const releases = Object.entries(versions)
    const [version, requires_python] = releases.at(-1)!
    const answer = {
      info: { name, version, requires_python },
      releases: Object.fromEntries(releases.map(([v, requires]) => [v, [{ requires_python: requires }]])),
    }
    standIn.answer(`https://pypi.org/pypi/${name}/json`, { content: Buffer.from(JSON.stringify(answer)) })
  }
}
