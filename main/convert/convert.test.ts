import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { codeOf, paths, useHost } from '../app'
import { convertedFrom, convertFile, needsConversion } from '.'
import { escolherLeitor } from './readers'
import { resolverAlvo } from './target'

let folder: string

/** A reader that does what its source file says: "ok", "climb" or "fail". */
const READER = `
source(Sys.getenv('TV_INPUT'), local = TRUE, encoding = 'UTF-8')
mode <- readLines(.tv_input$arquivo, warn = FALSE)[1]
out <- .tv_input$saida_dir
writeLines(as.character(Sys.time()), file.path(out, 'principal.txt'))
principal <- if (mode == 'climb') '../principal.txt' else 'principal.txt'
writeLines(paste0('{"kind":"signal","reader":"teste","notes":"', .tv_input$opcoes$nome_arquivo,
  '","files":{"principal":"', principal, '"},"meta":{"n":1}}'), file.path(out, 'conversao.json'))
cat('[[TV:PROGRESS]] {"progress": 50, "message": "no meio"}\\n')
if (mode == 'fail') {
  cat('[[TV:LOG]] {"level": "error", "text": "canal vazio"}\\n')
  quit(status = 1)
}
`

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'convert-'))
  mkdirSync(join(folder, 'r-library/lib/leitores'), { recursive: true })
  writeFileSync(join(folder, 'r-library/lib/leitores/ler-fif.R'), READER)
  useHost(createFakeHost({ folders: { resources: folder, app: folder } }))
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

function write(name: string, content: string | Uint8Array): string {
  writeFileSync(join(folder, name), content)
  return join(folder, name)
}

describe('the reader is chosen by name, then by the first bytes', () => {
  const mgh = Buffer.alloc(40)
  mgh.writeInt32BE(1)
  const hdf5 = Buffer.from('\x89HDF\r\n\x1a\n', 'latin1')
  test.each<[string, Uint8Array | string, string]>([
    ['brain.mgz', 'x', 'converter-volume'],
    ['lh.coisa', 'x', 'ler-superficie'],
    ['c,rfhp0.1Hz', 'x', 'ler-kit-bti'],
    ['volume', mgh, 'converter-volume'],
    ['imagem.xyz', 'II*\0abcd', 'converter-raster'],
    ['IM0001', `II*\0${'\0'.repeat(124)}DICM`, 'converter-dicom'],
    ['antigo.nirs', 'MATLAB 5.0 MAT-file', 'ler-snirf'],
    ['novo.nirs', hdf5, 'ler-snirf'],
    ['novo.snirf', hdf5, 'nativo'],
    ['sem-nome', hdf5, 'nativo'],
    ['a.cnt', 'x', 'formato-sem-leitor'],
    ['a.csv.gz', '\x1f\x8b123456', 'formato-nao-suportado'],
    ['vazio.fif', '', 'arquivo-vazio'],
  ])('%s', async (name, content, expected) => {
    const chosen = resolverAlvo(write(name, content)).then((target) => escolherLeitor(target).script)
    expect(await chosen.catch(codeOf)).toBe(expected)
  })

  test('what says nothing of itself is a map when it lies over a surface', async () => {
    const target = await resolverAlvo(write('espessura.txt', '2.5'))
    expect(escolherLeitor(target, { superficie: true }).script).toBe('ler-superficie')
  })
})

test.each([
  ['/d/c,rfDC', true],
  ['/d/rh.white', true],
  ['/d/run.ds', true],
  ['/d/scan.nii.gz', false],
])('%s needs a conversion: %s', (path, expected) => {
  expect(needsConversion(path)).toBe(expected)
})

test.each([
  ['a.set', 'a.fdt', 'x'],
  ['v.nhdr', 'v.raw', 'type: float\ndata file: ./v.raw\n'],
])('%s is another target once %s has changed', async (name, partner, content) => {
  const source = write(name, content)
  const stateWith = async (samples: string) => {
    write(partner, samples)
    return (await resolverAlvo(source)).companions
  }
  expect(await stateWith('12')).not.toBe(await stateWith('123'))
})

describe('a conversion with R', () => {
  test('runs once for callers of one moment, then comes from the cache until the file changes', async () => {
    const source = write("medição 'a'.fif", 'ok')
    const [first, second] = await Promise.all([convertFile(source), convertFile(source)])
    expect(first).toEqual(second)
    expect(first).toMatchObject({
      ok: true,
      data: {
        kind: 'signal',
        reader: 'leitor de FIF',
        notes: ["medição 'a'.fif"],
        cached: false,
        meta: { n: 1 },
      },
    })
    expect(readdirSync(join(paths.cacheDir(), 'convertidos'))).toHaveLength(1)
    expect(first.ok && (await convertedFrom(first.data.path))).toMatchObject({ files: [source] })
    expect(await convertFile(source)).toMatchObject({ ok: true, data: { cached: true } })

    utimesSync(source, 1, 1)
    expect(await convertFile(source)).toMatchObject({ ok: true, data: { cached: false } })
  })

  test('of one image of a series is made again when another image comes or changes', async () => {
    const images = join(folder, 'imagens')
    mkdirSync(images)
    writeFileSync(join(folder, 'r-library/lib/leitores/converter-dicom.R'), READER)
    const source = write('imagens/1.dcm', 'ok')
    const fromCache = async (opcoes = {}) => {
      const result = await convertFile(source, { dicomComprimido: true, opcoes })
      return result.ok && result.data.cached
    }
    const named = { arquivos: [source], estado: 'x' }
    expect([await fromCache(), await fromCache(), await fromCache(named)]).toEqual([false, true, false])
    write('imagens/2.dcm', 'ok')
    expect([await fromCache(), await fromCache(), await fromCache(named)]).toEqual([false, true, true])
  })

  test('that fails is told in the reader’s words, and never served from the cache', async () => {
    const source = write('ruim.fif', 'fail')
    for (let i = 0; i < 2; i++) {
      const result = await convertFile(source)
      expect(result).toMatchObject({ ok: false, code: 'leitor-falhou' })
      expect(!result.ok && result.error).toBe('canal vazio')
    }
  })

  test('whose result lies outside its folder is refused', async () => {
    expect(await convertFile(write('fora.fif', 'climb'))).toMatchObject({
      ok: false,
      code: 'manifesto-invalido',
    })
  })
})
