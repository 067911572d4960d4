import { expect, test, vi } from 'vitest'
import type { Lumacrest } from '../../bridge/lumacrest'
import type { AuthStatus } from '../../shared/account'
import { connectBridge } from './api'
import { createKeeper } from './keeper'
import { useStore } from './store'

test('what changes after a save is kept, also when the save came while a draft was written', async () => {
  const kept = new Map<string, string>()
  const writes: (() => void)[] = []
  connectBridge({
    drafts: {
      async keep({ id, text }: { id: string; text: string }) {
        await new Promise<void>((resolve) => writes.push(resolve))
        kept.set(id, text)
        return { ok: true }
      },
      drop: async (id: string) => kept.delete(id),
    },
  } as unknown as Lumacrest)
  useStore.setState({ auth: { state: 'signed-in', session: { user: { id: 1 } } } as AuthStatus })
  let text = 'saved'
  const read = async () => ({ text, bytes: new Uint8Array() })
  const keeper = createKeeper({ kind: 'mask', of: '/t1.nii', waitMs: 1e6, read })

  keeper.change()
  const first = keeper.flush()
  await vi.waitUntil(() => writes.length === 1)
  keeper.settle()
  text = 'later'
  keeper.change()
  writes[0]!()
  await first
  const second = keeper.flush()
  await vi.waitUntil(() => writes.length === 2)
  writes[1]!()
  await second
  expect([...kept.values()]).toEqual(['later'])
})
