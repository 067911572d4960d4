/*
 * Checks small helpers of the shell against fixed values: card texts, colour maps, the remembered
 * reviewer, the address, and what the Lab and the Viewer are opened with. Maps play the browser's
 * storage, so that a test can spoil what was written and read it again. The reviewer test signs
 * people in through the shared store, because what is remembered depends on the account.
 */
import { expect, test, vi } from 'vitest'
import type { AuthStatus } from '../../shared/account'
import type { TextKey } from '../../shared/i18n'
import type { RScriptMeta } from '../../shared/scripts'
import { traduzirMeta } from './cardTexts'
import { getColormap } from './colormaps'
import { openLab, openViewer, takeLabRequest, viewerRequest } from './handover'
import type { Translate } from './language'
import { emailPlausivel, gravarRevisor, lerRevisor } from './reviewer'
import { parseRoute } from './router'
import { useStore } from './store'

test('a card takes its texts from the catalogue and keeps its own where that has none', () => {
  const texts: Partial<Record<string, string>> = {
    'catalogo.ligacao.title': 'Linkage',
    'catalogo.ligacao.param.metodo.label': 'Method',
    'catalogo.ligacao.param.metodo.help': 'Never asked for',
    'catalogo.ligacao.param.metodo.opcao.ward.d2': 'Ward',
  }
  // A key without a text comes back unchanged, and that marks the gap: the summary has no entry
  // here and stays "Agrupa".
  const t: Translate = (key: TextKey) => texts[key] ?? key
  const card = {
    id: 'ligacao',
    title: 'Ligação',
    summary: 'Agrupa',
    inputs: { label: 'Tabela', kinds: ['table'], min: 1, max: 1 },
    params: [
      { name: 'metodo', type: 'select', label: 'Método', options: [{ value: ' Ward.D2 ', label: 'Ward 2' }] },
    ],
  } as unknown as RScriptMeta
  // The value " Ward.D2 " finds the entry ending in "ward.d2", so it is trimmed and lowered for
  // the look-up but kept as it was in the card. The help text is not added, because the parameter
  // has no help of its own.
  expect(traduzirMeta(t, card)).toEqual({
    ...card,
    title: 'Linkage',
    params: [{ ...card.params[0], label: 'Method', options: [{ value: ' Ward.D2 ', label: 'Ward' }] }],
  })
})

test.each([
  ['grayscale', 200, [200, 200, 200]],
  ['hot', 191, [255, 209, 26]],
  ['viridis', 128, [33, 144, 141]],
  ['spectral', 153, [254, 214, 144]], // a green of 214.5
  ['jet', 34, [0, 66, 173]],
  ['Hot', 7, [7, 7, 7]],
])('colour map %s at %i', (name, entry, color) => {
  // An entry is three numbers long: entry 34 sits at 102 to 104. "Hot" with a capital is not "hot"
  // and gives plain grey.
  expect(Array.from(getColormap(name).slice(entry * 3, entry * 3 + 3))).toEqual(color)
})

test('the reviewer is remembered, trimmed, and nothing else is taken for one', () => {
  const kept = new Map<string, string>()
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) }
  expect(gravarRevisor(storage, { nome: '  ', email: 'a@b.br' })).toBe(false)
  expect(gravarRevisor(storage, { nome: ' Ana ', email: ' ' })).toBe(true)
  expect(lerRevisor(storage)).toEqual({ nome: 'Ana' })
  for (const stored of ['', 'x{', '[]', '{"email":"a@b.br"}']) {
    // Taking the key from the map spares the test its spelling. Two of the texts are no JSON at
    // all, the other two are JSON without a name.
    kept.set([...kept.keys()][0]!, stored)
    expect(lerRevisor(storage)).toBeNull()
  }
  // Each account has its own, which begins as the account's name.
  const signIn = (id: number, name: string) =>
    useStore.setState({ auth: { state: 'signed-in', session: { user: { id, name } } } as AuthStatus })
  // Set directly, the state does not pass through setAuth, so no loading of cards or R begins.
  signIn(1, 'Ana Lima')
  gravarRevisor(storage, { nome: 'Dra. Ana', email: 'ana@b.br' })
  signIn(2, 'Rui')
  expect(lerRevisor(storage)).toEqual({ nome: 'Rui' })
  signIn(1, 'Ana Lima')
  expect(lerRevisor(storage)).toEqual({ nome: 'Dra. Ana', email: 'ana@b.br' })
  // An empty address passes; one without a dot after the @, with a space or with two @ does not.
  expect(['', 'a@b.br', 'a@b', 'a b@c.br', 'a@@b.br'].map(emailPlausivel)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test('a route is read from the address with its parameters', () => {
  // The encoded question mark does not start a query, and %2B comes back as a plus, where a bare +
  // would be read as a space.
  expect(parseRoute('#/visualizador?path=%2Fdados%2Fa%3Fb%2Bc.nii&revisar=1')).toEqual({
    path: '/visualizador',
    params: { path: '/dados/a?b+c.nii', revisar: '1' },
  })
  expect(parseRoute('')).toEqual({ path: '', params: {} })
})

test('the Lab and the Viewer get what they were opened with; files and parameters only once', () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('location', { hash: '' })
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: kept.set.bind(kept),
    removeItem: kept.delete.bind(kept),
  })
  const route = () => parseRoute(location.hash)

  openLab({ card: 'ligacao', files: ['/dados/a&b.tsv'], added: ['/dados/c.csv'], params: { semente: 7 } })
  expect(takeLabRequest(route())).toEqual({
    card: 'ligacao',
    files: ['/dados/a&b.tsv'],
    added: ['/dados/c.csv'],
    params: { semente: 7 },
  })
  // The first take used up the files and parameters; the card is still answered.
  expect(takeLabRequest(route())).toEqual({ card: 'ligacao' })

  openViewer('/t1 é.nii', { overlay: '/m.nii', review: true })
  expect(viewerRequest(route())).toEqual({
    path: '/t1 é.nii',
    overlay: '/m.nii',
    review: true,
    compare: false,
  })
  openLab()
  expect(viewerRequest(route())).toBeNull()
  vi.unstubAllGlobals()
})
