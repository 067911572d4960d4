import type { ReactNode } from 'react'
import { DataTable, number, sci, useI18n } from '../../../shell'
import { length, sample } from '../../kit'
import { frameSeconds } from '../../planes/series'
import { useView } from '../../planes/view'

/** What the file says of itself, and what its first frame comes to. */
export function FileSection() {
  const { volume, original } = useView()
  const { header, stats, dims } = volume
  const { t } = useI18n()
  const tr = frameSeconds(header)
  const facts = [
    [t('nifti.cabecalho.dim'), header.dims.map((count) => number(count)).join(' × ')],
    [
      t('nifti.cabecalho.pixdim'),
      header.pixDims
        .slice(0, 3)
        .map((size) => length(size, 2))
        .join(' × '),
    ],
    [t('nifti.cabecalho.unidades'), header.units],
    [
      t('nifti.cabecalho.tipo_dado'),
      t('nifti.cabecalho.tipo_dado_valor', { nome: header.datatypeName, codigo: header.datatypeCode }),
    ],
    [t('nifti.cabecalho.orientacao_eixos'), header.orientation.join(' · ')],
    [t('nifti.cabecalho.ordem_bytes'), header.littleEndian ? 'little-endian' : 'big-endian'],
    ['scl_slope', sci(header.scl_slope)],
    ['scl_inter', sci(header.scl_inter)],
    ['cal_min / cal_max', `${sci(header.calMin)} / ${sci(header.calMax)}`],
    ['qform_code', number(header.qformCode)],
    ['sform_code', number(header.sformCode)],
    [t('nifti.cabecalho.inicio_voxels'), t('nifti.cabecalho.bytes', { n: number(header.voxOffset) })],
    ['TR', tr ? `${sci(tr)} s` : '—'],
    [t('nifti.cabecalho.intencao'), header.intentName || '—'],
    [t('nifti.cabecalho.descricao'), header.description || '—'],
  ]
  const rows = ['x (mm)', 'y (mm)', 'z (mm)', t('nifti.afim.homogenea')]
  const measures = [
    [t('nifti.stats.minimo'), sample(stats.min)],
    [t('nifti.stats.maximo'), sample(stats.max)],
    [t('nifti.stats.media'), sci(stats.mean)],
    [t('nifti.stats.desvio'), sci(stats.std)],
    [t('nifti.stats.p2'), sample(stats.p2)],
    [t('nifti.stats.p98'), sample(stats.p98)],
    [t('nifti.stats.nao_nulos'), number(stats.nonZeroVoxels)],
    [t('nifti.stats.total_voxels'), number(dims[0] * dims[1] * dims[2])],
  ]
  return (
    <>
      <Titled title={t('nifti.cabecalho.titulo')}>
        <DataTable columns={[t('nifti.tabela.campo'), t('nifti.tabela.valor')]} rows={facts} />
      </Titled>
      <Titled title={t('nifti.afim.titulo')}>
        <DataTable
          columns={[t('nifti.tabela.linha'), 'i', 'j', 'k', t('nifti.tabela.translacao')]}
          rows={header.affine.map((row, i) => [rows[i]!, ...row.map((value) => sci(value))])}
        />
      </Titled>
      <Titled title={t('nifti.stats.titulo')}>
        <DataTable columns={[t('nifti.tabela.medida'), t('nifti.tabela.valor')]} rows={measures} />
      </Titled>
      <section>
        <p className="path" title={original}>
          {original}
        </p>
      </section>
    </>
  )
}

function Titled({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3>{title}</h3>
      {children}
    </section>
  )
}
