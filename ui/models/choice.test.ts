import { expect, test } from 'vitest'
import type { RScriptMeta } from '../../shared/scripts'
import { useStore } from '../shell'
import { modelParameters } from './choice'

const select = (name: string, ...values: string[]) => ({
  name,
  type: 'select',
  default: values[0],
  options: values.map((value) => ({ value, label: value })),
})

test('a card that runs one of several models opens with the chosen one', () => {
  const tags = ['cbramod-eeg', 'labram-eeg', 'eeg']
  const params = [select('unidade', 'sujeito', 'registro'), select('extrator', 'cbramod', 'labram')]
  useStore.setState({ scripts: [{ id: 'learn', tags, params }] as unknown as RScriptMeta[] })
  expect(modelParameters('learn', 'labram-eeg')).toEqual({ unidade: 'sujeito', extrator: 'labram' })
  expect(modelParameters('learn', 'synthstrip')).toBeUndefined()
  expect(modelParameters(undefined, 'labram-eeg')).toBeUndefined()
})
