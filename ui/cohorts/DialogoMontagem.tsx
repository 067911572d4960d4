/*
 * Collects the project, name, clinical table and site column of a new cohort and hands them to
 * `montar`. The project list is fetched at each opening, while the fields stay in component state
 * until a build succeeds, which empties all of them but the project. A build may outlast the
 * dialog, so `isOpen` is asked once the answer is in: an open dialog shows the new cohort and
 * closes, a closed one leaves a toast. Failures split the same way, between the alert in the
 * dialog and `tellFailure`.
 */
import { useEffect, useRef, useState } from 'react'
import { MAX_COHORT_NAME } from '../../shared/cohorts'
import { ENDINGS } from '../../shared/files'
import type { Project } from '../../shared/workspace'
import {
  Alert,
  api,
  Button,
  errorMessage,
  Field,
  Modal,
  Select,
  tellFailure,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import { montar, show } from './cohorts'

interface DialogoMontagemProps {
  open: boolean
  onClose: () => void
}

/** Asks from what a cohort is to be built. What was filled in is still there when it is opened again. */
export function DialogoMontagem({ open, onClose }: DialogoMontagemProps) {
  const { t } = useI18n()
  // Null until a list has arrived, so that the warning about having no projects answers to a list
  // that is really empty and not to one still on its way.
  const [projetos, setProjetos] = useState<Project[] | null>(null)
  const [projectId, setProjectId] = useState('')
  const [nome, setNome] = useState('')
  const [tabelaClinica, setTabelaClinica] = useState<string | null>(null)
  const [colunaSitio, setColunaSitio] = useState('')
  const [erro, setErro] = useState<string | null>(null)
  const [ocupado, run] = useOneAtATime()
  // A ref and not the `open` prop, because `build` keeps the props of the render it was started
  // in. After an await it would still see `open` as true, though the dialog has been closed since.
  const isOpen = useRef(false)

  useEffect(() => {
    isOpen.current = open
    if (!open) return
    setErro(null)
    api.projects.list().then(
      (projects) => {
        setProjetos(projects)
        // Keeps the chosen project if it is still listed, else takes the first. With 'b' chosen
        // and a list of 'a' and 'c' this gives 'a'; an empty list gives '', which disables the
        // build button.
        setProjectId((before) => (projects.find(({ id }) => id === before) ?? projects[0])?.id ?? '')
      },
      (error) => setErro(errorMessage(error)),
    )
    // Runs when `open` changes and also when the component goes away, a case that the assignment
    // at the top of the effect would miss.
    return () => {
      isOpen.current = false
    }
  }, [open])

  async function chooseTable() {
    try {
      const filter = { name: t('coorte.montar.filtro_tabela'), extensions: ENDINGS.tableDialog }
      const path = await api.settings.chooseFile([filter])
      // Without a path the table chosen earlier stays; taking it away is left to the remove
      // button.
      if (path) setTabelaClinica(path)
    } catch (error) {
      setErro(errorMessage(error))
    }
  }

  const build = () =>
    run(async () => {
      if (!projectId) return
      setErro(null)
      try {
        // Optional parts are left out instead of being sent empty. A name of two spaces trims to
        // '', and spreading '' adds no key, so `montar` gets no `nome` at all.
        const coorte = await montar(projectId, {
          ...(tabelaClinica && { tabelaClinica }),
          ...(colunaSitio.trim() && { colunaSitio: colunaSitio.trim() }),
          ...(nome.trim() && { nome: nome.trim() }),
        })
        // Cleared after success alone, so that a failed build can be tried again with the same
        // input.
        setNome('')
        setTabelaClinica(null)
        setColunaSitio('')
        // Whoever has closed the dialog meanwhile is busy with something else.
        if (isOpen.current) {
          show(coorte)
          onClose()
        } else
          useStore
            .getState()
            .toast({ kind: 'success', title: t('coorte.aviso.montada'), message: coorte.nome })
      } catch (error) {
        // An alert set in a closed dialog would go unseen, and the next opening clears it.
        if (isOpen.current) setErro(errorMessage(error))
        else tellFailure('coorte.aviso.falhou', error)
      }
    })

  return (
    <Modal
      open={open}
      title={t('coorte.montar.titulo')}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            {t('acao.cancelar')}
          </Button>
          <Button variant="primary" disabled={!projectId} loading={ocupado} onClick={build}>
            {t('coorte.acao.montar')}
          </Button>
        </>
      }
    >
      <div className="build-cohort">
        <p className="dim">{t('coorte.montar.explicacao')}</p>
        {projetos?.length === 0 && <Alert kind="warning">{t('coorte.montar.projeto_vazio')}</Alert>}
        <Field label={t('coorte.montar.projeto')}>
          <Select
            value={projectId}
            options={(projetos ?? []).map(({ id, name }) => [id, name] as const)}
            onChange={setProjectId}
          />
        </Field>
        <Field label={t('coorte.montar.nome')} hint={t('coorte.montar.nome_dica')}>
          <input
            className="input"
            maxLength={MAX_COHORT_NAME}
            value={nome}
            onChange={({ target }) => setNome(target.value)}
          />
        </Field>
        <Field label={t('coorte.montar.tabela')} hint={t('coorte.montar.tabela_dica')}>
          <span className="file">
            <input
              className="input"
              readOnly
              value={tabelaClinica ?? ''}
              title={tabelaClinica ?? undefined}
              placeholder={t('coorte.montar.tabela_nenhuma')}
            />
            <Button variant="ghost" onClick={chooseTable}>
              {t('coorte.montar.escolher_tabela')}
            </Button>
            {tabelaClinica && (
              <Button variant="subtle" onClick={() => setTabelaClinica(null)}>
                {t('acao.remover')}
              </Button>
            )}
          </span>
        </Field>
        <Field label={t('coorte.montar.sitio')} hint={t('coorte.montar.sitio_dica')}>
          <input
            className="input"
            value={colunaSitio}
            placeholder={t('coorte.montar.sitio_auto')}
            onChange={({ target }) => setColunaSitio(target.value)}
          />
        </Field>
        {erro && <Alert kind="error">{erro}</Alert>}
      </div>
    </Modal>
  )
}
