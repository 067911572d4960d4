import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { EscritorZip } from '../../main/rigor/zip'
import { PY_PACKAGES } from '../../main/runtimes/python/packages'

/** What is installed first of all, and what the managed environment always has. */
export const BASIC_WHEELS = [
  'setuptools',
  'wheel',
  ...PY_PACKAGES.filter(({ optional }) => !optional).map(({ name }) => name),
]

/**
 * Plays the Python package index: makes a small package of each name, whose module holds its `__version__` only.
 * Answers the environment in which pip finds these and nothing else.
 */
export async function publishWheels(
  folder: string,
  names: string[],
  version = '1.0',
): Promise<Record<string, string>> {
  mkdirSync(folder, { recursive: true })
  for (const name of names) await writeWheel(folder, name, version)
  // In a path, pip would take a blank for the end.
  return { PIP_NO_INDEX: '1', PIP_FIND_LINKS: pathToFileURL(folder).href }
}

async function writeWheel(folder: string, name: string, version: string): Promise<void> {
  const module = name.replaceAll('-', '_')
  const about = `${module}-${version}.dist-info`
  const files = {
    [`${module}.py`]: `__version__ = "${version}"\n`,
    [`${about}/METADATA`]: `Metadata-Version: 2.1\nName: ${name}\nVersion: ${version}\n`,
    [`${about}/WHEEL`]: 'Wheel-Version: 1.0\nRoot-Is-Purelib: true\nTag: py3-none-any\n',
  }
  const record = [...Object.keys(files), `${about}/RECORD`].map((path) => `${path},,\n`).join('')
  const zip = new EscritorZip(join(folder, `${module}-${version}-py3-none-any.whl`))
  for (const [path, text] of Object.entries({ ...files, [`${about}/RECORD`]: record })) {
    await zip.acrescentar(path, [Buffer.from(text)])
  }
  await zip.fechar()
}
