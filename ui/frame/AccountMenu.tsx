import { Button } from 'react-aria-components/Button'
import { Menu, MenuItem, MenuTrigger, Popover } from 'react-aria-components/Menu'
import type { PortalUser } from '../../shared/account'
import { useI18n } from '../shell/i18n'
import { Icon } from '../shell/kit'
import { navigate, ROUTES } from '../shell/router'
import { useStore } from '../shell/store'

export function AccountMenu({ user }: { user: PortalUser }) {
  const { t } = useI18n()
  const logout = useStore((state) => state.logout)
  return (
    <MenuTrigger>
      <Button className="account" render={(props) => <button {...props} title={user.email} />}>
        <i>{user.name.charAt(0).toUpperCase()}</i>
        {user.name.split(/\s/)[0]} <span className="dim">▾</span>
      </Button>
      <Popover className="menu" placement="bottom end" offset={6}>
        <div className="who">
          <b>{user.name}</b>
          {user.email}
          {user.institution && <div>{user.institution}</div>}
        </div>
        <hr />
        <Menu aria-label={user.name}>
          <MenuItem onAction={() => navigate(ROUTES.settings)}>
            <Icon>⚙️</Icon>
            {t('titulo.menu.configuracoes')}
          </MenuItem>
          <MenuItem onAction={logout}>
            <Icon>🚪</Icon>
            {t('titulo.menu.sair')}
          </MenuItem>
        </Menu>
      </Popover>
    </MenuTrigger>
  )
}
