import { expect, test } from 'vitest'
import { t } from '../../shell'
import { marcadoresDaTabela, tipoDoEvento } from './markers'

test('markers come from whatever columns a table has, in the order of time', () => {
  const markers = marcadoresDaTabela({
    columns: ['time', ' Onset', 'Duration', 'value', 'Trial type', 'Event type'],
    rows: [
      [0, 12.5, 3, 7, null, 'rest'],
      [0, '1,5', '-1', 7, null, ' go '],
      [0, '1.234,5', 1, 7, null, 'lost'],
      [0, -1, 1, 7, null, 'lost'],
      [0, '', 1, 7, null, 'lost'],
      [0, '2e0', null, 7, null, null],
    ],
  })
  expect(markers).toEqual({
    itens: [
      { onset: 1.5, duration: 0, label: 'go' },
      { onset: 2, duration: 0, label: '' },
      { onset: 12.5, duration: 3, label: 'rest' },
    ],
    descartadas: 3,
  })
  expect(marcadoresDaTabela({ columns: ['stage'], rows: [['W']] })).toBeNull()
})

test('the column that names the events is the one that cards read', () => {
  const two = ['a', 'b', 'a', 'b']
  const same = ['x', 'x', 'x', 'x']
  const row = [...Array(64).keys()]
  const faces = row.map((i) => (i % 8 < 2 || i % 8 > 5 ? 'face' : 'house'))
  const events = faces.map((_, i) => (i % 2 ? 'stimulus' : 'fixation'))
  const words = faces.map((_, i) => (i % 5 ? 'red' : 'green'))
  const blocks = row.map((i) => (i % 16 < 8 ? '0-back' : '2-back'))
  const cases = [
    { columns: { condition: ['x', 'x', 'y', 'y'], event: two }, labels: two },
    { columns: { condition: faces, event: events }, labels: events },
    {
      columns: { condition: blocks, event: blocks.map((_, i) => (i % 8 ? 'target' : 'cue')) },
      labels: blocks,
    },
    { columns: { condition: faces, label: words }, labels: faces },
    {
      columns: { condition: faces, stage: faces.map((_, i) => (i < 8 ? 'practice' : 'test')) },
      labels: faces,
    },
    { columns: { event: same, condition: two }, labels: two },
    { columns: { condition: two, event: [1, 2, 3, 4] }, labels: two },
    { columns: { condition: two, event: [8, 9, 8, 9] }, labels: two },
    { columns: { condition: [null, 'x', null, 'y'], event: two }, labels: ['', 'x', '', 'y'] },
    { columns: { condition: same, value: [1, 2, 1, 2] }, labels: ['1', '2', '1', '2'] },
    { columns: { type: same, value: [8.1, 7.9, 8.3, 8] }, labels: same },
    { columns: { trial_type: same, condition: two }, labels: same },
  ]
  for (const { columns, labels } of cases) {
    const rows = labels.map((_, i) => [i, ...Object.values(columns).map((cells) => cells[i]!)])
    const markers = marcadoresDaTabela({ columns: ['onset', ...Object.keys(columns)], rows })
    expect(markers?.itens.map(({ label }) => label)).toEqual(labels)
  }
})

test('markers of one series are of one type, and each sleep stage of its own', () => {
  const stages = [
    'Sleep stage N1',
    'Sleep stage 2',
    'N3',
    'Stage1',
    'SLEEP-S1',
    'Fase N1',
    'Etapa 2',
    'NREM 3',
  ]
  expect(stages.map((label) => tipoDoEvento({ label }, t))).toEqual(stages)
  const labels = ['Stimulus/S  1', 'trial_12 ', 'S 3', 'Button2', '42', '/x', ' ']
  expect(labels.map((label) => tipoDoEvento({ label }, t))).toEqual([
    'Stimulus',
    'trial',
    'S',
    'Button',
    '42',
    '/x',
    t('sinal.eventos.tipo_sem_rotulo'),
  ])
})
