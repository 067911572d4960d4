import { expect, test, vi } from 'vitest'
import { sampleView } from '../../planes/dev/sampleView'
import { criarMascaraVazia } from '../../segmentation/files'
import { criarSegmento } from '../../segmentation/segments'
import { definirPapel, type TractLayer, tractsOf } from './state'

test('streamlines that find no room in memory are looked up once, and again when the person asks for it', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('requestAnimationFrame', (action: () => void) => setTimeout(action, 16))
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
  const view = sampleView()
  criarMascaraVazia(view)
  criarSegmento(view)
  const lookUp = vi.fn(() => {
    throw new RangeError('Array buffer allocation failed')
  })
  const preparo = Object.defineProperty({}, 'offsets', { get: lookUp })
  const store = tractsOf(view)
  store.setState({ layer: { preparo } as TractLayer })
  for (const times of [1, 2]) {
    definirPapel(view, 1, 'incluir')
    await vi.advanceTimersByTimeAsync(1000)
    expect(lookUp).toHaveBeenCalledTimes(times)
    expect(store.getState()).toMatchObject({ indexing: false, papeis: {}, selection: null })
    expect(store.getState().error).toContain('Array buffer allocation failed')
  }
})
