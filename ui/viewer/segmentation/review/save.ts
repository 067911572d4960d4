import type { MaskWriteReply, MaskWriteRequest } from '../../../../shared/imaging'
import {
  api,
  armazem,
  baseName,
  errorMessage,
  gravarRevisor,
  number,
  t,
  tellFailure,
  unwrap,
  useStore as useShell,
} from '../../../shell'
import { length } from '../../kit'
import type { VolumeView } from '../../planes/view'
import { labelValues } from '../algorithms/labels'
import { mayPlace } from '../files'
import { ask, editorOf } from '../state'
import { changeReview, readingTime, refreshCompanions } from './actions'
import { destinoLivre } from './companions'
import { countEdits, mascaraPublicavel, type SegmentEdit } from './measures'
import { type Outcome, outcomeOf, podeGravar } from './outcome'
import { duracaoAcumulada, montarRevisao } from './record'
import { caminhoDaTabela, conferirContagem, tabelaParaCsv, volumeDoVoxelMm3 } from './volume-table'

const MAX_DESCRIPTION = 78

/** Once the person has confirmed it, saves the mask that came of a review, with its volumes and its record. */
export async function gravarRevisao(view: VolumeView) {
  const state = editorOf(view).getState()
  const { estado, revisao } = state
  if (!estado || !revisao?.contagem || !podeGravar(state)) return
  const outcome = outcomeOf(view, estado, revisao, revisao.contagem)
  const { linhas, recusados } = outcome
  const mascara = await destinoLivre(revisao.proposta.caminho)
  if (!mascara) return tellFailure('revisao.gravar.erro', t('revisao.gravar.sem_nome_livre'))
  if (!(await mayPlace(view))) return
  const confirmed = await ask(view, {
    titulo: 'revisao.gravar.titulo',
    texto: 'revisao.gravar.mensagem',
    valores: {
      revisor: revisao.revisor.nome.trim(),
      mascara: baseName(mascara),
      n: number(linhas.length),
      recusados: number(recusados.length),
      aninhados: rejectedNested(outcome).join(' '),
    },
    confirmar: 'revisao.acao.gravar',
    harmless: true,
  })
  if (confirmed) await write(view)
}

/** What leaves the mask with a refused structure that lies in others or has others in it. */
function rejectedNested({ edicoes, recusados, espaco, contem }: Outcome): string[] {
  const lies = (inner: SegmentEdit, outer: SegmentEdit) =>
    // A lesion goes with its class.
    inner.valor !== outer.valor && !!contem.get(outer.id)?.includes(inner.id)
  const staying = edicoes.filter(({ id, atualVoxels }) => atualVoxels > 0 && !recusados.includes(id))
  const namesOf = (edits: SegmentEdit[]) => edits.map(({ nome }) => nome).join(', ')
  return edicoes
    .filter(({ id }) => recusados.includes(id))
    .flatMap((refused) => {
      const { nome, voxelsProprios } = refused
      const inner = staying.filter((one) => lies(one, refused))
      const outer = staying.filter((one) => lies(refused, one))
      const ml = length((voxelsProprios * volumeDoVoxelMm3(espaco.pixDims)) / 1000, 2)
      return [
        inner.length > 0 && t('revisao.gravar.so_o_proprio', { nome, ml, outros: namesOf(inner) }),
        outer.length > 0 && t('revisao.gravar.sai_de', { nome, outros: namesOf(outer) }),
      ].filter((sentence) => sentence !== false)
    })
}

async function write(view: VolumeView) {
  const store = editorOf(view)
  const { estado, revisao, changes } = store.getState()
  if (!estado || !revisao?.modelo) return
  const { toast } = useShell.getState()
  const { proposta, modelo, verdict, duracaoAnterior } = revisao
  const now = Date.now()
  const nome = revisao.revisor.nome.trim()
  const email = revisao.revisor.email.trim()
  const revisor = email ? { nome, email } : { nome }
  const onDisk: string[] = []
  store.setState({ isSaving: true })
  try {
    // All of one moment: what is drawn while the files are written is in none of them.
    const counts = countEdits(proposta.proposta, estado.rotulos)
    const { espaco, edicoes, decisoes, linhas, recusados } = outcomeOf(view, estado, revisao, counts)
    const { dados } = mascaraPublicavel(estado.rotulos, recusados)

    const mask = await writeMask(proposta.caminho, {
      sourcePath: view.volume.filePath,
      dims: estado.dims,
      data: dados,
      valores: labelValues(estado.segmentos),
      descricao: `lumacrest revisao ${modelo.id}`.slice(0, MAX_DESCRIPTION),
    })
    onDisk.push(baseName(mask.path))
    const divergencias = conferirContagem(linhas, espaco, mask.contagem)
    changeReview(view, () => ({ divergencias }))

    const table = caminhoDaTabela(mask.path)
    const csv = tabelaParaCsv(linhas, espaco, {
      modelo: modelo.id,
      pesoSha256: modelo.pesoSha256,
      revisor: nome,
      quando: new Date(now).toISOString(),
      mascara: mask.path,
    })
    const tabled = await api.fs.writeFile(table, csv)
    if (tabled.ok) onDisk.push(baseName(table))

    const duracaoS = duracaoAcumulada(0, readingTime(revisao), duracaoAnterior)
    const record = montarRevisao({
      modelo,
      edicoes,
      decisoes,
      espaco,
      revisor,
      ferramentas: revisao.ferramentas,
      duracaoS,
      observacao: verdict.observacao,
      caminhoProposta: proposta.caminho,
    })
    unwrap(await api.mask.saveReview(mask.path, record))

    if (revisao.revisor.guardar) gravarRevisor(armazem(), revisor)
    store.setState({ lastMask: mask.path, savedChanges: changes })
    // The next record counts the time from here, beside that of this one.
    changeReview(view, ({ inicio }) => ({
      savedVerdict: verdict,
      readMs: 0,
      inicio: inicio && now,
      duracaoAnterior: duracaoS,
    }))
    toast({ kind: 'success', title: t('revisao.gravar.ok', { arquivo: baseName(mask.path) }) })
    if (!tabled.ok) {
      const message = `${tabled.error} ${t('revisao.gravar.sem_tabela')}`
      toast({ kind: 'warning', title: t('revisao.gravar.tabela_falhou'), message })
    }
  } catch (error) {
    const left = onDisk.length
      ? t('revisao.gravar.sem_registro', { arquivos: onDisk.join(', ') })
      : t('revisao.gravar.nada')
    // The system's own messages have no end.
    const reason = errorMessage(error).replace(/[^.]$/, '$&.')
    tellFailure('revisao.gravar.erro', `${reason} ${left}`)
  } finally {
    await refreshCompanions(view)
    store.setState({ isSaving: false })
  }
}

/** Under the first free name, and never over another file. */
async function writeMask(
  proposta: string,
  request: Omit<MaskWriteRequest, 'destPath'>,
): Promise<MaskWriteReply> {
  const taken: string[] = []
  for (;;) {
    const destPath = await destinoLivre(proposta, taken)
    if (!destPath) throw new Error(t('revisao.gravar.sem_nome_livre'))
    // Refused where no record may be kept: there a mask would stay without one.
    unwrap(await api.mask.readReview(destPath))
    const answer = await api.img.writeMask({ ...request, destPath, somenteNovo: true })
    if (answer.ok || answer.code !== 'EEXIST') return unwrap(answer)
    taken.push(destPath)
  }
}
