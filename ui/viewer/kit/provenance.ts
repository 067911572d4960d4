import { withoutEnding } from '../../../shared/files'

/** The note beside a figure, for those whose caption is not drawn into the picture. */

export interface ProvenanceItem {
  /** May be empty. */
  rotulo: string
  valor: string
}

const SEPARATOR = ' · '

export function caminhoDaProcedencia(imagePath: string): string {
  return `${withoutEnding(imagePath)}.procedencia.txt`
}

/** The parts of a caption, with the labels that some of them have. */
export function itensDaLegenda(legenda: string): ProvenanceItem[] {
  return legenda.split(SEPARATOR).map((piece) => {
    const at = piece.indexOf(': ')
    return at < 0 ? { rotulo: '', valor: piece } : { rotulo: piece.slice(0, at), valor: piece.slice(at + 2) }
  })
}

export function textoDeProcedencia(
  titulo: string,
  itens: ProvenanceItem[],
  arquivoDaImagem?: string,
): string {
  const width = Math.max(0, ...itens.map(({ rotulo }) => rotulo.length))
  const line = (label: string, value: string) => `${label.padEnd(width)}  ${value}`
  return [
    titulo,
    '='.repeat(titulo.length),
    '',
    ...(arquivoDaImagem ? [line('imagem', arquivoDaImagem), ''] : []),
    ...itens.map(({ rotulo, valor }) => line(rotulo, valor)),
    '',
  ].join('\n')
}
