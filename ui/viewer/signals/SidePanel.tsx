import { useState } from 'react'
import { Tabs, useI18n } from '../../shell'
import { AnnotationPanel } from './AnnotationPanel'
import { ChannelPanel, type ChannelSearch } from './ChannelPanel'
import { useSignal, useSignalState } from './view'

/** The recording's channels and markers, to choose from and to go to. */
export function SidePanel() {
  const view = useSignal()
  const { t } = useI18n()
  const [tab, setTab] = useState<'canais' | 'eventos'>('canais')
  const [search, setSearch] = useState<ChannelSearch>({ query: '', tipoFiltro: 'todos' })
  const selected = useSignalState((state) => state.selected.length)
  const markers = useSignalState(() => view.annotations().length)
  return (
    <aside className="side">
      <Tabs
        label={t('sinal.aba.grupo_aria')}
        tabs={[
          { id: 'canais', label: t('sinal.aba.canais'), badge: selected },
          { id: 'eventos', label: t('sinal.aba.marcadores'), badge: markers },
        ]}
        active={tab}
        onChange={setTab}
      >
        {tab === 'canais' ? <ChannelPanel search={search} onSearch={setSearch} /> : <AnnotationPanel />}
      </Tabs>
    </aside>
  )
}
