import { Scroll } from '../shell'
import './runs.css'

/** Several blanks, or a tab, between words hold columns together. */
const COLUMNS = /\S(\t| {2,})\S/

/** A text that a run gave: sentences wrap, and only blocks with columns scroll sideways. */
export function ResultText({ children }: { children: string }) {
  const blocks = children.trim().split(/\n{2,}/)
  return (
    <Scroll className={COLUMNS.test(children) ? 'result-text printed' : 'result-text'}>
      {blocks.map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text doesn't change its order
        <p key={index} className={COLUMNS.test(block) ? 'columns' : undefined}>
          {block}
        </p>
      ))}
    </Scroll>
  )
}
