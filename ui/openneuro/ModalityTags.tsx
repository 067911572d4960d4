import { Tag } from '../shell'

export interface ModalityTagsProps {
  modalities: readonly string[]
  /** How many there is room for; the last tag counts the others. */
  most?: number
}

export function ModalityTags({ modalities, most = modalities.length }: ModalityTagsProps) {
  const rest = modalities.slice(most)
  return (
    <>
      {modalities.slice(0, most).map((modality) => (
        <Tag key={modality} variant="mod exact">
          {modality}
        </Tag>
      ))}
      {rest.length > 0 && <Tag title={rest.join(', ')}>+{rest.length}</Tag>}
    </>
  )
}
