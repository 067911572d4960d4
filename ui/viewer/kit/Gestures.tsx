/** What each key or movement of the hand does. */
export function Gestures({ rows }: { rows: readonly (readonly [keys: string[], does: string])[] }) {
  return (
    <dl className="gestures">
      {rows.map(([keys, does]) => (
        <div key={does}>
          <dt>
            {keys.map((key) => (
              <kbd key={key}>{key}</kbd>
            ))}
          </dt>
          <dd>{does}</dd>
        </div>
      ))}
    </dl>
  )
}
