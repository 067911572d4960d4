import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type App, openApp } from './app'
import type { StandIn } from './stand-in'

/** Starts the application so that it knows these models' weights, fetches them from the stand-in and can run them. */
export function openWithModels(standIn: StandIn, models: Record<string, unknown>): Promise<App> {
  const data = join(mkdtempSync(join(tmpdir(), 'models-')), 'models.json')
  writeFileSync(data, JSON.stringify(models))
  return openApp({
    environment: {
      LUMACREST_STAND_IN: standIn.address,
      LUMACREST_MODELS_DATA: data,
      TV_PYTHON: '/usr/bin/python3',
    },
  })
}
