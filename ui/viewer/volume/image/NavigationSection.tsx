import type { TextKey } from '../../../../shared/i18n'
import { useI18n } from '../../../shell'
import { Gestures } from '../../kit'

/** A gesture's names are texts, a key's are its caps. */
const GESTURES: { keys: string[]; gesture?: TextKey; does: TextKey }[] = [
  { keys: [], gesture: 'nifti.navegacao.tecla_clique', does: 'nifti.navegacao.clique' },
  { keys: [], gesture: 'nifti.navegacao.tecla_roda', does: 'nifti.navegacao.roda' },
  { keys: [], gesture: 'nifti.navegacao.tecla_direito', does: 'nifti.navegacao.direito' },
  { keys: ['Shift', 'Alt'], does: 'nifti.navegacao.deslocar' },
  { keys: ['R', 'Shift+R'], does: 'nifti.navegacao.girar' },
  { keys: ['H', 'V'], does: 'nifti.navegacao.espelhar' },
  { keys: ['0'], does: 'nifti.navegacao.ajustar' },
  { keys: ['+', '−'], does: 'nifti.navegacao.zoom' },
  { keys: ['↑', '↓'], does: 'nifti.navegacao.corte' },
  { keys: ['Esc'], does: 'nifti.navegacao.esc' },
]

export function NavigationSection() {
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('nifti.navegacao.titulo')}</h3>
      <Gestures
        rows={GESTURES.map(({ keys, gesture, does }) => [gesture ? [t(gesture), ...keys] : keys, t(does)])}
      />
    </section>
  )
}
