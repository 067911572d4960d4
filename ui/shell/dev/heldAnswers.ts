import { createBridge } from '../../../bridge/lumacrest'
import { connectBridge } from '../api'

/** A request to the back end that waits for its answer. */
export interface Asked {
  channel: string
  args: unknown[]
  answer: (value: unknown) => void
}

/** For tests in which answers come when and in the order that they want: all that was asked since. */
export function holdAnswers(): Asked[] {
  const asked: Asked[] = []
  const invoke = (channel: string, args: unknown[]) =>
    new Promise((answer) => {
      asked.push({ channel, args, answer })
    })
  connectBridge(createBridge({ invoke, on: () => () => {} }))
  return asked
}

/** Answers, and ends when all that waited for it has gone on. */
export async function answerTo(asked: Asked | undefined, value: unknown): Promise<void> {
  asked!.answer(value)
  for (let turn = 0; turn < 20; turn++) await null
}
