import type { EnvironmentDifference, EnvironmentPart } from '../../../shared/environment'
import type { TextKey } from '../../../shared/i18n'
import { t } from '../../app'
import { normalizarAmbiente } from './snapshot'

/** What changed between two runs' software, each row with its sentence. */
export function compararAmbientes(earlier: unknown, later: unknown): EnvironmentDifference[] {
  const a = normalizarAmbiente(earlier)
  const b = normalizarAmbiente(later)
  /** A package that nobody asked for isn't missing. */
  const onlyLoaded = new Set([...a.loaded, ...b.loaded])
  const known = (part: EnvironmentPart) => ![a, b].some(({ naoConsultado }) => naoConsultado.includes(part))
  const engines: [EnvironmentDifference['escopo'], string, string, string, TextKey][] = [
    ['app', 'Lumacrest', a.app, b.app, 'rigor.ambiente.app_versao'],
    ['plataforma', 'plataforma', a.plataforma, b.plataforma, 'rigor.ambiente.plataforma'],
    ['r', 'R', a.r.versao, b.r.versao, 'rigor.ambiente.r_versao'],
    ['python', 'Python', a.python.versao, b.python.versao, 'rigor.ambiente.python_versao'],
  ]
  return [
    ...engines
      .filter(([, , antes, depois]) => antes && depois && antes !== depois)
      .map(([escopo, nome, antes, depois, chave]) => ({
        escopo,
        nome,
        antes,
        depois,
        frase: t(chave, { antes, depois }),
      })),
    ...(known('pacotes-r')
      ? comparePackages('pacote-r', 'rigor.ambiente.pacote_r', a.pacotesR, b.pacotesR).filter(
          ({ nome, antes, depois }) => (antes && depois) || !onlyLoaded.has(nome),
        )
      : []),
    ...(known('pacotes-python')
      ? comparePackages('pacote-python', 'rigor.ambiente.pacote_py', a.pacotesPy, b.pacotesPy)
      : []),
  ]
}

function comparePackages(
  escopo: 'pacote-r' | 'pacote-python',
  chave: 'rigor.ambiente.pacote_r' | 'rigor.ambiente.pacote_py',
  earlier: Record<string, string>,
  later: Record<string, string>,
): EnvironmentDifference[] {
  const names = [...new Set([...Object.keys(earlier), ...Object.keys(later)])].sort()
  return names.flatMap((nome) => {
    const antes = Object.hasOwn(earlier, nome) ? earlier[nome]! : ''
    const depois = Object.hasOwn(later, nome) ? later[nome]! : ''
    if (antes === depois) return []
    const frase = !antes
      ? t(`${chave}_novo`, { nome, versao: depois })
      : !depois
        ? t(`${chave}_sumiu`, { nome, versao: antes })
        : t(chave, { nome, antes, depois })
    return [{ escopo, nome, antes, depois, frase }]
  })
}
