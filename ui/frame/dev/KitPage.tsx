import { type ReactNode, useState } from 'react'
import { kindIcon } from '../../shell/format'
import {
  Alert,
  Button,
  type ButtonVariant,
  CodeBlock,
  ConfirmDialog,
  DataTable,
  Dot,
  Empty,
  Field,
  Icon,
  IconButton,
  Loading,
  Modal,
  PageHead,
  ProgressBar,
  Scroll,
  SearchInput,
  Section,
  Select,
  Spinner,
  Splitter,
  Switch,
  Tabs,
  Tag,
} from '../../shell/kit'
import { useStore } from '../../shell/store'
import { AccountMenu } from '../AccountMenu'
import './kitPage.css'

/** Every piece of the kit in every state. Only the development server shows it, at "#/pecas". */
export function KitPage() {
  return (
    <div className="kit-page">
      <PageHead
        title="Peças da interface"
        subtitle="Cada componente, em cada um dos seus estados."
        actions={
          <>
            <Button variant="ghost">Ação secundária</Button>
            <Button variant="primary">Ação principal</Button>
          </>
        }
      />
      <div className="columns">
        <Buttons />
        <Tags />
        <Fields />
        <Waiting />
        <Messages />
        <Dialogs />
        <Panes />
        <Tables />
        <Code />
        <Part name="Parte de uma página">
          <Section icon="🧠" title="Modelos guardados" aside={<Tag>750,7 MB</Tag>}>
            <p className="dim">Um título sobre uma linha, e o que está sob ela.</p>
          </Section>
        </Part>
        <Part name="Vazio">
          <div className="stage">
            <Empty
              icon="🔎"
              title="Nenhuma análise corresponde aos filtros"
              action={<Button>Limpar filtros</Button>}
            >
              Tente outras palavras ou escolha outra categoria.
            </Empty>
          </div>
        </Part>
        <Lists />
        <Icons />
      </div>
    </div>
  )
}

function Part({ name, children }: { name: string; children: ReactNode }) {
  return (
    <section className="part">
      <h2>{name}</h2>
      {children}
    </section>
  )
}

const VARIANTS: [ButtonVariant, string][] = [
  ['default', 'padrão'],
  ['primary', 'principal'],
  ['ghost', 'contorno'],
  ['subtle', 'discreto'],
  ['danger', 'perigo'],
  ['ok', 'feito'],
]

function Buttons() {
  return (
    <Part name="Botões">
      <div className="states">
        <span />
        <span>normal</span>
        <span>sob o cursor</span>
        <span>com foco</span>
        <span>desativado</span>
        {VARIANTS.map(([variant, name]) => [
          <span key={variant}>{name}</span>,
          ...['', 'hover', 'focus', 'disabled'].map((state) => (
            <Button key={name + state} variant={variant} className={state} disabled={state === 'disabled'}>
              {variant === 'danger' ? 'Excluir' : variant === 'ok' ? '✓ Salvo' : 'Salvar'}
            </Button>
          )),
        ])}
      </div>
      <div className="row">
        <Button variant="primary" loading>
          Executando
        </Button>
        <Button loading>Salvando</Button>
        <Button icon="📂">Abrir arquivos</Button>
        <Button icon="▶" variant="primary">
          Executar
        </Button>
      </div>
      <div className="row">
        <Button size="sm">Compacto</Button>
        <Button>Normal</Button>
        <Button size="lg">Grande</Button>
        <IconButton title="Fechar">✕</IconButton>
        <IconButton title="Copiar" className="hover">
          ⧉
        </IconButton>
        <IconButton title="Abrir" size="sm">
          👁️
        </IconButton>
        <span className="group">
          <Button className="active">Axial</Button>
          <Button variant="subtle">Coronal</Button>
          <Button variant="subtle">Sagital</Button>
        </span>
      </div>
    </Part>
  )
}

function Tags() {
  const [on, setOn] = useState(true)
  return (
    <Part name="Etiquetas, pontos e teclas">
      <div className="row">
        <Tag>T1w</Tag>
        <Tag variant="ok">Concluída</Tag>
        <Tag variant="warn">Na fila</Tag>
        <Tag variant="err">Falhou</Tag>
        <Tag variant="mod">eeg</Tag>
        <Tag variant="violet">
          <Icon>🩺</Icon>Controle de qualidade
        </Tag>
      </div>
      <div className="row">
        <Tag onClick={() => setOn(!on)} active={on}>
          <Icon>🧮</Icon>Estatística
        </Tag>
        <Tag onClick={() => setOn(!on)} active={!on}>
          <Icon>🧩</Icon>Imagem
        </Tag>
      </div>
      <div className="row small dim">
        <Dot state="busy" />
        executando
        <Dot state="ok" />
        pronto
        <Dot state="warn" />
        sem conexão
        <Dot state="err" />
        ausente
        <Dot />
        não verificado <span className="count">12</span> <kbd>Ctrl</kbd>
        <kbd>K</kbd>
      </div>
    </Part>
  )
}

function Fields() {
  const [text, setText] = useState('')
  const [scale, setScale] = useState('minmax')
  const [on, setOn] = useState(true)
  return (
    <Part name="Campos">
      <div className="fields">
        <Field label="Rótulo da execução" hint="Aparece na lista de resultados.">
          <input className="input" defaultValue="Lesões — sub-07" />
        </Field>
        <Field label="Volume mínimo (mm³) *" error="Escreva um número.">
          <input className="input" defaultValue="cinco" />
        </Field>
        <Field label="Com foco">
          <input className="input focus" placeholder="0 a 1" />
        </Field>
        <Field label="Desativado">
          <input className="input" defaultValue="não se aplica" disabled />
        </Field>
        <Field label="Normalização">
          <Select
            value={scale}
            options={[
              ['minmax', 'Mínimo e máximo'],
              ['z', 'Escore z'],
            ]}
            onChange={setScale}
          />
        </Field>
        <Field label="Busca">
          <SearchInput value={text} onChange={setText} placeholder="Título, resumo ou etiqueta" />
        </Field>
      </div>
      <div className="row wide">
        <Switch checked={on} onChange={setOn} label="Interpolar" />
        <Switch checked={!on} onChange={(checked) => setOn(!checked)} label="Cruz" />
        <Switch checked={false} onChange={() => {}} label="Só com IA" disabled />
      </div>
      <div className="row wide">
        {['Fp1', 'Fp2', 'Oz'].map((name, i) => (
          <label key={name} className="choice">
            <input type="checkbox" defaultChecked={i === 0} disabled={i === 2} />
            {name}
          </label>
        ))}
        <label className="choice quiet">
          <input type="checkbox" defaultChecked />
          em listas longas
        </label>
      </div>
      <input className="slider" type="range" defaultValue={62} aria-label="Corte" />
    </Part>
  )
}

function Waiting() {
  return (
    <Part name="Espera">
      <div className="row wide">
        <Loading />
        <Spinner large />
      </div>
      <ProgressBar value={62} />
      <ProgressBar value={38} thin />
      <div className="pair">
        <div className="placeholder" style={{ height: 44 }} />
        <div className="placeholder" style={{ height: 44 }} />
      </div>
    </Part>
  )
}

function Messages() {
  const toast = useStore((state) => state.toast)
  return (
    <Part name="Avisos">
      <Alert>Uma cópia sua é criada ao salvar; o original fica intacto.</Alert>
      <Alert kind="success" title="Portal acessível">
        portal.exemplo.br, versão 3.2
      </Alert>
      <Alert kind="warning" title="O R não foi encontrado" action={<Button size="sm">Procurar</Button>}>
        Nenhuma análise roda até que ele seja instalado.
      </Alert>
      <Alert kind="error" title="A execução falhou">
        Memória insuficiente: o volume pede 9,2 GB e o limite é 8 GB.
      </Alert>
      <div className="row">
        {(['success', 'info', 'warning', 'error'] as const).map((kind) => (
          <Button
            key={kind}
            size="sm"
            onClick={() =>
              toast({ kind, title: 'Relatório exportado', message: '…/jobs/4f1c/relatorio.html' })
            }
          >
            {kind}
          </Button>
        ))}
      </div>
    </Part>
  )
}

function Dialogs() {
  const [open, setOpen] = useState<'confirm' | 'wide' | 'normal' | null>(null)
  const close = () => setOpen(null)
  return (
    <Part name="Diálogos e menus">
      <div className="row">
        <Button onClick={() => setOpen('confirm')}>Confirmação</Button>
        <Button onClick={() => setOpen('normal')}>Diálogo</Button>
        <Button onClick={() => setOpen('wide')}>Diálogo largo</Button>
        <div className="titlebar">
          <AccountMenu
            user={{
              id: 7,
              name: 'Helena Prado',
              email: 'helena.prado@hc.exemplo.br',
              institution: 'Hospital das Clínicas',
              researchArea: null,
              createdAt: null,
            }}
          />
        </div>
      </div>
      <ConfirmDialog
        open={open === 'confirm'}
        title="Excluir esta execução?"
        message={
          <>
            A pasta e tudo o que ela contém serão apagados:
            <br />
            <span className="mono">~/.lumacrest/jobs/4f1c9a</span>
          </>
        }
        confirmLabel="Excluir"
        danger
        onConfirm={close}
        onCancel={close}
      />
      <Modal
        open={open === 'normal' || open === 'wide'}
        title="Endereço do portal"
        width={open === 'wide' ? 'wide' : undefined}
        onClose={close}
        footer={
          <>
            <Button variant="ghost" onClick={close}>
              Cancelar
            </Button>
            <Button variant="primary" onClick={close}>
              Salvar
            </Button>
          </>
        }
      >
        <Field label="Endereço" hint="Começa com https://">
          <input className="input" defaultValue="https://portal.exemplo.br" />
        </Field>
        {open === 'wide' && <p style={{ marginTop: 12, height: 900 }}>Conteúdo mais alto do que a janela.</p>}
      </Modal>
    </Part>
  )
}

function Panes() {
  const [tab, setTab] = useState('parametros')
  const [width, setWidth] = useState(140)
  return (
    <Part name="Abas e painéis">
      <div className="stage">
        <Tabs
          tabs={[
            { id: 'parametros', label: 'Parâmetros', badge: 1 },
            { id: 'codigo', label: 'Código', badge: 0 },
            { id: 'assistente', label: 'Assistente' },
            { id: 'sobre', label: 'Sobre' },
          ]}
          active={tab}
          onChange={setTab}
        >
          <div className="panes">
            <div style={{ width }}>{tab}</div>
            <Splitter direction="col" onResize={(pixels) => setWidth((old) => Math.max(60, old + pixels))} />
            <div>{width} px</div>
          </div>
        </Tabs>
        <div className="tools">
          <div>
            <span className="group">
              <Button size="sm" variant="subtle" className="active">
                2×2
              </Button>
              <Button size="sm" variant="subtle">
                Axial
              </Button>
              <Button size="sm" variant="subtle" disabled>
                Capturar
              </Button>
            </span>
            <span className="divider" />
            <span className="group">
              {['⟲', '⟳', '↔', '↕', '−', '+', '⤢'].map((sign) => (
                <IconButton key={sign} size="sm" title={sign}>
                  {sign}
                </IconButton>
              ))}
            </span>
          </div>
        </div>
        <div className="toolbar" style={{ border: 0 }}>
          <h2>Cabeça de painel</h2>
          <span className="faint small">12 itens</span>
          <span className="spacer" />
          <Button size="sm" variant="subtle">
            Atualizar
          </Button>
        </div>
      </div>
      <div className="stage">
        {['Normal', 'Sob o cursor', 'Escolhida', 'Com foco'].map((name, i) => (
          <button key={name} type="button" className={`item ${['', 'hover', 'active', 'focus'][i]}`}>
            <b>{name}</b>
          </button>
        ))}
      </div>
    </Part>
  )
}

const REGIONS = [
  ['Hipocampo esquerdo', 3412.6, 38],
  ['Hipocampo direito', 3508.1, 44],
  ['Amígdala esquerda', 1604.9, 51],
  ['Amígdala direita', null, null],
]
const LONG_TABLE = Array.from({ length: 300 }, (_, i) => [
  `sub-${String(i + 1).padStart(4, '0')}`,
  20 + ((i * 7) % 60),
  i % 3 ? 'controle' : 'paciente',
  i % 11 ? Math.sin(i) * 100 : null,
])

function Tables() {
  const [selected, setSelected] = useState(2)
  return (
    <Part name="Tabela">
      <DataTable
        columns={['Região', 'Volume (mm³)', 'Centil']}
        rows={REGIONS}
        selectedRow={selected}
        onRowClick={setSelected}
        isOut={(index) => index === 0}
      />
      <DataTable columns={['participante', 'idade', 'grupo', 'escore']} rows={LONG_TABLE} maxHeight={200} />
    </Part>
  )
}

function Code() {
  return (
    <Part name="Código e console">
      <CodeBlock label="Ler o trecho no R" code={'# base 1, como o R espera\nindices <- c(1, 2, 5)'} />
      <Scroll className="stage log">
        <div className="l-cmd">$ Rscript --no-save script.R input.R</div>
        <div className="l-sys">Execução iniciada</div>
        <div className="l-stdout">Dimensões: 182 × 218 × 182</div>
        <div className="l-info">Normalização: mínimo e máximo</div>
        <div className="l-warn">Aviso: qform e sform diferem</div>
        <div className="l-error">Erro: arquivo não encontrado</div>
      </Scroll>
    </Part>
  )
}

function Lists() {
  return (
    <>
      <Part name="Listas de uma página">
        <div className="rows">
          <div>
            <Icon>{kindIcon('nifti')}</Icon>
            <span className="cut">sub-07_T1w.nii.gz</span>
            <span className="spacer" />
            <span className="dim small">12,4 MB</span>
          </div>
          <div>
            <Icon>{kindIcon('eeg')}</Icon>
            <span className="cut">sub-07_task-repouso_eeg.edf</span>
            <span className="spacer" />
            <span className="dim small">38,0 MB</span>
          </div>
        </div>
      </Part>
      <Part name="Valores e fatos">
        <div className="pair">
          <div className="figure">
            <b>
              12,4 <small>mL</small>
            </b>
            <span>Volume de lesão</span>
          </div>
          <div className="figure">
            <b>37</b>
            <span>Lesões</span>
          </div>
        </div>
        <dl className="facts">
          <dt>Nome</dt>
          <dd>Helena Prado</dd>
          <dt>E-mail</dt>
          <dd className="mono">helena.prado@hc.exemplo.br</dd>
          <dt>Instituição</dt>
          <dd>—</dd>
        </dl>
      </Part>
    </>
  )
}

const PICTURES = '🧠🩻〰🧲💡🕸🖼📊🧾📄🗜📁🏠🔎🗂⚗🧪📚🤖📈🕘⚙'
const SIGNS = '▶⏸⏹⏮⏭◀⏪⏩⟲⟳↔↕⤢⧉✛▭◯⊞◧◨◫▣✕✓＋−↗⬇⟨⟩'

function Icons() {
  return (
    <Part name="Ícones">
      {[PICTURES, SIGNS].map((all) => (
        <div key={all} className="row">
          {Array.from(all, (sign) => (
            <Icon key={sign}>{sign}</Icon>
          ))}
        </div>
      ))}
    </Part>
  )
}
