import type { IncomingMessage } from 'node:http'
import type { Language, Text } from './language'
import { REFUSALS } from './texts'

export interface Answer {
  status: number
  headers?: Record<string, string>
  body?: string
}

/** Ends a request with this status and sentence. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly text: Text,
  ) {
    super(text[1])
  }
}

export interface PortalRequest {
  method: string
  path: string
  language: Language
  headers: IncomingMessage['headers']
  body(limitBytes?: number): Promise<string>
}

/** Reads on past the limit without keeping it, so that the sender gets to see the refusal. */
export async function readBody(request: IncomingMessage, limitBytes = 64 * 1024): Promise<string> {
  const pieces: Buffer[] = []
  let length = 0
  for await (const piece of request as AsyncIterable<Buffer>) {
    length += piece.length
    if (length <= limitBytes) pieces.push(piece)
    else pieces.length = 0
  }
  if (length > limitBytes) throw new Refusal(413, REFUSALS.tooLarge)
  return Buffer.concat(pieces).toString('utf8')
}
