/*
 * Writes the file, channels, time range, montage and filters of a view as R assignments, one per
 * line. The values are read from the view at the moment of the call, and nothing in it is changed.
 */
import type { Translate } from '../../shell'
import { rotuloMontagem } from './traces'
import type { SignalView } from './view'

/** What is on the screen, as the beginning of an R script. */
export function rCode(view: SignalView, t: Translate): string {
  const { start, windowSeconds, montagem, filtros } = view.getState()
  const { tracos } = view.tracos()
  const drawn = view.drawn()
  // Names come from the computed traces while there are some, otherwise from the drawn channels,
  // where a blank label becomes a numbered one.
  const labels =
    tracos.length > 0
      ? tracos.map(({ rotulo }) => rotulo)
      : drawn.map(
          (index) =>
            view.recording.channels[index]!.label.trim() || t('sinal.canal.generico', { n: index + 1 }),
        )
  // Only a filter that is null becomes NULL; a 0 stays 0.
  const hz = (frequency: number | null) => frequency ?? 'NULL'
  const assign = (name: string, value: string) => `${name.padEnd(8)} <- ${value}`
  return [
    '# Trevalion Lumacrest — recorte enviado ao Laboratório R',
    assign('arquivo', quoted(view.origem)),
    assign('canais', `c(${labels.map(quoted).join(', ')})`),
    assign('indices', `c(${drawn.map((index) => index + 1).join(', ')})  # base 1, como o R espera`),
    assign('inicio_s', start.toFixed(3)),
    assign('fim_s', (start + windowSeconds).toFixed(3)),
    assign('montagem', `"${rotuloMontagem(t, montagem)}"`),
    assign(
      'filtros',
      `list(passa_alta = ${hz(filtros.passaAlta)}, passa_baixa = ${hz(filtros.passaBaixa)}, notch = ${hz(filtros.notch)})`,
    ),
    '# Os filtros e a montagem acima são de exibição: reaplique-os no script se quiser reproduzir o traçado.',
  ].join('\n')
}

/**
 * Backslashes must go first: done after the quotes, the step would also turn the escaping
 * backslash into a slash, and the quote would end the string.
 */
function quoted(text: string): string {
  // A line break would end the assignment.
  return `"${text
    .replaceAll('\\', '/')
    .replaceAll('"', '\\"')
    .replace(/[\r\n]+/g, ' ')}"`
}
