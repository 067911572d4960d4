import { traduzir } from '../../shared/i18n'

/** What a screen shows that this build doesn't have. */
export function Placeholder() {
  return <p>{traduzir('pt', 'estado.indisponivel')}</p>
}
