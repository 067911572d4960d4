/*
 * Tells the user why R cannot be used, in Portuguese, English and Spanish: it was not found, was
 * not checked yet, is too old, or the given program is not Rscript. Where the user can act, the
 * text points to installing R or to giving the path of Rscript in Settings. The whole table goes
 * to `textos` in one call, whose result is exported.
 */
import { textos } from '../../familia'

/**
 * In `versao_antiga`, `{versao}` is the release found and opens the English sentence, so it has to
 * include the name R. `{minimo}` takes only the major number because ".0" is already written after
 * it: 4 gives "R 4.0", while 4.0 would give "R 4.0.0". `instalacao_ausente` has "4.0" typed in, so
 * raising the minimum means changing those three strings too. No full stop follows `{url}`, which
 * keeps punctuation out of the link.
 */
export default textos({
  'erro.r.argumentos_invalidos': [
    'Os argumentos passados ao R não são válidos.',
    'The arguments passed to R are not valid.',
    'Los argumentos pasados a R no son válidos.',
  ],
  'erro.r.caminho_vazio': [
    'Informe o caminho completo do Rscript.',
    'Give the full path of Rscript.',
    'Indique la ruta completa de Rscript.',
  ],
  'erro.r.deteccao_falhou': [
    'Não foi possível procurar o R neste computador. Tente detectar de novo ou indique o caminho do Rscript em Configurações.',
    'R could not be looked for on this computer. Try detecting again, or give the path of Rscript in Settings.',
    'No se pudo buscar R en este equipo. Intente detectarlo de nuevo o indique la ruta de Rscript en Configuración.',
  ],
  'erro.r.instalacao_ausente': [
    'Nenhuma instalação do R foi encontrada. Instale o R 4.0 ou superior ou indique o caminho do Rscript em Configurações.',
    'No installation of R was found. Install R 4.0 or later, or give the path of Rscript in Settings.',
    'No se encontró ninguna instalación de R. Instale R 4.0 o superior o indique la ruta de Rscript en Configuración.',
  ],
  'erro.r.nao_e_rscript': [
    'O programa "{arquivo}" não respondeu como um Rscript.',
    'The program "{arquivo}" did not answer as Rscript does.',
    'El programa "{arquivo}" no respondió como un Rscript.',
  ],
  'erro.r.nao_encontrado': [
    'O R não foi encontrado neste computador.',
    'R was not found on this computer.',
    'No se encontró R en este equipo.',
  ],
  'erro.r.nao_executavel': [
    '"{arquivo}" não é um programa que possa ser executado.',
    '"{arquivo}" is not a program that can be run.',
    '"{arquivo}" no es un programa que se pueda ejecutar.',
  ],
  'erro.r.nao_verificado': [
    'O R deste computador ainda não foi verificado.',
    'R has not been checked on this computer yet.',
    'Aún no se ha verificado R en este equipo.',
  ],
  'erro.r.versao_antiga': [
    'Foi encontrado {versao}, mas os cartões precisam do R {minimo}.0 ou superior. Instale uma versão atual a partir de {url}',
    '{versao} was found, but the cards need R {minimo}.0 or later. Install a current version from {url}',
    'Se encontró {versao}, pero las tarjetas necesitan R {minimo}.0 o superior. Instale una versión actual desde {url}',
  ],
})
