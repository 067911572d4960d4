import { Scroll, Tabs, useI18n } from '../../shell'
import { useView, useViewState } from '../planes/view'
import { TABS } from './places'

export function SidePanel() {
  const view = useView()
  const { t } = useI18n()
  const tab = useViewState((state) => state.tab)
  const isSolid = useViewState((state) => state.mode === '3d')
  const tabs = TABS.filter(({ solidOnly }) => isSolid || !solidOnly)
  const active = tabs.some(({ id }) => id === tab) ? tab : tabs[0]!.id
  return (
    <aside className="side">
      <div className="head">
        <Tabs
          label={t('nifti.painel.abas')}
          tabs={tabs.map(({ id, label }) => ({ id, label: t(label) }))}
          active={active}
          onChange={(tab) => view.setState({ tab })}
        />
        <span className="cut faint">{view.volume.dims.join('×')}</span>
      </div>
      {tabs.map(({ id, body: Body }) => (
        <Scroll key={id} className="controls" hidden={id !== active}>
          <Body />
        </Scroll>
      ))}
    </aside>
  )
}
