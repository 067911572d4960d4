import { messageOf } from '../../shared/result'
import { codeOf } from '../app'

const SENTENCES = new Map([
  ['ENOENT', 'Arquivo ou pasta não encontrado.'],
  ['EACCES', 'Sem permissão de acesso ao caminho informado.'],
  ['EPERM', 'Sem permissão de acesso ao caminho informado.'],
  ['EISDIR', 'O caminho informado é uma pasta, não um arquivo.'],
  ['ENOTDIR', 'O caminho informado não é uma pasta.'],
  ['EMFILE', 'Muitos arquivos abertos ao mesmo tempo. Tente novamente.'],
  ['ENFILE', 'Muitos arquivos abertos ao mesmo tempo. Tente novamente.'],
])

/** Why work with a file failed, as a sentence. */
export function fileReasonOf(error: unknown): string {
  return SENTENCES.get(codeOf(error) ?? '') ?? messageOf(error)
}
