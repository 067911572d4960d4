/*
 * Lets the person choose between two levels of what the assistant may learn, and describes both
 * side by side so they can be compared before choosing. The level comes in as a prop and decides
 * the selected option, the hint below it and which card is marked as in use. A choice goes
 * straight to the store's saveSettings; nothing is kept here, so the marks move when the new level
 * arrives from the parent.
 */
import type { AppSettings } from '../../shared/app'
import { Alert, classes, Field, Section, Select, Tag, useI18n, useStore } from '../shell'

/**
 * Taken from the settings type, so the two cannot drift apart. The hint's text key is built from
 * this value, so each level needs a line of its own among the texts.
 */
type Level = AppSettings['assistantContextLevel']

/** How much of a folder the assistant may learn, and what that means. */
export function AssistantLevel({ level }: { level: Level }) {
  const { t } = useI18n()
  // Looked up once and used for the option, the note on the default and the card's title, so the
  // three agree.
  const estrutura = t('config.assistente.nivel.estrutura')
  // Both levels are written out by hand, as options and as cards. A further level in the settings
  // would need an entry in each place, as nothing here is derived from the type.
  return (
    <Section icon="✨" title={t('config.assistente.titulo')}>
      <p className="dim">{t('config.assistente.texto')}</p>
      <Field hint={t(`config.assistente.nivel.${level}.linha`)} className="short">
        <Select
          label={t('config.assistente.nivel.aria')}
          value={level}
          options={[
            ['estrutura', `${estrutura} — ${t('config.assistente.padrao')}`],
            ['completo', t('config.assistente.nivel.completo')],
          ]}
          onChange={(assistantContextLevel) => useStore.getState().saveSettings({ assistantContextLevel })}
        />
      </Field>
      <p className="small faint">{t('config.assistente.padrao_texto', { nivel: estrutura })}</p>
      <div className="two levels">
        <NivelDoAssistente
          titulo={estrutura}
          linha={t('config.assistente.nivel.estrutura.linha')}
          itens={[
            t('config.assistente.estrutura.item1'),
            t('config.assistente.estrutura.item2'),
            t('config.assistente.estrutura.item3'),
            t('config.assistente.estrutura.item4'),
          ]}
          emUso={level === 'estrutura'}
        />
        <NivelDoAssistente
          titulo={t('config.assistente.nivel.completo')}
          linha={t('config.assistente.nivel.completo.linha')}
          itens={[
            t('config.assistente.completo.item1'),
            t('config.assistente.completo.item2'),
            t('config.assistente.completo.item3'),
            t('config.assistente.completo.item4'),
          ]}
          emUso={level === 'completo'}
        />
      </div>
      <p className="small faint">{t('config.assistente.duvida')}</p>
      <Alert quiet title={t('config.assistente.nunca.titulo')}>
        {t('config.assistente.nunca.texto')}
        <ul className="bullets">
          <li>{t('config.assistente.nunca.item1')}</li>
          <li>{t('config.assistente.nunca.item2')}</li>
          <li>{t('config.assistente.nunca.item3')}</li>
          <li>{t('config.assistente.nunca.item4')}</li>
          <li>{t('config.assistente.nunca.item5')}</li>
        </ul>
      </Alert>
      <p className="small">{t('config.assistente.limites')}</p>
      <p className="small faint">{t('config.assistente.antes_de_enviar')}</p>
    </Section>
  )
}

interface NivelDoAssistenteProps {
  titulo: string
  linha: string
  /**
   * Each text also serves as its React key, so the items of one card must differ from each other.
   */
  itens: string[]
  /**
   * Comes from comparing the level with the card's own, so at most one of the two cards is marked.
   */
  emUso: boolean
}

/**
 * Only describes a level and does not react to clicks; the choice is made in the select above the
 * cards.
 */
function NivelDoAssistente({ titulo, linha, itens, emUso }: NivelDoAssistenteProps) {
  const { t } = useI18n()
  return (
    <div className={classes('level', emUso && 'active')}>
      <h3>
        <span className="cut">{titulo}</span>
        {emUso && <Tag variant="ok">{t('config.assistente.em_uso')}</Tag>}
      </h3>
      <p className="small faint">{linha}</p>
      <ul className="bullets small dim">
        {itens.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </div>
  )
}
