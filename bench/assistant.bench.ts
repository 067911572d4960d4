/*
 * Times how the assistant describes a large folder and how long other requests wait during that
 * and during a request to the portal. On load it fills a study folder, writes a map of pseudonyms,
 * and logs in to a scripted portal that answers with fixed replies. The folder is scanned once up
 * front, and send uses that context again for each request. Both folder and portal have to last
 * until the final benchmark ends.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createFakeHost } from '../host/fake'
import { dataOf, paths, updateSettings, useHost } from '../main/app'
import { generate, scanFolder } from '../main/assistant'
import { validarContextoDoAssistente } from '../main/assistant/context-rules'
import { login } from '../main/portal'
import { scriptedPortal } from '../main/portal/scripted-portal'
import { type Benchmark, longestWaitDuring } from './frame'

const FILES = 20_000
/** Of 20,000 files the assistant looks into every fiftieth. */
const FILES_A_TABLE = 400
/**
 * With 50 tables of just under 4 MiB each, a scan faces nearly 200 MiB of text.
 */
const TABLE_BYTES = 4 * 1024 * 1024
const COLUMNS = 24
const PSEUDONYMS = 5000

const host = createFakeHost()
// Nobody is there to press a button, so each message box is answered with 1 at once.
host.messageBox = async () => 1
useHost(host)

/**
 * The keys run from hc-90000 to hc-94999, and each origem is the same code in capitals.
 */
const participantes = Object.fromEntries(
  Array.from({ length: PSEUDONYMS }, (_, i) => [`hc-${90_000 + i}`, { origem: `HC-${90_000 + i}` }]),
)
const map = { versao: 1, estudos: { memoria: { semente: '', participantes } }, canarios: [] }
writeFileSync(join(paths.userDataDir(), 'desidentificacao.json'), JSON.stringify(map))

const folder = join(paths.workspaceDir(), 'estudo')
mkdirSync(folder, { recursive: true })
for (let i = 0; i < FILES; i++) {
  const path = join(folder, `medida-${String(i).padStart(5, '0')}`)
  // Files 0, 400, 800 and so on become tables, and the others are empty. The function table stands
  // further down but is hoisted, so it can be called here.
  if (i % FILES_A_TABLE === 0) writeFileSync(`${path}.csv`, table(i))
  else writeFileSync(`${path}.txt`, '')
}

/** Measures and groups, with columns that no other table has. */
function table(number: number): string {
  const header = Array.from({ length: COLUMNS }, (_, column) => `medida_${number}_${column}`).join()
  const rows = [header]
  for (let length = header.length, row = 0; length < TABLE_BYTES; row++) {
    // Columns 0, 4, 8 up to 20 hold one of 30 group names, and the other 18 hold numbers with
    // three decimals.
    const cells = Array.from({ length: COLUMNS }, (_, column) =>
      column % 4
        ? (Math.sin(row * COLUMNS + column) * 100).toFixed(3)
        : `grupo de estudo ${(row + column) % 30}`,
    )
    const line = cells.join()
    // The 1 counts the line break that join adds. The text is plain ASCII, so length equals the
    // bytes, and the row that would reach the limit is left out.
    length += line.length + 1
    if (length < TABLE_BYTES) rows.push(line)
  }
  return rows.join('\n')
}

const portal = await scriptedPortal()
portal.answer('/auth/login', [200, { token: 't'.repeat(20), user: { id: 1, email: 'a@b.org' } }])
portal.answer('/assistente/gerar', [200, { code: 'mean(x)' }])
updateSettings({ portalUrl: portal.address, assistantContextLevel: 'completo' })
dataOf(await login('a@b.org', 'senha-segura', false))

const scan = async () => dataOf(await scanFolder(folder))
const context = await scan()
// A scan that left tables out would look faster than it is, so anything but 50 tables stops the
// module here.
if (context.tabelas?.length !== FILES / FILES_A_TABLE) throw new Error('Not all tables were described')

/**
 * The prompt has 3,800 characters and the code 57,600. The context is checked again on each call,
 * so that work is part of the measured wait.
 */
async function send(): Promise<void> {
  dataOf(
    await generate({
      prompt: 'Compare os grupos. '.repeat(200),
      destino: 'playground',
      contexto: validarContextoDoAssistente(context),
      codigoAtual: 'modelo <- lm(medida ~ grupo, dados)\n'.repeat(1600),
    }),
  )
}

const PANDAS = `
import pathlib, sys, time
import pandas
tables = sorted(pathlib.Path(sys.argv[1]).rglob('*.csv'))
start = time.perf_counter()
for table in tables:
    pandas.read_csv(table)
print(1000 * (time.perf_counter() - start))
`

export default [
  {
    name: 'A folder of 20,000 files and 50 tables described',
    runs: 3,
    ours: scan,
    beside: 'pandas, the tables alone',
    theirs: () => Number(execFileSync('/usr/bin/python3', ['-c', PANDAS, folder])),
  },
  {
    name: 'Longest wait of other requests meanwhile',
    runs: 3,
    ours: () => longestWaitDuring(scan),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
  },
  {
    name: 'The same while a request is checked and sent',
    ours: () => longestWaitDuring(send),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    // Stands on the last entry, because the scans above still read the folder and send still needs
    // the portal.
    end() {
      portal.close()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
