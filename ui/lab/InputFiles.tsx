/*
 * Lists the files chosen as input for a script and warns when their number, their kinds or their
 * presence do not fit. The paths are in the lab store, and what is known about each file is looked
 * up by path in `infoArquivos`. The warnings above the list and the tags in each row are worked
 * out from those same answers, so they agree. Choosing, removing and clearing are handed to the
 * functions of `inputs`.
 */
import type { RScriptMeta } from '../../shared/scripts'
import type { FileEntry } from '../../shared/workspace'
import {
  Alert,
  ajudaDaEntrada,
  Button,
  baseName,
  fileSize,
  Icon,
  IconButton,
  kindIcon,
  kindLabel,
  navigate,
  openViewer,
  ROUTES,
  rotuloDaEntrada,
  Spinner,
  Tag,
  useI18n,
} from '../shell'
import { accepts, clearInputs, escolherArquivos, kindsText, removerEntrada, textOfTooMany } from './inputs'
import { textoDaFaixa } from './params'
import { quantidadeOk } from './run'
import { useLab } from './state'

export function InputFiles({ meta }: { meta: RScriptMeta }) {
  const { t, tn } = useI18n()
  const entradas = useLab((state) => state.entradas)
  const infoArquivos = useLab((state) => state.infoArquivos)
  const isChoosing = useLab((state) => state.isChoosing)

  // The allowed number of files as text, used in the summary and again in the warning about
  // quantity.
  const faixa = textoDaFaixa(t, tn, meta.inputs.min, meta.inputs.max)
  // Worked out once here and passed down, so the summary, the warning and the row tooltips name
  // the accepted kinds alike.
  const tipos = kindsText(t, meta.inputs)
  const help = ajudaDaEntrada(t, meta.id, meta.inputs)
  // One answer per listed path, in the same order. A path that is listed twice is counted twice
  // below.
  const answers = entradas.map((path) => infoArquivos[path])
  // `info &&` leaves out files that were not found or not answered yet, since their kind is
  // unknown.
  const wrong = answers.filter((info) => info && !accepts(meta.inputs, info.kind)).length
  // The strict test for null keeps unanswered files out. With answers of an accepted file, null
  // and undefined, `wrong` is 0 and `missing` is 1, and the third row shows a spinner.
  const missing = answers.filter((info) => info === null).length
  const selecionados = tn('laboratorio.entradas.selecionados', entradas.length)

  // The warnings appear once the list has at least one file; an empty list shows a plain line
  // instead, even if the script requires files. In the quantity warning, the text from
  // `textOfTooMany` comes first, and the general one with the range is used when that gives null
  // or undefined.
  return (
    <section>
      <div className="section-head">
        <h2>{t('laboratorio.entradas.titulo')}</h2>
        <span className="spacer" />
        <Button
          size="sm"
          variant="ghost"
          title={t('laboratorio.entradas.dos_dados.dica')}
          onClick={() => navigate(ROUTES.workspace)}
        >
          {t('laboratorio.entradas.dos_dados')}
        </Button>
        <Button size="sm" icon="📂" loading={isChoosing} onClick={escolherArquivos}>
          {t('laboratorio.entradas.escolher')}
        </Button>
      </div>
      <p className="small dim">
        {t('laboratorio.entradas.resumo', { rotulo: rotuloDaEntrada(t, meta.id, meta.inputs), faixa, tipos })}
      </p>
      {help && <p className="small faint">{help}</p>}
      {entradas.length === 0 ? (
        <p className="file faint">{t('laboratorio.entradas.vazio')}</p>
      ) : (
        <>
          {/* Above the list, which may be hundreds of files long. */}
          {!quantidadeOk(meta, entradas.length) && (
            <Alert kind="warning" title={t('laboratorio.entradas.quantidade.titulo')}>
              {textOfTooMany(tn, entradas.length) ??
                t('laboratorio.entradas.quantidade.texto', { faixa, selecionados })}
            </Alert>
          )}
          {wrong > 0 && (
            <Alert kind="warning" title={t('laboratorio.entradas.invalidos.titulo')}>
              {tn('laboratorio.entradas.invalidos.texto', wrong, { tipos })}
            </Alert>
          )}
          {missing > 0 && (
            <Alert kind="error" title={t('laboratorio.entradas.ausentes.titulo')}>
              {tn('laboratorio.entradas.ausentes.texto', missing)}
            </Alert>
          )}
          <ol className="files">
            {entradas.map((path, index) => (
              <InputFile
                // biome-ignore lint/suspicious/noArrayIndexKey: handed-over lists may name a file twice
                key={`${path} ${index}`}
                path={path}
                position={index + 1}
                info={infoArquivos[path]}
                inputs={meta.inputs}
                tipos={tipos}
              />
            ))}
          </ol>
          <div className="files-foot">
            {selecionados}
            <span className="spacer" />
            <Button size="sm" variant="subtle" onClick={clearInputs}>
              {t('laboratorio.entradas.limpar')}
            </Button>
          </div>
        </>
      )}
    </section>
  )
}

interface InputFileProps {
  path: string
  /**
   * Counted from 1, for display.
   */
  position: number
  /** null: not found; undefined: not answered yet. */
  info: FileEntry | null | undefined
  /**
   * The script's own rules for its inputs, needed here to judge the file's kind.
   */
  inputs: RScriptMeta['inputs']
  tipos: string
}

/**
 * `info` decides the look of the row. Null brings the tag for a file not found, undefined a
 * spinner, and an entry of a kind that is not accepted a warning tag. Until there is an entry, a
 * plain page stands in for the icon of the kind.
 */
function InputFile({ path, position, info, inputs, tipos }: InputFileProps) {
  const { t } = useI18n()
  return (
    <li className="file" title={path}>
      <Icon>{info ? kindIcon(info.kind) : '📄'}</Icon>
      <span className="faint">{position}.</span>
      <span className="cut">{baseName(path)}</span>
      {info === null && <Tag variant="err">{t('laboratorio.entradas.nao_encontrado')}</Tag>}
      {info && !accepts(inputs, info.kind) && (
        <Tag variant="warn" title={t('laboratorio.entradas.aceita_dica', { tipos })}>
          <Icon>⚠</Icon>
          {t('laboratorio.entradas.tipo_nao_aceito', { tipo: kindLabel(info.kind) })}
        </Tag>
      )}
      <span className="spacer" />
      {info === undefined && <Spinner />}
      <span className="dim small">{fileSize(info?.size)}</span>
      <IconButton
        size="sm"
        title={t('laboratorio.entradas.abrir_visualizador')}
        onClick={() => openViewer(path)}
      >
        👁
      </IconButton>
      <IconButton size="sm" title={t('laboratorio.entradas.remover')} onClick={() => removerEntrada(path)}>
        ✕
      </IconButton>
    </li>
  )
}
