import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { Button } from 'react-aria-components/Button'
import { Menu, MenuItem, MenuTrigger, Popover, Separator, SubmenuTrigger } from 'react-aria-components/Menu'
import { chooseMenuItem, onMenu, type PageMenuItem } from '../../../host/page/menu'
import { useI18n } from '../i18n'
import { Icon } from '../kit'

/** The application's menu, which the window would draw if it could. */
export function MenuBar() {
  const { t } = useI18n()
  const [menus, setMenus] = useState<PageMenuItem[]>([])
  const [open, setOpen] = useState<number | null>(null)
  const bar = useRef<HTMLElement>(null)
  useEffect(() => onMenu(setMenus), [])

  // Once a menu is open, the others open as the pointer passes their names. An open menu covers the page,
  // so the names themselves don't notice.
  const isOpen = open !== null
  useEffect(() => {
    if (!isOpen) return
    const follow = ({ clientX: x, clientY: y }: PointerEvent) => {
      const names = Array.from(bar.current?.children ?? [], (name) => name.getBoundingClientRect())
      const at = names.findIndex((box) => x >= box.left && x < box.right && y >= box.top && y < box.bottom)
      if (at >= 0) setOpen(at)
    }
    window.addEventListener('pointermove', follow)
    return () => window.removeEventListener('pointermove', follow)
  }, [isOpen])

  function moveToNeighbour({ key }: KeyboardEvent) {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[key]
    if (step && open !== null) setOpen((open + step + menus.length) % menus.length)
  }

  if (menus.length === 0) return null
  return (
    <nav className="menubar" aria-label={t('titulo.menu.nome')} ref={bar}>
      {menus.map((menu, i) =>
        menu.type === 'submenu' ? (
          <MenuTrigger
            key={menu.label}
            isOpen={open === i}
            onOpenChange={(isOpen) => setOpen(isOpen ? i : null)}
          >
            <Button className={open === i ? 'hover' : ''}>{menu.label}</Button>
            <Popover className="menu application-menu" placement="bottom start" offset={6}>
              {/* biome-ignore lint/a11y/noStaticElementInteractions: hears what the menu's own items leave */}
              <div onKeyDown={moveToNeighbour}>
                <Items items={menu.items} label={menu.label} />
              </div>
            </Popover>
          </MenuTrigger>
        ) : null,
      )}
    </nav>
  )
}

function Items({ items, label }: { items: PageMenuItem[]; label: string }) {
  return (
    <Menu aria-label={label}>
      {items.map((item, i) => {
        // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place
        if (item.type === 'separator') return <Separator key={i} />
        if (item.type === 'item')
          return (
            <MenuItem key={item.id} isDisabled={!item.enabled} onAction={() => chooseWhenClosed(item.id)}>
              {item.label}
              {item.shortcut && <kbd>{item.shortcut}</kbd>}
            </MenuItem>
          )
        return (
          <SubmenuTrigger key={item.label}>
            <MenuItem>
              {item.label}
              <Icon>⟩</Icon>
            </MenuItem>
            <Popover className="menu application-menu" offset={-2} crossOffset={-5}>
              <Items items={item.items} label={item.label} />
            </Popover>
          </SubmenuTrigger>
        )
      })}
    </Menu>
  )
}

/**
 * A closing menu gives the focus back in the next frame. Copying and pasting happen where the focus was
 * before, so the choice waits for that.
 */
function chooseWhenClosed(id: string) {
  requestAnimationFrame(() => requestAnimationFrame(() => chooseMenuItem(id)))
}
