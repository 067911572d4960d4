import { Alert, type Cell, DataTable, number, useI18n } from '../../../shell'
import { length } from '../../kit'
import type { Outcome } from './outcome'
import type { Review } from './review'

const whole = (value: number) => number(value)
const inMm3 = (value: number) => length(value, 1)
const inMl = (value: number) => length(value, 3)

interface Props {
  review: Review
  /** null while the segments aren't measured. */
  outcome: Outcome | null
}

/** The table as it will be saved, and where the last saved file holds something else. */
export function Volumes({ review: { divergencias }, outcome }: Props) {
  const { t, tn } = useI18n()
  const rows = outcome?.linhas
  const refused = outcome?.recusados.length ?? 0
  return (
    <section className="volumes">
      <h3>{t('revisao.tabela.titulo')}</h3>
      {!rows && <p className="small dim">{t('revisao.rodape.nao_medido')}</p>}
      {rows?.length === 0 && <p className="small dim">{t('revisao.tabela.vazia')}</p>}
      {rows && rows.length > 0 && <VolumeTable rows={rows} />}
      {rows?.some(({ sobreposto }) => sobreposto) && (
        <p className="small faint">{t('revisao.tabela.sobrepostos')}</p>
      )}
      {refused > 0 && <p className="small faint">{tn('revisao.tabela.recusados', refused)}</p>}
      {divergencias.length > 0 && (
        <Alert kind="warning" title={t('revisao.divergencia.titulo')}>
          {divergencias.map(({ valor, campo, naTela, noArquivo }) => {
            const write = campo === 'voxels' ? whole : inMm3
            const values = { valor, tela: write(naTela), arquivo: write(noArquivo) }
            return <p key={`${valor} ${campo}`}>{t(`revisao.divergencia.${campo}`, values)}</p>
          })}
        </Alert>
      )}
    </section>
  )
}

function VolumeTable({ rows }: { rows: Outcome['linhas'] }) {
  const { t } = useI18n()
  const cells = rows.map((row): Cell[] => [
    row.nome || row.id,
    row.valor,
    t(`revisao.decisao.${row.decisao}`),
    row.voxels,
    row.volumeMm3,
    row.volumeMl,
  ])
  const columns = (['segmento', 'valor', 'decisao', 'voxels', 'mm3', 'ml'] as const).map((column) =>
    t(`revisao.tabela.coluna.${column}`),
  )
  return <DataTable columns={columns} rows={cells} writers={[String, String, String, whole, inMm3, inMl]} />
}
