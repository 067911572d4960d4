import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { HostTexts } from './dialog-data'
import { createDialogs } from './dialogs'
import type { AppWindow } from './window'

test.skipIf(process.platform === 'win32')(
  'zenity is asked for files, but never for folders, as it could make some',
  async () => {
    const programs = mkdtempSync(join(tmpdir(), 'programs-'))
    writeFileSync(join(programs, 'zenity'), '#!/bin/sh\necho /data/scan.nii', { mode: 0o755 })
    vi.stubEnv('PATH', programs)
    const window = { cover() {}, ask: async () => ({ folder: '/data', names: ['bids'] }) }
    const dialogs = createDialogs({ headless: false, texts: () => ({}) as HostTexts, startFolder: () => '/' })
    const choose = (kind: 'file' | 'folder') => dialogs.open(window as unknown as AppWindow, { kind })
    expect(await choose('file')).toEqual(['/data/scan.nii'])
    expect(await choose('folder')).toEqual(['/data/bids'])
  },
)
