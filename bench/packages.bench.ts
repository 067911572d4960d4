/*
 * Compares the application's list of package versions with asking R and Python directly. A first
 * listing, outside the measure, supplies the names that the bare interpreters are asked about.
 */
import { execFile } from 'node:child_process'
import { resolve } from 'node:path'
import { promisify } from 'node:util'
import { createFakeHost } from '../host/fake'
import { dataOf, useHost } from '../main/app'
import { listPackages } from '../main/runtimes'
import type { Benchmark } from './frame'

const run = promisify(execFile)
const PYTHON = '/usr/bin/python3'

// Set before the first listing, so that both sides ask the same Python.
process.env.TV_PYTHON = PYTHON
useHost(createFakeHost({ folders: { resources: resolve('.') } }))
// The interpreters are looked for once.
const packages = dataOf(await listPackages())
const names = (wanted: string) =>
  packages.flatMap(({ ecosystem, name }) => (ecosystem === wanted ? [name] : []))

/**
 * A package that is missing gets an empty version instead of ending the script.
 */
const R = `for (p in commandArgs(TRUE)) cat(p, tryCatch(format(packageVersion(p)), error = function(e) ""), "\\n")`
const PROGRAM = `
import sys
from importlib import metadata
for name in sys.argv[1:]:
  try: print(name, metadata.version(name))
  except metadata.PackageNotFoundError: print(name)
`

export default [
  {
    name: 'The versions of all packages',
    ours: async () => dataOf(await listPackages()),
    beside: 'bare Rscript and python',
    // Both interpreters run at once, so this takes as long as the slower one.
    theirs: () =>
      Promise.all([
        run('Rscript', ['-e', R, ...names('r')]),
        run(PYTHON, ['-c', PROGRAM, ...names('python')]),
      ]),
    runs: 15,
  },
] satisfies Benchmark[]
