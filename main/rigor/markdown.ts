/** How the documents of packages write what is not text. */

export function row(...cells: string[]): string {
  // A file's name may hold what parts the cells.
  return `| ${cells.map((cell) => cell.replaceAll('|', '\\|')).join(' | ')} |`
}

export function code(text: string): string {
  return text.includes('`') ? `\`\` ${text} \`\`` : `\`${text}\``
}
