import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { dataOf, paths, useHost } from '../app'
import { duplicateScript } from '../scripts'
import { getJob, handToJobs, jobEnd, runJob } from '.'

const SECRET = 'segredo-digitado-7f3a'
/** Tells of the secret only its digest, and ends badly when asked to. */
const CODE = `source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
tv_run({
  secret <- tv_param("semente")
  tv_metric("resumo", if (is.null(secret)) "nenhum" else tv_sha256(secret))
  print(tv_input())
  print(Sys.getenv())
  if (isTRUE(tv_param("falhar"))) stop("de propósito")
})`

test('the study’s secret reaches the card and no file', async () => {
  const root = resolve(import.meta.dirname, '../..')
  const host = createFakeHost({ folders: { resources: root, app: root } })
  useHost(host)
  const file = join(paths.userDataDir(), 'a.dcm')
  writeFileSync(file, 'x')
  let project: string | null = null
  handToJobs({ projectHolding: (files) => (files.includes(file) ? project : null) })

  const request = { scriptId: 'desidentificar-dicom', inputFiles: [file], code: CODE }
  const run = async (semente: unknown, params = {}, scriptId = request.scriptId) => {
    const answer = await runJob({ ...request, scriptId, params: { pseudonimo: 'P-01', semente, ...params } })
    if (!answer.ok) return { code: answer.code }
    await jobEnd(answer.data.id)
    const job = getJob(answer.data.id)!
    return {
      origin: job.params.semente,
      digest: job.artifacts.find(({ title }) => title === 'resumo')?.value,
    }
  }

  const typed = await run(` ${SECRET} `)
  expect(typed).toEqual({ origin: 'digitada', digest: expect.stringMatching(/^[0-9a-f]{64}$/) })
  expect(await run(SECRET, { falhar: true })).toEqual(typed)
  const copy = dataOf(await duplicateScript({ id: request.scriptId, title: 'Cópia' }))
  const second = dataOf(await duplicateScript({ id: copy.id, title: 'Cópia da cópia' }))
  expect(await run(SECRET, {}, second.id)).toEqual(typed)
  expect(await run('digitada')).toEqual({ code: 'SEGREDO_DIGITADO' })
  expect(await run('')).toEqual({ origin: '', digest: 'nenhum' })

  project = 'p1'
  const ofProject = await run('')
  expect(ofProject).toEqual({ origin: 'estudo:p1', digest: expect.stringMatching(/^[0-9a-f]{64}$/) })
  project = null
  expect(await run('estudo:p1')).toEqual(ofProject)
  expect(await run('estudo:p2')).toEqual({ code: 'SEGREDO_PERDIDO' })

  const map = join(paths.userDataDir(), 'desidentificacao.json')
  const { semente } = JSON.parse(readFileSync(map, 'utf8')).estudos.p1
  const holding = (text: string) =>
    readdirSync(paths.userDataDir(), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name))
      .filter((path) => readFileSync(path).includes(text))
  expect(holding(SECRET)).toEqual([])
  expect(holding(semente)).toEqual([map])
  expect(JSON.stringify(host.sent)).not.toContain(SECRET)
  expect(JSON.stringify(host.sent)).not.toContain(semente)
})
