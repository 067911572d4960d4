import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost, type FakeHost } from '../../../host/fake'
import type { JobEvent, JobRecord } from '../../../shared/jobs'
import type { PackageProgress } from '../../../shared/runtimes'
import { dataOf, paths, useHost } from '../../app'
import { getJob, jobTempDir } from '../../jobs'
import { cancelCompatibilityCheck, runCompatibilityCheck } from '.'

let host: FakeHost
let resources: string

beforeEach(() => {
  resources = mkdtempSync(join(tmpdir(), 'resources '))
  mkdirSync(join(resources, 'r-library'))
  mkdirSync(join(resources, 'tools'))
  host = createFakeHost({ folders: { resources } })
  host.createWindow({} as never)
  useHost(host)
})

/** Starts the check with a program of our own in the place of the one that tries all cards. */
async function check(program: string): Promise<string> {
  writeFileSync(join(resources, 'tools', 'smoke-test-scripts.mjs'), program)
  return dataOf(await runCompatibilityCheck()).jobId
}

async function ended(id: string): Promise<JobRecord> {
  await expect.poll(() => getJob(id)?.finishedAt).toBeTruthy()
  return getJob(id)!
}

const sent = <T>(channel: string) =>
  host.sent.flatMap((message) => (message.channel === channel ? [message.payload as T] : []))

test('what the program prints becomes progress, a report and the end of a job', async () => {
  const lines = [
    'aviso do R',
    'Testando 6 scripts',
    '  a ✓ curto demais',
    '  media ✓ 1.2 s',
    '  media ✗ de novo',
    '  lme ◐ lme4',
    '  meg · Python: mne',
    '  campo ·',
    '  anova ✗ sem coluna',
    '  roc ✗',
    '',
    'Falhas:',
    '  anova: falta a coluna "grupo"',
  ]
  const id = await check(`console.log(${JSON.stringify(lines.join('\n'))}); process.exitCode = 1`)
  expect(await runCompatibilityCheck()).toMatchObject({ ok: false, code: 'ja-em-execucao' })
  const record = await ended(id)
  expect(record).toMatchObject({
    state: 'failed',
    exitCode: 1,
    progress: 100,
    error: 'Funcionam 1 de 6 análises; falharam: 2; não avaliadas: 3.',
  })
  expect(record.artifacts.map(({ value }) => value)).toEqual([6, 1, 2, 3, undefined])
  const file = record.artifacts.at(-1)!.path!
  expect(file).toMatch(/compatibilidade-[\dTZ-]+\.json$/)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    startedAt: record.startedAt,
    total: 6,
    passed: 1,
    failed: [
      { scriptId: 'anova', title: 'anova', error: 'falta a coluna "grupo"' },
      { scriptId: 'roc', title: 'roc', error: 'A análise falhou sem dizer por quê.' },
    ],
    skipped: [
      { scriptId: 'lme', reason: 'Falta no R: lme4' },
      { scriptId: 'meg', reason: 'Falta no Python: mne' },
      { scriptId: 'campo', reason: 'Não há dados de exemplo para esta análise.' },
    ],
    versions: expect.arrayContaining([{ ecosystem: 'r', name: 'MASS', version: expect.any(String) }]),
  })

  const progress = sent<JobEvent>('evt:job').flatMap((event) =>
    event.type === 'progress' ? [event.progress] : [],
  )
  expect(progress).toEqual([17, 33, 50, 67, 83, 99])
  const told = sent<PackageProgress>('evt:package')
  expect(told.filter(({ done }) => done)).toEqual([told.at(-1)])
})

test('a program that ends before its end is no success', async () => {
  const cases: [program: string, error: string][] = [
    ['console.log("Testando 3 scripts\\n  media ✓")', '1 de 3 análises'],
    ['process.exitCode = 4', 'código 4'],
  ]
  for (const [program, error] of cases) {
    const record = await ended(await check(program))
    expect(record).toMatchObject({ state: 'failed', error: expect.stringContaining(error) })
  }
})

test('a check that is stopped ends with its programs, and leaves no files', async () => {
  const id = await check(`
    import { spawn } from 'node:child_process'
    import { mkdtempSync } from 'node:fs'
    import { tmpdir } from 'node:os'
    mkdtempSync(tmpdir() + '/card ')
    console.log('pid ' + spawn('sleep', ['600']).pid)
  `)
  const pid = () =>
    sent<JobEvent>('evt:job').flatMap((event) => (event.type === 'stdout' ? event.text.slice(4) : []))[0]
  await expect.poll(pid).toBeTruthy()
  expect(readdirSync(jobTempDir(id))).toEqual([expect.stringMatching(/^card /)])
  expect([
    cancelCompatibilityCheck('another'),
    cancelCompatibilityCheck(id),
    cancelCompatibilityCheck(id),
  ]).toEqual([false, true, true])
  expect(await ended(id)).toMatchObject({ state: 'canceled', artifacts: [] })
  await expect.poll(() => existsSync(`/proc/${pid()}/cwd/`)).toBe(false)
  expect(existsSync(jobTempDir(id))).toBe(false)
  expect(readdirSync(paths.userDataDir()).filter((name) => name.startsWith('compat'))).toEqual([])
})
