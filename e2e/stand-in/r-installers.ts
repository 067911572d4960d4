import { createHash } from 'node:crypto'
import type { Reply, StandIn } from '.'
import { madeUpBytes } from './reply'

const SITE = 'https://cran.r-project.org/bin'

/** Plays the pages from which R itself is downloaded. The installers hold nothing that runs. */
export function publishRInstallers(standIn: StandIn, reply: Reply = {}): void {
  const content = madeUpBytes(300_000)
  const page = (text: string): Reply => ({
    content: Buffer.from(text),
    headers: { 'Content-Type': 'text/html' },
  })
  // 4.10.0 is the newest only when the parts are compared as numbers; as text, 4.9.1 would win.
  const names = ['R-4.3.3-win.exe', 'R-4.10.0-win.exe', 'R-4.9.1-win.exe']
  const links = names.map((name) => `<a href="${name}">${name}</a>`)
  standIn.answer(`${SITE}/windows/base/`, page(links.join('\n')))
  const md5 = createHash('md5').update(content).digest('hex')
  standIn.answer(`${SITE}/windows/base/md5sum.R-4.10.0.txt`, page(`${md5.toUpperCase()} *R-4.10.0-win.exe\n`))
  standIn.answer(`${SITE}/windows/base/R-4.10.0-win.exe`, { content, ...reply })
}
