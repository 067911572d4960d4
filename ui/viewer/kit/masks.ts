import type { Affine, Triple } from '../../../shared/imaging'

// The segmentations being edited in the open viewers, for others to use as they change, without a file between them.

export interface Segment {
  /** From 1 to 255, as it stands in the labels. */
  id: number
  /** The number that stands for it in files. */
  valor: number
  /** Of a lesion, the segment of its class: in files they have one number. */
  classe?: number
  nome: string
  cor: string
  visivel: boolean
  bloqueado: boolean
}

export interface LiveMaskEntry {
  /** The path of the volume that is segmented. */
  chave: string
  rotulo: string
  dims: Triple
  /** The editor's own labels, which change under the reader: another version tells when. */
  rotulos: Uint8Array
  segmentos: readonly Segment[]
  afim: Affine | null
  segmentoAtivo: number
  versao: number
}

type Subscriber = (entries: readonly LiveMaskEntry[]) => void

const entries = new Map<string, LiveMaskEntry>()
const subscribers = new Set<Subscriber>()

/** To be called after every change of the labels. Without a version, it is the next one. */
export function publicarMascara(entry: Omit<LiveMaskEntry, 'versao'> & { versao?: number }) {
  const versao = entry.versao ?? (entries.get(entry.chave)?.versao ?? 0) + 1
  entries.set(entry.chave, { ...entry, versao })
  notify()
}

export function retirarMascara(chave: string) {
  if (entries.delete(chave)) notify()
}

/** Tells the subscriber what there is, now and after each change. Answers how to stop that. */
export function assinarMascaras(subscriber: Subscriber): () => void {
  subscribers.add(subscriber)
  subscriber([...entries.values()])
  return () => {
    subscribers.delete(subscriber)
  }
}

function notify() {
  const all = [...entries.values()]
  for (const subscriber of [...subscribers]) subscriber(all)
}
