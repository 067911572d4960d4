/*
 * Holds the last checks between choosing a model and opening its card. At each render the entries
 * take the names a person gave them, escolher picks among them, useDetails adds what was read from
 * the files, and conferir makes a new report. That report, the ticked boxes and the state of the
 * weights then yield at most one obstacle, which disables the run button and is shown as its
 * reason. Running stores the decision before it opens the card.
 */
import { useState } from 'react'
import type { TextKey } from '../../shared/i18n'
import type { CompatibilityKey, ModelCompatibilityInput } from '../../shared/models'
import {
  FichaModelo,
  guardarDecisao,
  modelParameters,
  reconhecerManual,
  useModelStatus,
  useValidations,
} from '../models'
import { Alert, Button, t as inUse, Modal, useI18n, useStore } from '../shell'
import { Demands } from './Demands'
import { useDetails } from './details'
import { abrirCartao, deliveryOrder, type NamedSequences } from './handover'
import { conferir, escolher, type ModelRankItem } from './ranking'
import { WeightsSection } from './WeightsSection'
import { WhoIsWho } from './WhoIsWho'
import { weightsOf } from './weights'

interface PreExecucaoModeloProps {
  item: ModelRankItem
  origem: string
  onCancelar: () => void
  /** The model's card is open in the Lab. */
  onRodar: () => void
}

/** What a model demands beside what the files hold, and what a person must add before it runs. */
export function PreExecucaoModelo({ item, origem, onCancelar, onRodar }: PreExecucaoModeloProps) {
  const { t } = useI18n()
  const { modelo, entradas } = item
  const status = useModelStatus(modelo)
  const validacoes = useValidations(modelo)
  // By the path of the file. The names last only as long as this dialog, unless a run stores them
  // with its decision.
  const [named, setNamed] = useState<NamedSequences>({})
  // A key stays here after its check has been settled; only checks that are still open are looked
  // up in it.
  const [affirmed, setAffirmed] = useState<CompatibilityKey[]>([])

  // Picked anew from all entries and not taken from item.chosen, because a name given by hand can
  // change which files suit the model. The names must therefore go in before the choice.
  const chosen = escolher(
    modelo,
    entradas.map((entrada) => withName(entrada, named)),
  )
  const { details, reading } = useDetails(chosen)
  // Details come last in the spread, so what was read replaces what the entry said. A path without
  // details spreads undefined, which adds nothing.
  const measured = chosen.map((entrada) => ({ ...entrada, ...details.get(entrada.path) }))
  const relatorio = conferir(modelo, measured, t)
  const files = deliveryOrder(relatorio, chosen)
  // A person can vouch for these checks. One at "falha" gets no box, so it can't be ticked away.
  const open = relatorio.verificacoes.filter(({ estado }) => estado === 'indeterminado')

  // With no open check, every gives true and no confirmation is asked for. With two open and one
  // ticked it gives false, and the button stays disabled.
  const obstacle = obstacleOf({
    reading,
    podeRodar: relatorio.podeRodar,
    isAffirmed: open.every(({ chave }) => affirmed.includes(chave)),
    weights: weightsOf(modelo, status),
  })
  // Null when nothing stands in the way; the button is enabled by exactly that null.
  const reason = obstacle && t(obstacle)

  function run() {
    // Only the model's first card is used. Without one the decision is still stored, a toast tells
    // the person, and the dialog stays open because onRodar isn't reached.
    const [cardId] = modelo.cartoes ?? []
    // The confirmed demands are kept with the wording and the reason that the report gave them,
    // beside the report itself. Names given by hand are left out when there are none.
    guardarDecisao({
      modelId: modelo.id,
      cardId,
      origem,
      quando: new Date().toISOString(),
      entradas: files,
      mapeamento: relatorio.mapeamento,
      confirmacoes: open.map(({ chave, exigido, motivo }) => ({ chave, exigido, motivo })),
      ...(Object.keys(named).length > 0 && { sequenciasManuais: named }),
      relatorio,
      fichaPendente: true,
    })
    if (!cardId) return tellNoCard()
    abrirCartao({ card: cardId, files, params: modelParameters(cardId, modelo.id) }, named)
    // This comes last, as the parent answers by closing the chooser, and this dialog goes with it.
    onRodar()
  }

  return (
    <Modal
      open
      width="wide"
      title={t('aplicar_ia.pre.titulo', { modelo: modelo.titulo })}
      onClose={onCancelar}
      footer={
        <>
          <span className="reason" role="status">
            {reason ?? t('aplicar_ia.pre.pronto')}
          </span>
          <Button variant="ghost" onClick={onCancelar}>
            {t('acao.cancelar')}
          </Button>
          <Button
            variant="primary"
            icon="▶"
            title={reason ?? t('aplicar_ia.pre.rodar_dica')}
            disabled={reason !== null}
            onClick={run}
          >
            {t('aplicar_ia.acao.rodar')}
          </Button>
        </>
      }
    >
      <div className="parts apply-model">
        <p className="dim">{modelo.proposito}</p>
        <Demands
          modelo={modelo}
          relatorio={relatorio}
          files={files}
          reading={reading}
          onPrepare={(request) => abrirCartao(request, named)}
        />
        <WhoIsWho modelo={modelo} entradas={entradas} named={named} onName={setNamed} />
        {open.length > 0 && !reading && (
          <section>
            <h3>{t('aplicar_ia.pre.confirmar_titulo')}</h3>
            <p className="dim small">{t('aplicar_ia.pre.confirmar_texto')}</p>
            {open.map(({ chave }) => (
              <label key={chave} className="choice">
                <input
                  type="checkbox"
                  checked={affirmed.includes(chave)}
                  onChange={({ target }) =>
                    setAffirmed(
                      target.checked ? [...affirmed, chave] : affirmed.filter((other) => other !== chave),
                    )
                  }
                />
                {t(`aplicar_ia.confirmo.${chave}`)}
              </label>
            ))}
          </section>
        )}
        <WeightsSection modelo={modelo} status={status} />
        <FichaModelo entry={modelo} status={status} validacoes={validacoes} nivel="completa" />
        <Alert quiet title={t('aplicar_ia.pesquisa.titulo')}>
          {t('aplicar_ia.pesquisa.texto')}
        </Alert>
      </div>
    </Modal>
  )
}

interface Readiness {
  reading: boolean
  podeRodar: boolean
  isAffirmed: boolean
  weights: ReturnType<typeof weightsOf>
}

/** The first thing that keeps the model from running, as a text's key. */
function obstacleOf({ reading, podeRodar, isAffirmed, weights }: Readiness): TextKey | null {
  // The order decides which reason is shown. Reading comes first, since it may still change the
  // report; a failure comes before the confirmations, since ticking boxes would not lift it. With
  // a failed check and weights not yet downloaded, the failure is named.
  if (reading) return 'aplicar_ia.pre.lendo'
  if (!podeRodar) return 'aplicar_ia.pre.bloqueio_falha'
  if (!isAffirmed) return 'aplicar_ia.pre.bloqueio_confirmar'
  return WEIGHTS_MISSING[weights]
}

/**
 * Needs an entry for each state that weightsOf can give. Only "pronto" lets the model run; a
 * download under way blocks with the same text as one not begun.
 */
const WEIGHTS_MISSING = {
  pronto: null,
  baixar: 'aplicar_ia.pre.bloqueio_peso',
  baixando: 'aplicar_ia.pre.bloqueio_peso',
  pasta: 'aplicar_ia.pre.bloqueio_pasta',
  sem_origem: 'aplicar_ia.pre.bloqueio_sem_origem',
} as const

/** What a person says of a file counts for more than its name. */
function withName(entrada: ModelCompatibilityInput, named: NamedSequences): ModelCompatibilityInput {
  // A missing or empty label leaves the entry as it is. Otherwise a copy gets both the sequence
  // and its origin, so the report doesn't credit the file's name with what a person said, and the
  // item's own entry stays unchanged.
  const label = named[entrada.path]
  if (!label) return entrada
  const { sequencia, origem } = reconhecerManual(label)
  return { ...entrada, sequencia, origemSequencia: origem }
}

/**
 * This is no component and may not call hooks, so it reads the store through getState and uses the
 * imported t.
 */
function tellNoCard() {
  useStore.getState().toast({
    kind: 'warning',
    title: inUse('aplicar_ia.toast.sem_cartao_titulo'),
    message: inUse('aplicar_ia.toast.sem_cartao_msg'),
  })
}
