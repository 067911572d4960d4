import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createFakeHost } from '../host/fake'
import { useHost } from '../main/app'
import { ensureModel, removeModel } from '../main/models'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'models-bench-'))
const BYTES = 1_000_000_000

// A gigabyte of noise, and 300 MB that shrink as weights do; served as the hub and another site would.
const MAKE = `
import numpy as np, os, zipfile
noise = np.random.default_rng(1)
os.makedirs("huggingface.co/lab/weights/resolve/main")
open("huggingface.co/lab/weights/resolve/main/model.safetensors", "wb").write(noise.bytes(${BYTES}))
noise.normal(0, 0.02, 75_000_000).astype("<f4").tofile("model.onnx")
os.mkdir("code.example")
zipfile.ZipFile("code.example/package.zip", "w", zipfile.ZIP_DEFLATED).write("model.onnx")
`
execFileSync('python3', ['-c', MAKE], { cwd: folder })

/**
 * Port 0 lets the system choose a free one, which only the greeting tells. Without `-u` Python
 * would hold the greeting back in its buffer, and the next line would wait for it.
 */
const server = spawn('python3', ['-u', '-m', 'http.server', '0', '--bind', '127.0.0.1'], {
  cwd: folder,
  stdio: ['ignore', 'pipe', 'ignore'],
})
const [greeting] = await once(server.stdout, 'data')
const address = `http://127.0.0.1:${/port (\d+)/.exec(String(greeting))![1]}`

const weights = 'huggingface.co/lab/weights/resolve/main/model.safetensors'
const zip = join(folder, 'code.example/package.zip')
/**
 * How far the package shrinks isn't known beforehand, so its size is read from the disk.
 */
const pacote = { url: 'https://code.example/package.zip', bytes: statSync(zip).size, sha256: digestOf(zip) }
/**
 * 75,000,000 numbers of four bytes each.
 */
const member = { path: 'model.onnx', bytes: 300_000_000, sha256: digestOf(join(folder, 'model.onnx')) }
const data = {
  synthstroke: {
    repo: 'lab/weights',
    arquivos: [{ path: 'model.safetensors', bytes: BYTES, sha256: digestOf(join(folder, weights)) }],
  },
  'lst-ai': { repo: 'lab/weights', pacote, arquivos: [member] },
}
writeFileSync(join(folder, 'data.json'), JSON.stringify(data))
// Imports have run by now, so these variables reach only code that reads the environment when it
// is called.
process.env.LUMACREST_STAND_IN = address
process.env.LUMACREST_MODELS_DATA = join(folder, 'data.json')
useHost(createFakeHost({ folders: { userData: join(folder, 'user') } }))
mkdirSync(join(folder, 'theirs'))

/** Removing what the run before has brought doesn't count. Weights are ready when the disk has them, so both sync. */
async function download(id: string): Promise<number> {
  await removeModel(id)
  const start = performance.now()
  const answer = await ensureModel(id)
  if (!answer.ok) throw new Error(answer.error)
  return performance.now() - start
}

function shell(command: string): void {
  // `-e` stops at the first command that fails, and execFileSync then throws, so a broken chain
  // isn't timed as a quick one.
  execFileSync('/bin/sh', ['-ec', command], { cwd: join(folder, 'theirs') })
}

function digestOf(path: string): string {
  // sha256sum prints 64 hexadecimal digits and then the file's name.
  return execFileSync('sha256sum', [path], { encoding: 'utf8' }).slice(0, 64)
}

export default [
  {
    name: '1 GB of model weights, fetched and proven',
    ours: () => download('synthstroke'),
    beside: 'curl, sync, then sha256sum',
    theirs: () => shell(`rm -f model; curl -s -o model ${address}/${weights}; sync model; sha256sum model`),
    bytes: BYTES,
    runs: 3,
  },
  {
    name: '300 MB of model weights from a package',
    ours: () => download('lst-ai'),
    beside: 'curl, unzip, sync, then sha256sum',
    // The old files go first, as unzip would ask before it replaces model.onnx. The speed is
    // reckoned by the 300 MB unpacked, not by the smaller package.
    theirs: () =>
      shell(
        `rm -f *; curl -s -O ${address}/code.example/package.zip; sha256sum package.zip; unzip -q package.zip; sync model.onnx; sha256sum model.onnx`,
      ),
    bytes: member.bytes,
    runs: 3,
    end() {
      // Both entries fetch from this server, so it stops only after the last one, before its
      // folder is removed.
      server.kill()
      rmSync(folder, { recursive: true })
    },
  },
] satisfies Benchmark[]
