/*
 * Compares the bridge between page and back end with plain HTTP on the same machine, 64 MiB in
 * each direction. On load it starts a real host with an empty page, registers a handler for each
 * direction, attaches to the page and starts a small server. The clock runs inside the page for
 * both sides, so the cost of evaluate itself stays out of the figures.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createHost } from '../host/real'
import type { AppWindow } from '../host/window'
import { debugAddress, removeProfile } from '../tools/launch'
import { attachToPage } from '../tools/request/page'
import type { Benchmark } from './frame'

const BYTES = 64 * 2 ** 20
/**
 * These are 16,777,216 numbers. The largest, 16,777,215, is still a whole number that a 32-bit
 * float holds exactly.
 */
const volume = new Float32Array(BYTES / 4).map((_, i) => i)

/** A page of its own on the real host: nothing but the bridge is measured. */
const folder = mkdtempSync(join(tmpdir(), 'bench-bridge-'))
writeFileSync(join(folder, 'index.html'), '<!doctype html><title>Bridge</title>')
const host = createHost({
  name: 'Bridge',
  version: '1.0.0',
  packaged: true,
  folders: { app: process.cwd(), resources: process.cwd(), userData: folder },
  backgroundColor: '#000',
  texts: () => ({}) as never,
  mayShowPicture: async () => false,
  headless: true,
  testPort: true,
})
await host.lock()
await host.ready
host.handle('down', () => volume)
// Answers with the length alone, so that only the way up carries the weight.
host.handle('up', (_, [sent]) => (sent as Float32Array).length)
const window = host.createWindow({
  title: 'Bridge',
  width: 800,
  height: 600,
  minWidth: 800,
  minHeight: 600,
  backgroundColor: '#000',
}) as AppWindow
await window.load(join(folder, 'index.html'))
const page = await attachToPage(await debugAddress(folder))

const plain = createServer((request, response) => {
  response.setHeader('Access-Control-Allow-Origin', '*')
  // The upload is read and thrown away, and the answer comes after its last byte, so the page
  // waits for the whole transfer.
  if (request.method === 'POST') request.resume().once('end', () => response.end())
  else response.end(new Uint8Array(volume.buffer))
})
// Port 0 lets the system choose a free one, which can be read only once the server listens.
await new Promise<void>((listening) => plain.listen(0, '127.0.0.1', listening))
const address = `http://127.0.0.1:${(plain.address() as AddressInfo).port}`

/** Milliseconds that the page waits for it. */
const inPage = (work: string) => () =>
  page.evaluate(
    `(async () => { const start = performance.now(); ${work}; return performance.now() - start })()`,
  )

// The closing 0 becomes the result of the expression. Without it the whole array would be the
// value to hand back.
await page.evaluate(`globalThis.volume = new Float32Array(${BYTES / 4}).fill(0.5); 0`)

export default [
  {
    name: 'bridge, to the page',
    bytes: BYTES,
    ours: inPage('await lumacrestWindow.invoke("down", [])'),
    beside: 'a plain loopback download',
    theirs: inPage(`await (await fetch("${address}")).arrayBuffer()`),
  },
  {
    name: 'bridge, to the back end',
    bytes: BYTES,
    ours: inPage('await lumacrestWindow.invoke("up", [volume])'),
    beside: 'a plain loopback upload',
    theirs: inPage(`await fetch("${address}", { method: "POST", body: volume })`),
    async end() {
      plain.close()
      // The window closes before its profile is removed, since the folder holds both the page and
      // the user data.
      await window.close()
      await removeProfile(folder)
    },
  },
] satisfies Benchmark[]
