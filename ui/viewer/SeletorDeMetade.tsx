/*
 * Renders the small bar over one half of the split view, with a list to choose its document and a
 * button to show that document alone. It is fully controlled: a choice goes to the viewer's state
 * together with the number of the half, and the new selection comes back as a prop.
 */
import { Icon, IconButton, type OpenDocument, plainSign, Select, useI18n } from '../shell'
import { iconeDoTipo } from './document'
import { chooseForHalf, showOnly } from './state'
import { Modality } from './Toolbar'

interface SeletorDeMetadeProps {
  /** 0 is the left one. */
  half: 0 | 1
  docs: OpenDocument[]
  /**
   * The path of the document, not its name, so two files with the same name remain distinct
   * choices.
   */
  selecionado: string
}

/** Says and chooses what one half of the split view shows. */
export function SeletorDeMetade({ half, docs, selecionado }: SeletorDeMetadeProps) {
  const { t } = useI18n()
  const lado = t(half ? 'visualizador.metade.direita' : 'visualizador.metade.esquerda')
  // Empty when the selected path is not among docs; only the button's accessible label uses it.
  const nome = docs.find(({ path }) => path === selecionado)?.name ?? ''
  return (
    <div className="tools half">
      <div>
        <Icon>{half ? '◨' : '◧'}</Icon>
        <Select
          size="sm"
          label={t('visualizador.metade.aria', { lado: lado.toLowerCase() })}
          title={selecionado}
          value={selecionado}
          options={docs.map(({ path, name, kind }) => [
            path,
            `${plainSign(iconeDoTipo(kind, path))} ${name}`,
          ])}
          onChange={(path) => chooseForHalf(half, path)}
        />
        <Modality path={selecionado} />
        <span className="spacer" />
        <IconButton
          size="sm"
          title={t('visualizador.metade.ver_somente')}
          aria-label={t('visualizador.metade.ver_somente_aria', { nome })}
          onClick={() => showOnly(selecionado)}
        >
          ⤢
        </IconButton>
      </div>
    </div>
  )
}
