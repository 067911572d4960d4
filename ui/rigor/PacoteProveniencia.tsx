import { useState } from 'react'
import type { ProvenancePackage } from '../../shared/rigor'
import {
  Alert,
  api,
  Button,
  type ButtonVariant,
  errorMessage,
  Modal,
  shortPath,
  Tag,
  tellFailure,
  unwrap,
  useI18n,
  useStore,
} from '../shell'
import { membrosDoEscopo } from './members'
import { PackageResult } from './PackageResult'
import './rigor.css'

export interface PacoteProvenienciaProps {
  escopo: 'job' | 'projeto'
  id: string
  /** How the dialog names it; the id when absent. */
  rotulo?: string
  size?: 'sm' | 'lg'
  variant?: ButtonVariant
  disabled?: boolean
}

type Phase =
  | { fase: 'fechado' | 'anunciando' | 'gerando' }
  | { fase: 'pronto'; pacote: ProvenancePackage }
  | { fase: 'erro'; motivo: string }

/** Writes the provenance package of a run or a project, after saying what it holds. */
export function PacoteProveniencia(props: PacoteProvenienciaProps) {
  const { escopo, id, rotulo, size, variant = 'ghost', disabled } = props
  const { t } = useI18n()
  const [phase, setPhase] = useState<Phase>({ fase: 'fechado' })
  const [busy, setBusy] = useState(false)
  const close = () => setPhase({ fase: 'fechado' })

  async function generate() {
    setPhase({ fase: 'gerando' })
    setBusy(true)
    try {
      const pacote = unwrap(await api.provenance.package(escopo, id))
      setPhase({ fase: 'pronto', pacote })
      useStore.getState().toast({
        kind: 'success',
        title: t('pacote.toast.pronto.titulo'),
        message: t('pacote.toast.pronto.mensagem', { arquivo: shortPath(pacote.path, 60) }),
      })
    } catch (reason) {
      setPhase({ fase: 'erro', motivo: errorMessage(reason) })
    }
    setBusy(false)
  }

  const footer =
    phase.fase === 'pronto' ? (
      <>
        <Button variant="ghost" onClick={close}>
          {t('acao.fechar')}
        </Button>
        <Button variant="primary" onClick={() => reveal(phase.pacote.path)}>
          {t('pacote.pronto.abrir')}
        </Button>
      </>
    ) : (
      <>
        <Button variant="ghost" onClick={close}>
          {t('acao.cancelar')}
        </Button>
        <Button variant="primary" loading={busy} onClick={generate}>
          {t('pacote.acao.gerar')}
        </Button>
      </>
    )

  return (
    <>
      <Button
        size={size}
        variant={variant}
        disabled={disabled}
        title={t('pacote.acao_dica')}
        // A package that is being written goes on where it was left.
        onClick={() => setPhase({ fase: busy ? 'gerando' : 'anunciando' })}
      >
        {t('pacote.acao')}
      </Button>
      <Modal
        open={phase.fase !== 'fechado'}
        title={t('pacote.titulo')}
        width="wide"
        onClose={close}
        footer={footer}
      >
        <div className="package">
          <p className="dim">
            {t(escopo === 'job' ? 'pacote.escopo.job' : 'pacote.escopo.projeto', {
              rotulo: rotulo?.trim() || id,
            })}
          </p>
          {phase.fase === 'erro' && (
            <Alert kind="error" title={t('pacote.erro.titulo')}>
              {phase.motivo}
            </Alert>
          )}
          {phase.fase === 'pronto' ? (
            <PackageResult pacote={phase.pacote} />
          ) : (
            <Announcement escopo={escopo} />
          )}
        </div>
      </Modal>
    </>
  )
}

async function reveal(path: string) {
  try {
    unwrap(await api.app.showItemInFolder(path))
  } catch (reason) {
    tellFailure('pacote.erro.pasta', reason)
  }
}

function Announcement({ escopo }: Pick<PacoteProvenienciaProps, 'escopo'>) {
  const { t } = useI18n()
  return (
    <>
      <div>
        <h3>{t('pacote.antes.titulo')}</h3>
        <p className="dim small">{t('pacote.antes.texto')}</p>
      </div>
      <div className="table">
        <table>
          <thead>
            <tr>
              <th>{t('pacote.col.membro')}</th>
              <th>{t('pacote.col.o_que_e')}</th>
              <th>{t('pacote.col.quando')}</th>
            </tr>
          </thead>
          <tbody>
            {membrosDoEscopo(escopo).map(({ nome, descricao, sempre }) => (
              <tr key={nome}>
                <td className="mono">{nome}</td>
                <td>{t(descricao)}</td>
                <td>
                  <Tag variant={sempre ? 'ok' : undefined}>
                    {t(sempre ? 'pacote.item.sempre' : 'pacote.item.quando_existe')}
                  </Tag>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <Alert quiet title={t('pacote.entradas.titulo')}>
        {t('pacote.entradas.texto')}
      </Alert>
      <Alert kind="warning" title={t('pacote.limite.titulo')}>
        {t('pacote.limite.texto')}
      </Alert>
      {escopo === 'projeto' && <p className="small faint">{t('pacote.projeto.sem_execucoes')}</p>}
    </>
  )
}
