/*
 * Two small helpers fill in the fields that a menu entry needs, and the exported tree is made of
 * nested calls to them, so the order of the arguments is the order on screen.
 */
import type { PageMenuItem } from '../../../host/page/menu'

const line: PageMenuItem = { type: 'separator' }

/**
 * The label serves as the id too, so two items of one menu can't share a label without sharing
 * their id and, in MenuBar, their React key.
 */
function item(label: string, shortcut = '', enabled = true): PageMenuItem {
  return { type: 'item', id: label, label, enabled, shortcut, keys: shortcut }
}

function menu(label: string, ...items: PageMenuItem[]): PageMenuItem {
  return { type: 'submenu', label, help: false, items }
}

export const SAMPLE_MENU = [
  menu(
    'Arquivo',
    item('Abrir imagem…', 'Ctrl+O'),
    item('Importar projeto…', 'Ctrl+I'),
    line,
    item('Abrir a pasta de trabalho'),
    line,
    item('Sair', 'Ctrl+Q'),
  ),
  menu('Editar', item('Desfazer', 'Ctrl+Z'), item('Copiar', 'Ctrl+C'), item('Colar', 'Ctrl+V')),
  menu(
    'Exibir',
    menu('Ir para', item('Painel', 'Ctrl+1'), item('Explorar', 'Ctrl+2'), item('Meus dados', 'Ctrl+3')),
    line,
    item('Recarregar', 'Ctrl+R'),
    item('Tela cheia', 'F11'),
  ),
  menu('Análise', item('Nova análise', 'Ctrl+N'), item('Verificar o R')),
  menu('Janela', item('Minimizar', 'Ctrl+M'), item('Fechar', 'Ctrl+W', false)),
  menu('Ajuda', item('Documentação'), item('Sobre o Trevalion Lumacrest')),
]
