/*
 * Times commands in the application's R session as the page experiences them, beside a fixed
 * allowance and a plain Rscript. While the module loads, it launches the application, attaches to
 * its page, logs in and starts the session, in that order. Both benchmarks use that one session,
 * and the last one closes the application.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { launch } from '../tools/launch'
import { attachToPage } from '../tools/request/page'
import type { Benchmark } from './frame'

const LINES = 'for (i in 1:100000) cat("linha", i, "\\n")'

const app = await launch()
const page = await attachToPage(app.debugAddress)
await page.evaluate(`lumacrest.auth.login(${JSON.stringify({ ...app.account, remember: false })})`)
await page.evaluate('lumacrest.r.session.start()')

/** Milliseconds until the page has the answers to so many commands, one after the other: the median of one. */
function answers(code: string, times: number): Promise<unknown> {
  // The loop and its clock run inside the page, so the debugging connection adds nothing to the
  // times. Of 100 sorted times the one at index 50 is answered, of a single one that at index 0.
  return page.evaluate(`(async () => {
    const times = []
    for (let n = 0; n < ${times}; n++) {
      const start = performance.now()
      const { data } = await lumacrest.r.session.eval(${JSON.stringify(code)})
      if (!data?.ok) throw new Error(data?.error)
      times.push(performance.now() - start)
    }
    return times.sort((a, b) => a - b)[times.length >> 1]
  })()`)
}

/** Without the time that R takes to start. */
async function printPlainly(): Promise<number> {
  const child = spawn('Rscript', ['-e', `cat("\\n"); ${LINES}`], { stdio: ['ignore', 'pipe', 'inherit'] })
  // The empty line that R prints first tells that it is up, and the clock starts there.
  await once(child.stdout, 'data')
  const start = performance.now()
  // The output has to be drained: a stream emits no end while data is left unread.
  child.stdout.resume()
  await once(child.stdout, 'end')
  return performance.now() - start
}

export default [
  {
    name: 'A small command in the R session, as the page waits',
    ours: () => answers('1 + 1', 100),
    beside: 'the 20 ms allowed',
    theirs: () => 20,
  },
  {
    name: 'A hundred thousand printed lines',
    ours: () => answers(LINES, 1),
    beside: 'an Rscript writing into a pipe',
    theirs: printPlainly,
    end: app.close,
  },
] satisfies Benchmark[]
