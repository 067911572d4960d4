/** Work that is in no file of the person's own yet, kept so that it outlives the window and its process. */
export interface Draft {
  /** Chosen by whoever keeps it; a later one of the same id takes its place. */
  id: string
  kind: DraftKind
  /** The volume's path, or the card's id; of the Playground, its editor. */
  of: string
  /** The path of the model's output that the mask corrects. */
  proposal?: string
  savedAt: string
}

export const DRAFT_KINDS = ['mask', 'annotations', 'code', 'playground'] as const
export type DraftKind = (typeof DRAFT_KINDS)[number]

export interface DraftContent {
  text: string
  bytes: Uint8Array
}

export type DraftToKeep = Omit<Draft, 'savedAt'> &
  DraftContent & {
    /** The id of whose work it is: the session may have ended since, and somebody else be signed in. */
    person: number
  }
