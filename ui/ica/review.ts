import { createStore, type StoreApi } from 'zustand'
import { api, baseName, errorMessage, setStake, t, unwrap } from '../shell'
import type { Vote, Votes } from './decisions'
import {
  assinaturaDaDecomposicao,
  earlierReviewName,
  lerRevisao,
  montarRevisao,
  nomeDoArquivoDeRevisao,
  type Refusal,
} from './record'
import { ErroDeTabela, type IcaTable, lerTabelaDeComponentes } from './table'

/** Tables, reviews and headers of long recordings are longer than what is read of a text by default. */
export const MAX_BYTES = 20_000_000

/** Components under review, and how that stands on disk. */
export type Review =
  | { state: 'reading' }
  /** Nothing can be decided, nor saved, before it is read again. */
  | { state: 'failed'; file: 'tabela' | 'revisao'; reason: ErroDeTabela | string }
  | OpenReview

export interface OpenReview {
  state: 'open'
  table: IcaTable
  votes: Votes
  /** Why the review that lies beside the table was not taken. */
  refusal: Refusal | null
  savedAt: string | null
  saving: boolean
  error: string | null
}

/** Who labelled the components: an analysis, and the model that it used. */
export interface Labeller {
  cartao: string
  rotulador: string | null
}

export interface Reviewing {
  store: StoreApi<Review>
  read(): Promise<void>
  /** Decides on a component; null takes the decision back. */
  vote(componente: number, vote: Vote | null, labeller: Labeller): void
  /** Null when the export went well, which leaves what is wrong with the votes in sight. */
  tellExport(error: string | null): void
}

/** Reviews with votes that are not on disk yet: these outlive a look at another run. */
const unsaved = new Map<string, Reviewing>()

export function reviewingOf(path: string): Reviewing {
  return unsaved.get(path) ?? startReviewing(path)
}

function startReviewing(path: string): Reviewing {
  const store = createStore<Review>()(() => ({ state: 'reading' }))
  const reviewPath = nomeDoArquivoDeRevisao(path)
  /** The text of a refused review, until it lies under another name. */
  let refused: string | null = null
  /** Why the latest votes are not on disk. */
  let unsavedReason: string | null = null
  let reading = 0
  const update = (change: Partial<OpenReview>) => store.setState(change)

  /** Null when there is none. */
  async function readSaved(): Promise<string | null> {
    const found = await api.fs.stat(reviewPath)
    if (found.ok) return unwrap(await api.fs.readText(reviewPath, MAX_BYTES))
    // A drive that has gone away answers like a missing file.
    unwrap(await api.fs.readText(path, MAX_BYTES))
    return null
  }

  async function read() {
    const attempt = ++reading
    const show = (review: Review) => attempt === reading && store.setState(review, true)
    show({ state: 'reading' })
    let table: IcaTable
    try {
      table = lerTabelaDeComponentes(unwrap(await api.fs.readText(path, MAX_BYTES)))
    } catch (error) {
      const reason = error instanceof ErroDeTabela ? error : errorMessage(error)
      show({ state: 'failed', file: 'tabela', reason })
      return
    }
    const open = { state: 'open', table, refusal: null, saving: false, error: null } as const
    try {
      const text = await readSaved()
      if (attempt !== reading) return
      refused = null
      if (text === null) return void show({ ...open, votes: new Map(), savedAt: null })
      const saved = lerRevisao(text, assinaturaDaDecomposicao(table.linhas))
      if ('revisao' in saved) {
        const { votos, gravadaEm } = saved.revisao
        show({ ...open, votes: votos, savedAt: gravadaEm || null })
      } else {
        refused = text
        show({ ...open, votes: new Map(), savedAt: null, refusal: saved.recusa })
      }
    } catch (error) {
      show({ state: 'failed', file: 'revisao', reason: errorMessage(error) })
    }
  }

  async function keepRefused() {
    if (refused === null) return
    let number = 1
    while ((await api.fs.stat(earlierReviewName(path, number))).ok) number++
    unwrap(await api.fs.writeFile(earlierReviewName(path, number), refused))
    refused = null
  }

  /** One at a time; votes that come meanwhile go together in one more. */
  async function save(labeller: Labeller) {
    const { saving } = store.getState() as OpenReview
    if (saving) return
    hold(path, reviewing)
    update({ saving: true })
    let written: Votes
    let error: string | null
    do {
      const { votes, table } = store.getState() as OpenReview
      written = votes
      error = null
      try {
        await keepRefused()
        const record = montarRevisao(table.linhas, votes, path, labeller.cartao, labeller.rotulador)
        unwrap(await api.fs.writeFile(reviewPath, JSON.stringify(record, null, 2)))
        update({ savedAt: record.gravadaEm, refusal: null })
      } catch (reason) {
        error = errorMessage(reason)
      }
    } while (written !== (store.getState() as OpenReview).votes)
    unsavedReason = error
    update({ saving: false, error })
    if (error === null) hold(path, null)
  }

  const reviewing: Reviewing = {
    store,
    read,
    vote(componente, vote, labeller) {
      const review = store.getState()
      if (review.state !== 'open') return
      const votes = new Map(review.votes)
      if (vote) votes.set(componente, vote)
      else votes.delete(componente)
      update({ votes, error: null })
      save(labeller)
    },
    tellExport: (error) => update({ error: error ?? unsavedReason }),
  }
  read()
  return reviewing
}

function hold(path: string, reviewing: Reviewing | null) {
  if (reviewing) unsaved.set(path, reviewing)
  else unsaved.delete(path)
  const sentence = () => t('ica.gravacao.pendente', { arquivo: baseName(path) })
  const leave = async () => hold(path, null)
  setStake(`ica ${path}`, reviewing && { sentence, endings: ['reload', 'sign-out', 'quit'], leave })
}
