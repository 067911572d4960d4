import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'

const axe = readFileSync('node_modules/axe-core/axe.min.js', 'utf8')

/** Colours count only when they have faded in; what turns for ever, like a spinner, is not waited for. */
const SETTLED = `Promise.allSettled(
  document.getAnimations()
    .filter((animation) => animation.effect.getComputedTiming().endTime !== Infinity)
    .map((animation) => animation.finished),
)`

/** What keeps people from using the page as it is now. */
export async function seriousFaults(page: Page): Promise<unknown[]> {
  await page.evaluate(`${SETTLED}.then(() => {})`)
  await page.evaluate(axe)
  return page.evaluate(async () => {
    // biome-ignore lint/suspicious/noExplicitAny: axe puts itself among the globals
    const { violations } = await (globalThis as any).axe.run()
    return violations.filter((fault: { impact: string }) => /serious|critical/.test(fault.impact))
  })
}
