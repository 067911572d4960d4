import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { launch } from '../launch'
import { prepareCaller } from './in-page'
import { attachSignedIn } from './page'

const USAGE = `Calls members of the page's object "lumacrest" in a signed-in application without a window.

  npm run request -- app.info
  npm run request -- img.nifti '"/path/a.nii"'      arguments are JSON
  npm run request -- prereg:list                    a channel that the object doesn't expose
  npm run request -- --file calls.json              [["jobs.run", {…}], ["$end", "$0.data.id"], …]
  --choose PATH                                     what file and folder dialogs answer

Answers go to the standard output, events to the standard error. "npm run --silent" leaves out npm's own lines.`

type Call = [member: string, ...args: unknown[]]

/** Runs the command; answers the exit code. */
export async function request(words: string[]): Promise<number> {
  let calls: Call[]
  let single: boolean
  let choose: string | undefined
  try {
    ;({ calls, single, choose } = readCommand(words))
  } catch (error) {
    console.error((error as Error).message)
    return 2
  }
  const app = await launch(choose === undefined ? {} : { LUMACREST_CHOOSE: choose })
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.once(signal, () => void app.close().then(() => process.exit(130)))
  }
  try {
    const page = await attachSignedIn(app)
    await page.listen('reportEvent', (json) => process.stderr.write(`${json}\n`))
    const prepare = `globalThis.callMember = (${prepareCaller})({ lumacrest, invoke: lumacrestWindow.invoke, report: reportEvent })`
    await page.evaluate(`${prepare}; 0`)

    const answers: string[] = []
    let failed = false
    for (const [member, ...args] of calls) {
      const call = `callMember(${JSON.stringify(member)}, ${JSON.stringify(args)})`
      try {
        answers.push((await page.evaluate(call)) as string)
      } catch (error) {
        failed = true
        // The page adds where in its code it happened.
        const [message] = (error as Error).message.split('\n    at ')
        answers.push(JSON.stringify({ $error: message }))
      }
    }
    const printed = JSON.parse(single ? answers[0]! : `[${answers.join(',')}]`)
    process.stdout.write(`${JSON.stringify(printed, null, 2)}\n`)
    return failed ? 1 : 0
  } finally {
    await app.close()
  }
}

function readCommand(words: string[]): { calls: Call[]; single: boolean; choose?: string } {
  const { values, positionals } = parseArgs({
    args: words,
    allowPositionals: true,
    options: { file: { type: 'string' }, choose: { type: 'string' } },
  })
  const [member, ...args] = positionals
  const choose = values.choose && fromCaller(values.choose)
  if (values.file !== undefined && !member) {
    const calls: unknown = JSON.parse(readFileSync(fromCaller(values.file), 'utf8'))
    const isCall = (call: unknown) => Array.isArray(call) && typeof call[0] === 'string'
    if (!Array.isArray(calls) || !calls.every(isCall)) {
      throw new Error(
        `${values.file} must hold a list of calls: [["app.info"], ["img.nifti", "/path/a.nii"]]`,
      )
    }
    return { calls, single: false, choose }
  }
  if (!member || values.file !== undefined) throw new Error(USAGE)
  return { calls: [[member, ...args.map(readArgument)]], single: true, choose }
}

/** npm runs us in the project's folder, whatever folder it was called in. */
function fromCaller(path: string): string {
  return resolve(process.env.INIT_CWD ?? '', path)
}

function readArgument(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(`This argument is not JSON: ${text}\nA text needs quotes of its own: '"${text}"'`)
  }
}
