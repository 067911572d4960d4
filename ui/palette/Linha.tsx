import type { MouseEvent } from 'react'
import type { ItemDaPaleta } from '../../shared/palette'
import { Icon, useI18n } from '../shell'
import { atalhoDe, caminhoDe, fichaDe, idDaLinha } from './rows'

export interface LinhaProps {
  item: ItemDaPaleta
  index: ItemDaPaleta[]
  selected: boolean
  /** Needs an open document, and there is none. */
  blocked: boolean
  onPoint: () => void
  onChoose: (event: MouseEvent) => void
}

export function Linha({ item, index, selected, blocked, onPoint, onChoose }: LinhaProps) {
  const { t } = useI18n()
  const detail = blocked ? t('paleta.exige_arquivo') : item.detalhe
  const path = caminhoDe(item, index)
  const shortcut = atalhoDe(item)
  return (
    // The keys are the search field's, which keeps the focus.
    // biome-ignore lint/a11y/useFocusableInteractive: see above
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      role="option"
      id={idDaLinha(item)}
      className={selected ? 'focus' : undefined}
      aria-selected={selected}
      aria-disabled={blocked || undefined}
      title={detail ?? item.titulo}
      onMouseMove={selected ? undefined : onPoint}
      onClick={onChoose}
    >
      <Icon>{item.icone || '•'}</Icon>
      <span className="what">
        <span className="cut">{item.titulo}</span>
        {detail && detail !== path && <span className="cut faint small">{detail}</span>}
      </span>
      <span className="path">
        {path}
        {selected && fichaDe(item) && <span className="faint">{t('paleta.ficha.dica')}</span>}
        {shortcut && <kbd>{t('paleta.atalho', { tecla: shortcut })}</kbd>}
      </span>
    </div>
  )
}
