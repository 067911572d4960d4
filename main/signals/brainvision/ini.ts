import { readFile } from 'node:fs/promises'

/** The values of one section by their keys, both without regard to letter case. */
export type Section = Map<string, string>

export async function readIni(path: string): Promise<Map<string, Section>> {
  return parseIni(await readTextFile(path))
}

/** Old writers use Latin-1, whatever the header says. */
async function readTextFile(path: string): Promise<string> {
  const bytes = await readFile(path)
  const text = bytes.toString('utf8')
  return text.includes('\ufffd') ? bytes.toString('latin1') : text
}

function parseIni(text: string): Map<string, Section> {
  const sections = new Map<string, Section>()
  let section: Section = new Map()
  for (const line of text.split(/\r\n|\r|\n/).map((line) => line.trim())) {
    const separator = line.indexOf('=')
    if (line.startsWith('[') && line.endsWith(']')) {
      const name = line.slice(1, -1).trim().toLowerCase()
      section = sections.get(name) ?? new Map()
      sections.set(name, section)
    } else if (separator > 0 && !line.startsWith(';')) {
      section.set(line.slice(0, separator).trim().toLowerCase(), line.slice(separator + 1).trim())
    }
  }
  return sections
}

/** The parts of a list; a comma within one is written "\1". */
export function splitValue(value: string): string[] {
  return value.split(',').map(unescapeBrainVision)
}

export function unescapeBrainVision(text: string): string {
  return text.replaceAll('\\1', ',')
}
