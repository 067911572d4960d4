import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '../app'
import { extrairMembro, lerMembrosDoPacote } from './zip'

/** Made by the program `zip`, with folder entries, extra fields and a comment. */
const PACKAGE = readFileSync(join(import.meta.dirname, 'package.zip'))
const WEIGHTS = 'model/weights.onnx'
const HEAD = 'atlas/head.nii.gz'

let folder: string
beforeEach(() => {
  useHost(createFakeHost())
  folder = mkdtempSync(join(tmpdir(), 'zip '))
})

test('an archive with an enormous comment gives its members, each with its own bytes', async () => {
  const comment = Buffer.alloc(0xffff, 'PK')
  const members = await read(Buffer.concat([PACKAGE.subarray(0, -'Small package'.length), comment]))
  expect([...members.keys()]).toEqual(['model/empty.txt', WEIGHTS, HEAD, 'LEIA-ME.txt'])
  // What `sha256sum` says of the files that `unzip` makes of it.
  expect(await unpack('model/empty.txt')).toMatch(/^e3b0c442/)
  expect(await unpack(WEIGHTS)).toMatch(/^83523a007865/)
  expect(await unpack(HEAD)).toMatch(/^d7e2fdbf6b77/)
})

/** Each takes a good archive and spoils it; the offsets are those of the format's structures. */
const spoiled: [what: string, code: string, spoil: (zip: Buffer) => void, member?: string][] = [
  ['no directory', 'pacote-ilegivel', (zip) => zip.writeUInt32LE(0, end())],
  ['a directory beyond the file', 'pacote-ilegivel', (zip) => zip.writeUInt32LE(1e6, end() + 16)],
  ['fewer entries than it says', 'pacote-ilegivel', (zip) => zip.writeUInt16LE(7, end() + 10)],
  ['two members of one path', 'pacote-ilegivel', (zip) => rename(zip, WEIGHTS, 'atlas//head.nii.gz')],
  ['more members than allowed', 'pacote-membros-demais', (zip) => zip.writeUInt16LE(4097, end() + 10)],
  ['a 64-bit count', 'pacote-zip64', (zip) => zip.writeUInt16LE(0xffff, end() + 10)],
  ['a 64-bit member', 'pacote-zip64', (zip) => zip.writeUInt32LE(0xffffffff, entry(HEAD) + 24)],
  ['a path upwards', 'pacote-membro-fora', (zip) => rename(zip, WEIGHTS, 'model/../../x.onnx')],
  ['a path upwards for Windows', 'pacote-membro-fora', (zip) => rename(zip, WEIGHTS, '..\\..\\weights.onn')],
  ['a path from the root', 'pacote-membro-fora', (zip) => rename(zip, WEIGHTS, '/odel/weights.onnx')],
  ['a drive', 'pacote-membro-fora', (zip) => rename(zip, WEIGHTS, 'c:del/weights.onnx')],
  ['a member that explodes', 'pacote-bomba', (zip) => zip.writeUInt32LE(432_001, entry(WEIGHTS) + 24)],
  [
    'more than 2 GiB in all',
    'pacote-grande-demais',
    (zip) => {
      zip.writeUInt32LE(3_000_000, entry(WEIGHTS) + 20)
      zip.writeUInt32LE(2 ** 31, entry(WEIGHTS) + 24)
    },
  ],
  ['another compression', 'pacote-metodo', (zip) => zip.writeUInt16LE(12, entry(WEIGHTS) + 10), WEIGHTS],
  ['a member elsewhere', 'pacote-ilegivel', (zip) => zip.writeUInt32LE(7, entry(WEIGHTS) + 42), WEIGHTS],
  [
    'more data than declared',
    'pacote-membro-tamanho',
    (zip) => zip.writeUInt32LE(899, entry(WEIGHTS) + 24),
    WEIGHTS,
  ],
  [
    'less data than declared',
    'pacote-membro-tamanho',
    (zip) => zip.writeUInt32LE(901, entry(WEIGHTS) + 24),
    WEIGHTS,
  ],
  ['altered data', 'pacote-membro-crc', (zip) => zip.writeUInt8(0, PACKAGE.indexOf(HEAD) + 60), HEAD],
  [
    'data that cannot be unpacked',
    'pacote-membro-crc',
    (zip) => zip.fill(255, PACKAGE.indexOf(WEIGHTS) + 50, PACKAGE.indexOf(WEIGHTS) + 99),
    WEIGHTS,
  ],
]
for (const [what, code, spoil, member] of spoiled) {
  test(`an archive with ${what} is refused`, async () => {
    const zip = Buffer.from(PACKAGE)
    spoil(zip)
    const reading = read(zip)
    // What is wrong with a member matters only when it is wanted.
    if (member) await reading
    await expect(member ? unpack(member) : reading).rejects.toMatchObject({ code })
  })
}

test('a member may grow a thousandfold', async () => {
  const zip = Buffer.from(PACKAGE)
  zip.writeUInt32LE(432_000, entry(WEIGHTS) + 24)
  expect((await read(zip)).get(WEIGHTS)?.originais).toBe(432_000)
})

function read(zip: Buffer) {
  writeFileSync(join(folder, 'a.zip'), zip)
  return lerMembrosDoPacote(join(folder, 'a.zip'), 'a.zip')
}

async function unpack(name: string): Promise<string> {
  const path = join(folder, 'a.zip')
  const member = (await lerMembrosDoPacote(path, 'a.zip')).get(name)!
  return extrairMembro(path, 'a.zip', member, join(folder, 'member'), new AbortController().signal, () => {})
}

/** The place of the record at the archive's end. */
function end(): number {
  return PACKAGE.lastIndexOf('PK\x05\x06')
}

/** The place of a member's entry in the directory. */
function entry(name: string): number {
  return PACKAGE.lastIndexOf(name) - 46
}

function rename(zip: Buffer, name: string, next: string): void {
  zip.write(next, entry(name) + 46)
}
