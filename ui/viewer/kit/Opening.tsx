import { Loading, Spinner } from '../../shell'

interface OpeningProps {
  /** For files that may take long. */
  title?: string
  text: string
}

/** Stands in the place of a file while it is read. */
export function Opening({ title, text }: OpeningProps) {
  if (!title) return <Loading text={text} />
  return (
    <div className="empty" role="status">
      <Spinner large />
      <h3>{title}</h3>
      <p>{text}</p>
    </div>
  )
}
