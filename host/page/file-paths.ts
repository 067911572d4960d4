import { request } from './connection'

let last = 0

/** Only the browser itself knows where a file lies; it is asked about the files of this hidden field. */
export async function pathsOf(files: File[]): Promise<string[]> {
  const transfer = new DataTransfer()
  for (const file of files) transfer.items.add(file)
  const field = document.createElement('input')
  field.type = 'file'
  field.multiple = true
  field.hidden = true
  field.id = `lumacrest-files-${++last}`
  field.files = transfer.files
  document.body.append(field)
  try {
    return (await request('host:paths', field.id)) as string[]
  } finally {
    field.remove()
  }
}
