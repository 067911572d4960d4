/*
 * Runs the settings and the workspace folder together on a fake host, with real files in its user
 * data folder. Each test starts on a new host and so with new settings state; giving the old
 * `userData` folder to another host stands for a restart, as the state is then read from disk
 * again. Listeners are kept in one set for the whole module, not per host, so a test that adds one
 * has to stop it.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import type { SettingsPatch } from '../../shared/app'
import { getSettings, onSettingsChanged, paths, t, updateSettings, useHost } from '.'

const inUserData = (name: string) => join(paths.userDataDir(), name)
const readBack = (name: string) => JSON.parse(readFileSync(inUserData(name), 'utf8'))

beforeEach(() => useHost(createFakeHost()))

test('a patch changes what is valid and leaves the rest alone', () => {
  const file = inUserData('a-file')
  writeFileSync(file, '')
  const accepted: [object, object][] = [
    [{ offlineGraceDays: 30.4 }, { offlineGraceDays: 30 }],
    [{ language: ' PT_br' }, { language: 'pt' }],
    [{ language: 'Auto' }, { language: 'auto' }],
    [{ assistantContextLevel: 'COMPLETO' }, { assistantContextLevel: 'completo' }],
    [{ portalUrl: ' HTTPS://Portal.Example:443/lab// ' }, { portalUrl: 'https://portal.example/lab' }],
    [{ rscriptPath: '/opt/R/../Rscript ' }, { rscriptPath: '/opt/Rscript' }],
    [{ rscriptPath: null }, { rscriptPath: null }],
    [{ editor: { fontSize: 9.5, tabSize: 9 } }, { editor: { ...getSettings().editor, fontSize: 10 } }],
    [{ viewer: { defaultColormap: 'hot' } }, { viewer: { ...getSettings().viewer, defaultColormap: 'hot' } }],
  ]
  // The updates add up, so each row is matched only on what it names. In the editor row 9.5 rounds
  // to 10 and is kept, while a `tabSize` of 9 is over the limit of 8 and leaves the old value.
  for (const [patch, expected] of accepted) {
    expect(updateSettings(patch as SettingsPatch)).toMatchObject(expected)
  }

  const before = getSettings()
  const listener = vi.fn()
  const stop = onSettingsChanged(listener)
  // The first entry is the current record itself: valid but equal, so it must not reach the
  // listener either. A `fontSize` of 24.5 rounds to 25 and is refused, and 'Hot' fails because
  // colormap names are compared with their case.
  const refused = [
    before,
    { offlineGraceDays: 31 },
    { offlineGraceDays: '7' },
    { offlineGraceDays: Number.NaN },
    { language: 'fr' },
    { telemetry: true },
    { portalUrl: 'ftp://portal.example' },
    { portalUrl: null },
    { rscriptPath: 'Rscript' },
    { workspacePath: file },
    { viewer: 'all' },
    { viewer: { defaultColormap: 'Hot', interpolate: null } },
    { editor: { fontSize: 24.5 } },
    { unknown: 1 },
    null,
  ]
  for (const patch of refused) expect(updateSettings(patch as SettingsPatch)).toEqual(before)
  expect(listener).not.toHaveBeenCalled()
  stop()
})

test('a stored record is checked like a patch, and written whole', () => {
  const folder = paths.userDataDir()
  writeFileSync(
    inUserData('settings.json'),
    '{"viewer":{"interpolate":false},"offlineGraceDays":99,"language":"es","old":1}',
  )
  // 99 is beyond the limit of 30, so the default of 7 stands, while the valid members of the same
  // file are kept.
  expect(getSettings()).toMatchObject({ offlineGraceDays: 7, language: 'es', viewer: { interpolate: false } })
  const next = updateSettings({ syncHistoryWithPortal: false })
  expect(readBack('settings.json')).toEqual(next)
  // On another computer the folder that it names isn't the one in use.
  useHost(createFakeHost({ folders: { userData: folder } }))
  // No workspace was chosen, so only settings.json names the first host's folder. The second host
  // uses its own and shows the recorded one beside it.
  const shown = { workspacePath: paths.workspaceDir(), otherWorkspacePath: next.workspacePath }
  expect(getSettings()).toEqual({ ...next, ...shown })
})

test('a failing listener keeps nobody else from hearing of a change', () => {
  const heard: string[] = []
  const stops = [
    onSettingsChanged(() => {
      throw new Error('broken')
    }),
    onSettingsChanged((next, previous) => {
      heard.push(`${previous.language} ${next.language}`)
      // Each listener gets its own clones, so this assignment doesn't reach the stored settings.
      next.language = 'pt'
    }),
  ]
  updateSettings({ language: 'en' })
  expect(heard).toEqual(['auto en'])
  expect(getSettings().language).toBe('en')
  for (const stop of stops) stop()
})

test('the workspace moves, is remembered, and can be repaired by choosing it again', () => {
  const userData = paths.userDataDir()
  const chosen = inUserData('chosen/here')
  updateSettings({ workspacePath: `${chosen}/` })
  expect(existsSync(join(chosen, 'downloads'))).toBe(true)
  expect(readBack('workspace-path.json')).toEqual({ path: chosen })
  const startAgain = () => useHost(createFakeHost({ folders: { userData } }))
  startAgain()
  expect(paths.workspaceDir()).toBe(chosen)

  // Now settings.json still names the chosen folder, but the default is in use. A patch without
  // `workspacePath` leaves it so. Choosing the same folder again changes nothing in the record,
  // and moves the workspace only because it differs from the folder in use.
  rmSync(inUserData('workspace-path.json'))
  startAgain()
  updateSettings({ offlineGraceDays: 3 })
  expect(paths.workspaceDir()).toBe(paths.defaultWorkspaceDir())
  updateSettings({ workspacePath: chosen })
  expect(paths.workspaceDir()).toBe(chosen)
  expect(readBack('workspace-path.json')).toEqual({ path: chosen })
})

test('a workspace that is gone is not made anew, and the first start makes the default one', () => {
  const userData = paths.userDataDir()
  paths.ensureDirs()
  expect(existsSync(join(paths.defaultWorkspaceDir(), 'downloads'))).toBe(true)
  const drive = inUserData('drive')
  updateSettings({ workspacePath: join(drive, 'estudo') })
  rmSync(drive, { recursive: true })
  // While the folder is missing, `ensureDirs` must not create it, yet it stays the chosen one;
  // once it is back, its subfolder is made again.
  for (const back of [false, true]) {
    if (back) mkdirSync(join(drive, 'estudo'), { recursive: true })
    useHost(createFakeHost({ folders: { userData } }))
    paths.ensureDirs()
    expect(existsSync(join(drive, 'estudo', 'downloads'))).toBe(back)
    expect(paths.workspaceDir()).toBe(join(drive, 'estudo'))
  }
  // Nor does one that can't even be asked for keep the application from starting.
  rmSync(drive, { recursive: true })
  writeFileSync(drive, 'a file by now')
  expect(paths.ensureDirs).not.toThrow()
})

test('a change that can not be written is refused and changes nothing', () => {
  const heard = vi.fn()
  const stop = onSettingsChanged(heard)
  const before = getSettings()
  // Moving the workspace comes first in `updateSettings`, so in the second row the failure comes
  // before the settings record is touched.
  for (const [file, patch] of [
    ['settings.json', { language: 'en' }],
    ['workspace-path.json', { workspacePath: inUserData('outra') }],
  ] as const) {
    mkdirSync(inUserData(`${file}.tmp`)) // the temporary file can't be written
    expect(() => updateSettings(patch)).toThrow()
  }
  expect(getSettings()).toEqual(before)
  expect(paths.workspaceDir()).toBe(before.workspacePath)
  expect(heard).not.toHaveBeenCalled()
  stop()
})

test('an unreadable workspace record means the default folder', () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A path that is no string falls back silently, while text that can't be parsed also warns. The
  // spy's count runs on across both rows.
  for (const [text, warnings] of [
    ['{"path":5}', 0],
    ['{', 1],
  ] as const) {
    useHost(createFakeHost())
    writeFileSync(inUserData('workspace-path.json'), text)
    expect(paths.workspaceDir()).toBe(paths.defaultWorkspaceDir())
    expect(warned).toHaveBeenCalledTimes(warnings)
  }
  warned.mockRestore()
})

test('texts follow the setting, else the system, else Portuguese', () => {
  for (const [locale, text] of [
    ['es_MX', 'Cerrar'],
    ['de-DE', 'Fechar'],
  ] as const) {
    useHost(createFakeHost({ facts: { locale } }))
    expect(t('acao.fechar')).toBe(text)
  }
  // The host still has the German locale of the last row, so only the setting can bring English.
  updateSettings({ language: 'en' })
  expect(t('acao.fechar')).toBe('Close')
})
