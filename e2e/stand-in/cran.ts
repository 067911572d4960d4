import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { StandIn } from '.'

const INDEX = 'https://cran.r-project.org'
const MIRROR = 'https://cloud.r-project.org'

/** An R package with next to nothing in it, but for what is said here. */
export interface MadeUpPackage {
  name: string
  version?: string
  /** The oldest R that the index says it runs on. */
  needsR?: string
  /** C code, which has to be compiled. */
  c?: string
}

/** Plays CRAN: R installs these packages and finds no others. */
export function publishCran(standIn: StandIn, packages: MadeUpPackage[]): void {
  const folder = mkdtempSync(join(tmpdir(), 'cran '))
  try {
    for (const made of packages) writePackage(folder, made)
    const build = ['CMD', 'build', '--no-manual', ...packages.map(({ name }) => name)]
    execFileSync('R', build, { cwd: folder, stdio: 'pipe' })
    execFileSync('Rscript', ['-e', 'invisible(tools::write_PACKAGES(type = "source"))'], { cwd: folder })
    const index = packages.reduce(
      // R itself builds no package that needs another R.
      (text, { name, needsR }) =>
        needsR ? text.replace(`Package: ${name}\n`, `$&Depends: R (>= ${needsR})\n`) : text,
      readFileSync(join(folder, 'PACKAGES'), 'utf8'),
    )
    writeFileSync(join(folder, 'PACKAGES'), index)
    for (const name of readdirSync(folder).filter((name) => /^PACKAGES$|\.tar\.gz$/.test(name))) {
      const content = readFileSync(join(folder, name))
      for (const site of [INDEX, MIRROR]) standIn.answer(`${site}/src/contrib/${name}`, { content })
    }
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function writePackage(folder: string, { name, version = '1.0', c }: MadeUpPackage): void {
  const description = {
    Package: name,
    Version: version,
    Title: 'Made Up',
    Description: 'Stands in for a package.',
    Author: 'Nobody',
    Maintainer: 'Nobody <nobody@example.org>',
    License: 'CC0',
  }
  const files = {
    DESCRIPTION: Object.entries(description)
      .map(([field, value]) => `${field}: ${value}\n`)
      .join(''),
    NAMESPACE: c ? `useDynLib(${name})\n` : '',
    'R/version.R': `version <- "${version}"\n`,
    ...(c && { 'src/code.c': c }),
  }
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(join(folder, name, path, '..'), { recursive: true })
    writeFileSync(join(folder, name, path), text)
  }
}
