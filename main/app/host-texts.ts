import type { HostTexts } from '../../host/dialog-data'
import { t } from './translation'

/** What the host says itself, in the user's language. */
export function hostTexts(): HostTexts {
  return {
    noBrowser: t('janela.sem_navegador'),
    noDisplay: t('janela.sem_tela'),
    cancel: t('acao.cancelar'),
    choose: t('janela.escolher'),
    answerDialogFirst: t('janela.responda_antes'),
    folder: t('janela.pasta'),
    parentFolder: t('janela.pasta_acima'),
    newFolder: t('janela.nova_pasta'),
    newFolderName: t('janela.nome_da_pasta'),
    folderNotOpened: t('janela.pasta_nao_aberta'),
    folderNotMade: t('janela.pasta_nao_criada'),
    fileName: t('janela.nome_do_arquivo'),
    fileType: t('janela.tipo_de_arquivo'),
    replaceQuestion: t('janela.substituir_pergunta', { nome: '{name}' }),
    replace: t('janela.substituir'),
  }
}
