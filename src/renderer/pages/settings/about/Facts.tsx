/** Each row is a name and its value. */
export function Facts({ rows }: { rows: string[][] }) {
  // The key joins name and value: rows may share a name, but two rows equal in both would clash.
  return (
    <dl className="-mt-3 -mb-2 divide-y">
      {rows.map(([name, value]) => (
        <div key={`${name} ${value}`} className="flex flex-wrap justify-between gap-x-6 py-2.5">
          <dt className="text-tx2">{name}</dt>
          <dd className="tabular-nums">
            <bdi>{value}</bdi>
          </dd>
        </div>
      ))}
    </dl>
  )
}
