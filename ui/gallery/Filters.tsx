/*
 * Draws the toolbar that narrows the gallery. It keeps no state: the filters come in from the
 * parent, and each control answers with a whole new set through `onFilter`. The chips for families
 * and kinds come from the catalogue, so they offer what some model has. The sequence has no
 * control to set it here; its chip shows up once the filters name one, and a click takes it away.
 */
import { rotuloSequencia } from '../../shared/compat'
import type { ModelCatalogEntry } from '../../shared/models'
import { Button, Icon, kindLabel, type OpenDocument, SearchInput, Switch, Tag, useI18n } from '../shell'
import { familiesOf, familyIcon, type GalleryFilters, modalitiesOf, NO_FILTERS } from './catalog'
import { familyLabel } from './texts'

interface FiltersProps {
  catalogo: ModelCatalogEntry[]
  filters: GalleryFilters
  document: OpenDocument | undefined
  /**
   * Takes the complete filters, not just the changed part.
   */
  onFilter: (filters: GalleryFilters) => void
}

export function Filters({ catalogo, filters, document, onFilter }: FiltersProps) {
  const { t } = useI18n()
  const { busca, familias, modalidades, sequencia, serve, instalados } = filters
  // Builds on the filters as they are shown. The parent has already dropped unknown families and a
  // fit without a document, so those are gone for good after the next change.
  const change = (more: Partial<GalleryFilters>) => onFilter({ ...filters, ...more })
  // Decides whether there is anything to clear. A search of nothing but spaces does not count, and
  // the lengths are added up because either list is enough.
  const active =
    busca.trim() !== '' ||
    familias.length + modalidades.length > 0 ||
    sequencia !== null ||
    serve ||
    instalados
  // The address may ask for a kind that no model names.
  const kinds = [...new Set([...modalitiesOf(catalogo), ...modalidades])]
  return (
    <div className="toolbar">
      <SearchInput
        value={busca}
        placeholder={t('galeria.busca.placeholder')}
        onChange={(text) => change({ busca: text })}
      />
      <Switch
        checked={serve}
        disabled={!document}
        label={
          document
            ? t('galeria.filtro.serve', { arquivo: document.name })
            : t('galeria.filtro.serve_sem_arquivo')
        }
        onChange={(checked) => change({ serve: checked })}
      />
      <Switch
        checked={instalados}
        label={t('galeria.filtro.instalados')}
        onChange={(checked) => change({ instalados: checked })}
      />
      <Button
        size="sm"
        variant="subtle"
        title={t('galeria.filtro.limpar_dica')}
        disabled={!active}
        onClick={() => onFilter(NO_FILTERS)}
      >
        {t('galeria.filtro.limpar')}
      </Button>
      <div className="chips">
        {familiesOf(catalogo).map((familia) => (
          <Tag
            key={familia}
            title={familyLabel(familia, t, '.dica')}
            active={familias.includes(familia)}
            onClick={() => change({ familias: toggled(familias, familia) })}
          >
            <Icon>{familyIcon(familia)}</Icon>
            {familyLabel(familia, t)}
          </Tag>
        ))}
        <span className="divider" />
        {kinds.map((kind) => (
          <Tag
            key={kind}
            title={t('galeria.filtro.modalidade_dica', { tipo: kindLabel(kind) })}
            active={modalidades.includes(kind)}
            onClick={() => change({ modalidades: toggled(modalidades, kind) })}
          >
            {kindLabel(kind)}
          </Tag>
        ))}
        {sequencia !== null && (
          <Tag title={t('galeria.filtro.sequencia_dica')} active onClick={() => change({ sequencia: null })}>
            {t('galeria.filtro.sequencia', { sequencia: rotuloSequencia(sequencia, t) })}
          </Tag>
        )}
      </div>
    </div>
  )
}

/**
 * Returns a new list and leaves the old one alone, since that one belongs to the parent's state.
 * With "eeg", the list ["eeg"] becomes [] and ["nifti"] becomes ["nifti", "eeg"]; an empty list
 * means no restriction.
 */
function toggled<T>(list: T[], value: T): T[] {
  return list.includes(value) ? list.filter((other) => other !== value) : [...list, value]
}
