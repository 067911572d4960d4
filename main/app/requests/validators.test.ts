import { beforeAll, expect, test } from 'vitest'
import { createFakeHost } from '../../../host/fake'
import { useHost } from '../platform'
import { updateSettings } from '../settings'
import {
  exigirCaminho,
  exigirCaminhoPermitido,
  exigirId,
  exigirInteiro,
  exigirNomeDeObjetoR,
  exigirObjeto,
  exigirTexto,
  listaDeFiltros,
  listaDeTextos,
  textoOpcional,
} from './validators'

beforeAll(() => useHost(createFakeHost()))

const accepted: [string, () => unknown, unknown][] = [
  ['a text loses the blanks around it', () => exigirTexto('  olá \n', 'campo.x'), 'olá'],
  ['lengths count the trimmed text', () => exigirTexto(` ${'a'.repeat(4000)} `, 'campo.x').length, 4000],
  ['null is no optional text', () => textoOpcional(null, 'campo.x'), undefined],
  ['an id of 128 characters', () => exigirId('a'.repeat(128), 'campo.x').length, 128],
  ['3.0 is whole', () => exigirInteiro(3.0, 'campo.x', 0, 10), 3],
  [
    'a path is resolved, with the blank it ends with',
    () => exigirCaminho(' /dados//a/../b ', 'campo.x'),
    '/dados/b ',
  ],
  ['no filters', () => listaDeFiltros([]), undefined],
  [
    'filters are cleaned, never refused',
    () =>
      listaDeFiltros([
        { name: ' Volumes ', extensions: ['nii', 'nii.gz', 5, '*'] },
        { name: 'Pontos', extensions: ['nii.gz'] },
        null,
        'x',
      ]),
    [{ name: 'Volumes', extensions: ['nii', '*'] }],
  ],
  [
    'twenty filters are kept',
    () => listaDeFiltros(Array(25).fill({ name: 'a', extensions: ['b'] }))?.length,
    20,
  ],
]
test.each(accepted)('%s', (_, check, expected) => expect(check()).toEqual(expected))

const refused: [string, () => unknown, string, string?][] = [
  ['a long text', () => exigirTexto('a'.repeat(4001), 'campo.titulo'), 'O texto de "título" é longo demais.'],
  ['blanks only', () => exigirTexto(' \n', 'campo.email'), 'Preencha o campo "e-mail".'],
  [
    'a hidden NUL',
    () => exigirTexto('a\0b', 'campo.x'),
    'O campo "x" contém um caractere que não pode ser usado.',
  ],
  [
    'a long id, before its form',
    () => exigirId('-'.repeat(129), 'campo.x'),
    'O texto de "x" é longo demais.',
  ],
  ['an id that could be an option', () => exigirId('-rf', 'campo.x'), 'O campo "x" só aceita letras'],
  ['a number as text', () => exigirInteiro('3', 'campo.x', 0, 10), 'O campo "x" precisa ser um número.'],
  [
    'out of range first',
    () => exigirInteiro(11.5, 'campo.x', 0, 10),
    'O campo "x" precisa ficar entre 0 e 10.',
  ],
  [
    'then not whole',
    () => exigirInteiro(2.5, 'campo.x', 0, 10),
    'O campo "x" precisa ser um número inteiro.',
  ],
  ['a list is no record', () => exigirObjeto([], 'campo.execucao'), 'Os dados de "execução"'],
  [
    'three of two items',
    () => listaDeTextos(['a', 'b', 'c'], 'campo.pacotes', 2),
    'A lista "pacotes" aceita no máximo 2',
  ],
  ['the item at fault', () => listaDeTextos(['a', ''], 'campo.pacotes', 2), 'Preencha o campo "pacotes[1]".'],
  [
    'a relative path',
    () => exigirCaminho('dados/a.nii', 'campo.x'),
    'Informe o caminho completo',
    'path-relative',
  ],
  [
    'an outside path',
    () => exigirCaminhoPermitido('/etc/passwd', 'campo.x'),
    'Só é possível abrir',
    'path-forbidden',
  ],
  ['an odd R name', () => exigirNomeDeObjetoR('1x', 'campo.x'), 'O nome do objeto R', 'invalid-object-name'],
]
test.each(refused)('refuses %s', (_, check, message, code = 'invalid-argument') => {
  expect(check).toThrow(expect.objectContaining({ message: expect.stringContaining(message), code }))
})

test('names the field in the language in use', () => {
  updateSettings({ language: 'en' })
  expect(() => listaDeTextos(['a', ''], 'campo.pacotes', 2)).toThrow('"packages[1]"')
})
