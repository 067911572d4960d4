import type { CannotOpen } from '../../host/cannot-open'
import type { HostTexts } from '../../host/dialog-data'
import { hostFolder } from '../app/platform'
import { t } from '../app/translation'

/** What the window's host says itself, in the current language. */
export function windowTexts(): HostTexts {
  return {
    cancel: t('acao.cancelar'),
    choose: t('janela.escolher'),
    answerDialogFirst: t('janela.responda_antes'),
    folder: t('janela.pasta'),
    parentFolder: t('janela.pasta_acima'),
    newFolder: t('janela.nova_pasta'),
    newFolderName: t('janela.nome_da_pasta'),
    fileName: t('janela.nome_do_arquivo'),
    fileType: t('janela.tipo_de_arquivo'),
    folderNotOpened: t('janela.pasta_nao_aberta'),
    folderNotMade: t('janela.pasta_nao_criada'),
    replaceQuestion: t('janela.substituir_pergunta', { nome: '{name}' }),
    replace: t('janela.substituir'),
  }
}

/** What somebody can do about an application that does not open. */
export function reasonNotToOpen({ reason }: CannotOpen): string {
  if (reason === 'noBrowser') return t('janela.sem_navegador')
  if (reason === 'noDisplay') return t('janela.sem_tela')
  return t('janela.sem_perfil', { pasta: hostFolder('userData') ?? '' })
}
