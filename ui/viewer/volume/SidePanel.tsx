import { Scroll, Tabs, useI18n } from '../../shell'
import { useView, useViewState } from '../planes/view'
import { TABS } from './places'

export function SidePanel() {
  const view = useView()
  const { t } = useI18n()
  const active = useViewState((state) => state.tab)
  return (
    <aside className="side">
      <div className="head">
        <Tabs
          label={t('nifti.painel.abas')}
          tabs={TABS.map(({ id, label }) => ({ id, label: t(label) }))}
          active={active}
          onChange={(tab) => view.setState({ tab })}
        />
        <span className="cut faint">{view.volume.dims.join('×')}</span>
      </div>
      {TABS.map(({ id, body: Body }) => (
        <Scroll key={id} className="controls" hidden={id !== active}>
          <Body />
        </Scroll>
      ))}
    </aside>
  )
}
