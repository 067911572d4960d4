import { expect, test } from 'vitest'
import { normalizePortalUrl } from './portal-address'

test.each([
  [' portal.lab.br ', 'https://portal.lab.br'],
  ['127.0.0.1:47821', 'https://127.0.0.1:47821'],
  ['http://127.0.0.1:47821/lab//', 'http://127.0.0.1:47821/lab'],
  ['HTTPS://ana:segredo@Lab.br/x/API/v1/?a=1#b', 'https://lab.br/x'],
  ['ftp://lab.br', ''],
  ['https://', ''],
  ['  ', ''],
  [null, ''],
])('%j is %j', (typed, kept) => expect(normalizePortalUrl(typed)).toBe(kept))
