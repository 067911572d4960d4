interface FactsTableProps {
  /** Of the two columns, for those who hear the table. */
  heads?: readonly [string, string]
  rows: readonly (readonly [name: string, value: string])[]
}

/** Names and what they amount to; long values are cut, and told whole by their tooltips. */
export function FactsTable({ heads, rows }: FactsTableProps) {
  return (
    <table className="facts-table">
      {heads && (
        <thead className="unseen">
          <tr>
            <th>{heads[0]}</th>
            <th>{heads[1]}</th>
          </tr>
        </thead>
      )}
      <tbody>
        {rows.map(([name, value]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            <td title={value}>{value}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
