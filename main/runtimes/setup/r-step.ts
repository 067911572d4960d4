/*
 * Looks for R and, where it is missing, runs the installer that belongs to the platform. The
 * installation looks before and after: news from the installer end the step at once, while null
 * only leads to the second look, which decides. A platform without an entry in the table gets an
 * answer that rules out an automatic installation.
 */
import type { RInfo } from '../../../shared/r'
import { log, t } from '../../app'
import { detectR, ehREmbarcado, getRInfo } from '../../r'
import { instalarRNoLinux, linuxPlan } from './r-linux'
import { instalarRNoMac } from './r-mac'
import { instalarRNoWindows } from './r-windows'
import { definir, type StepNews, type StepWork } from './state'

interface System {
  plan(): StepNews
  /** Null when the installer says that it has succeeded. */
  install(signal: AbortSignal): Promise<StepNews | null>
}

const SYSTEMS: Partial<Record<NodeJS.Platform, System>> = {
  win32: {
    plan: () => ({ state: 'pendente', detalhe: t('preparo.r_plano_windows') }),
    install: instalarRNoWindows,
  },
  darwin: {
    plan: () => ({ state: 'pendente', detalhe: t('preparo.r_plano_mac_pkg') }),
    install: instalarRNoMac,
  },
  linux: { plan: linuxPlan, install: instalarRNoLinux },
}

export const rStep: StepWork = {
  looking: 'preparo.r_procurando',

  async check(): Promise<StepNews> {
    // Somebody may have installed it since it was last looked for.
    const info = await detectR(!getRInfo().available)
    return info.available ? found(info) : (SYSTEMS[process.platform]?.plan() ?? unknownSystem('pendente'))
  },

  async install(signal): Promise<StepNews> {
    // R may have turned up since the check, and then no installer is run.
    const before = await detectR(true)
    if (before.available) return found(before)
    const system = SYSTEMS[process.platform]
    if (!system) return unknownSystem('erro')
    const failed = await system.install(signal)
    if (failed) return failed
    definir('r', { state: 'conferindo', progresso: 96, detalhe: t('preparo.r_conferindo_depois') })
    const after = await detectR(true)
    // Also after a cancellation that came too late: then R is there.
    if (after.available) return found(after)
    return { state: 'erro', erro: t('preparo.r_nao_confirmado', { detalhe: after.error ?? '' }).trim() }
  },
}

/**
 * Only the three-part number is taken from the version, so the example below becomes "R 4.2.2".
 * Without such a number plain "R" remains, since the space is trimmed.
 */
function found({ version, rscriptPath }: RInfo): StepNews {
  const caminho = rscriptPath ?? ''
  // Like "R version 4.2.2 Patched (2022-11-10)".
  const valor1 = `R ${/\d+\.\d+\.\d+/.exec(version ?? '')?.[0] ?? ''}`.trim()
  const bundled = ehREmbarcado(caminho)
  if (bundled) log.info('[preparo] O R que vem com o aplicativo atende à etapa.')
  return {
    state: 'ok',
    detalhe: t(bundled ? 'preparo.r_embarcado' : 'preparo.r_encontrado', { valor1, caminho }),
  }
}

function unknownSystem(state: 'pendente' | 'erro'): StepNews {
  const sentence = t('preparo.r_plataforma_desconhecida')
  // Progress and `automatica` are given outright because `definir` would otherwise keep the
  // earlier values. The sentence goes under the key that fits the state.
  return { state, progresso: 0, automatica: false, [state === 'erro' ? 'erro' : 'detalhe']: sentence }
}
