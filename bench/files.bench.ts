/*
 * Makes a tree of empty files, opens it as a project and counts the display frames missed while a
 * large folder is opened, filtered and scrolled. The preparations build on each other: the project
 * is opened, then its first folder, then the focus or pointer goes to where the gesture needs it.
 * All gestures share the tree, so it is removed only after the last.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { App } from '../e2e/app'
import type { Benchmark } from './frame'
import { framesMissed, type Gesture } from './frames'

/** 50,000 files, 20,000 of them in the first folder, with names of many scripts and lengths. */
const root = mkdtempSync(join(tmpdir(), 'bench-files-'))
const SCRIPTS = [
  'ressonância',
  'данные',
  '脳画像',
  'תמונה',
  'صورة',
  'क्षेत्र',
  '한국어',
  'sub',
  `sub-${'x'.repeat(150)}`,
]
// Folder 0 gets 20,000 files and the other 300 get 100 each, 50,000 together. The index keeps
// names distinct where the beginnings repeat; the longest name has 182 characters, below the usual
// limit of 255 bytes.
for (let folder = 0; folder <= 300; folder++) {
  const place = join(root, `sub-${String(folder).padStart(3, '0')}`)
  mkdirSync(place)
  for (let i = 0; i < (folder === 0 ? 20_000 : 100); i++)
    writeFileSync(join(place, `${SCRIPTS[i % SCRIPTS.length]}-${i}_task-rest_bold.nii.gz`), '')
}

const ITEM = '[role=treeitem]'

async function openProject({ page }: App) {
  // The folder is passed as an argument, so its path needs no quoting inside the script.
  await page.evaluate((rootPath) => lumacrest.projects.create({ name: 'many', rootPath }), root)
  await page.evaluate(`location.hash = '#/meus-dados'`)
  await page.locator(ITEM).first().focus()
}

async function openLargeFolder(app: App) {
  await openProject(app)
  await app.page.keyboard.press('ArrowRight')
  // An item within an item appears only once the folder's contents are drawn.
  await app.page.locator(`${ITEM} ${ITEM}`).first().waitFor()
}

const gestures: Gesture[] = [
  {
    name: 'Opening and closing a folder of 20,000 files',
    prepare: openLargeFolder,
    // Ten presses, an even number, leave the folder as the run found it.
    async play({ keyboard }) {
      for (let turn = 0; turn < 10; turn++) {
        await keyboard.press('Enter')
        await pause(200)
      }
    },
  },
  {
    name: 'Filtering 20,000 files by name',
    async prepare(app) {
      await openLargeFolder(app)
      await app.page.locator('.find input').focus()
    },
    // Every file name made above contains 'rest_bold', so the whole word still matches all of
    // them. Nine presses then empty the field.
    async play({ keyboard }) {
      await keyboard.type('rest_bold', { delay: 120 })
      for (let i = 0; i < 9; i++) await keyboard.press('Backspace', { delay: 60 })
    },
  },
  {
    name: 'Scrolling through 600 files and folders',
    async prepare(app) {
      await openLargeFolder(app)
      await app.page.locator('.panel .scroll').hover()
    },
    async play({ mouse }) {
      for (const step of [120, -120]) {
        for (let i = 0; i < 60; i++) {
          await mouse.wheel(0, step)
          // About one display frame between steps, which spreads the scrolling over time.
          await pause(16)
        }
      }
    },
  },
]

const benchmarks: Benchmark[] = gestures.map(framesMissed)
const last = benchmarks.at(-1)!
/**
 * Taken out before it is replaced, else the new function would call itself. It closes the windows
 * before the files under them go.
 */
const { end } = last
last.end = async () => {
  await end?.()
  rmSync(root, { recursive: true, force: true })
}

export default benchmarks
