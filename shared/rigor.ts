/** Records that let an analysis be audited and run again; their owners fill them in. */
export type RigorRecord = Record<string, unknown>
