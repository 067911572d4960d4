import { expect, test } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import { useJobs } from '../runs'
import { connectBridge } from '../shell'
import { installPackages } from '.'

test('once an installation has ended, R is asked again what it has', async () => {
  const asked: string[] = []
  connectBridge(
    createBridge({
      async invoke(channel) {
        asked.push(channel)
        return { ok: true, data: channel === CHANNELS.rInstallPackages ? { jobId: 'i' } : [] }
      },
      on: () => () => {},
    }),
  )
  const run = (id: string, state: string) => ({
    jobs: [{ id, state, inputFiles: [], artifacts: [] } as never],
  })
  expect(await installPackages(['lme4'])).toBe('i')
  for (const step of [run('other', 'failed'), run('i', 'running')]) useJobs.setState(step)
  expect(asked).toEqual([CHANNELS.rInstallPackages])
  for (const step of [run('i', 'succeeded'), run('i', 'succeeded')]) useJobs.setState(step)
  expect(asked).toEqual([CHANNELS.rInstallPackages, CHANNELS.rPackages])
})
