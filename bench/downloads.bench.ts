/*
 * Times the application's downloads beside curl followed by sha256sum, both fetching from a local
 * server in a child process. The server's address arrives as its first message and goes into the
 * environment before any benchmark runs. Each run works in a new folder and answers its own
 * milliseconds, so making and removing the folder isn't counted.
 */
import { execFileSync, fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { publishedFiles } from '../e2e/stand-in/openneuro'
import { createFakeHost } from '../host/fake'
import { dataOf, useHost } from '../main/app'
import { clearDownloads, downloadDataset, listDownloads } from '../main/openneuro'
import { LARGE, SMALL } from './downloads-data'
import { type Benchmark, longestWaitDuring } from './frame'

useHost(createFakeHost())
/**
 * It has to be another process: execFileSync blocks this one while curl waits for answers.
 */
const server = fork('bench/file-server.mjs')
const [standIn] = await once(server, 'message')
process.env.LUMACREST_STAND_IN = standIn

type Version = typeof LARGE | typeof SMALL

async function inNewFolder<T>(work: (folder: string) => T | Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-downloads-'))
  try {
    // Without `await` here the folder would be removed while the work is still writing to it.
    return await work(folder)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function download({ id: datasetId }: Version): Promise<number> {
  return inNewFolder(async (destDir) => {
    const start = performance.now()
    dataOf(await downloadDataset({ datasetId, tag: '1.0.0', destDir, maxFiles: 5000 }))
    // The list is polled every 5 ms, so the time may be a little too long, by about that much.
    while (listDownloads().some(({ state }) => state === 'queued' || state === 'downloading')) await pause(5)
    const ms = performance.now() - start
    if (listDownloads().some(({ state }) => state !== 'done')) throw new Error('A download failed')
    // The list is shared by all runs; entries left in it would be looked at again in the next one.
    clearDownloads()
    return ms
  })
}

function fetchWithCurl(version: Version): Promise<number> {
  return inNewFolder((folder) => {
    const paths = publishedFiles(version).map((_, i) => join(folder, String(i)))
    // Only 'https:/' is replaced, so the second slash stays and the original host becomes the
    // first part of the path on the local server. Files are named by index, which needs no
    // subfolders.
    const requests = publishedFiles(version).map(
      ({ address }, i) => `url = "${address.replace('https:/', standIn)}"\noutput = "${paths[i]}"\n`,
    )
    const list = join(folder, 'requests')
    writeFileSync(list, requests.join(''))
    const start = performance.now()
    const words = ['--fail', '--parallel', '--parallel-max', '3', '--config', list]
    // With --fail an HTTP error makes curl fail instead of saving the error page as the file.
    execFileSync('curl', words, { stdio: 'ignore' })
    execFileSync('sha256sum', paths)
    return performance.now() - start
  })
}

export default [
  {
    name: 'Downloading 1 GB',
    ours: () => download(LARGE),
    beside: 'curl, then sha256sum',
    theirs: () => fetchWithCurl(LARGE),
    bytes: 1_000_000_000,
    runs: 3,
  },
  {
    name: 'Downloading 2,000 small files, each answered in 20 ms',
    ours: () => download(SMALL),
    beside: 'curl with three at a time, then sha256sum',
    theirs: () => fetchWithCurl(SMALL),
    runs: 1,
  },
  {
    name: 'Longest wait of other requests meanwhile',
    ours: () => longestWaitDuring(() => download(SMALL)),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
    runs: 1,
    // The server exits once the channel is closed. This belongs to the last entry, as all of them
    // fetch from it.
    end: () => void server.disconnect(),
  },
] satisfies Benchmark[]
