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
import type { VolumeView } from '../../planes/view'
import { ask, editorOf } from '../state'
import { mudarRevisao } from './actions'
import { destinoLivre, procurarAoLado } from './companions'
import { contarEdicao, mascaraPublicavel } from './measures'
import { outcomeOf, podeGravar } from './outcome'
import { duracaoAcumulada, montarRevisao } from './record'
import { caminhoDaTabela, conferirContagem, tabelaParaCsv } from './volume-table'

const MAX_DESCRICAO = 78

/** Once the person has confirmed it, saves the mask that came of a review, with its volumes and its record. */
export async function gravarRevisao(view: VolumeView) {
  const state = editorOf(view).getState()
  const { estado, revisao } = state
  if (!estado || !revisao?.contagem || !podeGravar(state)) return
  const { linhas, recusados } = outcomeOf(view, estado, revisao, revisao.contagem)
  const mascara = await destinoLivre(revisao.proposta.caminho)
  if (!mascara) return tellFailure('revisao.gravar.erro', t('revisao.gravar.sem_nome_livre'))
  const confirmed = await ask(view, {
    titulo: 'revisao.gravar.titulo',
    texto: 'revisao.gravar.mensagem',
    valores: {
      mascara: baseName(mascara),
      n: number(linhas.length),
      recusados: number(recusados.length),
    },
    confirmar: 'revisao.acao.gravar',
    harmless: true,
  })
  if (confirmed) await write(view)
}

async function write(view: VolumeView) {
  const store = editorOf(view)
  const { estado, revisao, mudancas } = store.getState()
  if (!estado || !revisao?.modelo) return
  const { toast } = useShell.getState()
  const { proposta, modelo, contem, parecer, anterior } = revisao
  const now = Date.now()
  const nome = revisao.revisor.nome.trim()
  const email = revisao.revisor.email.trim()
  const revisor = email ? { nome, email } : { nome }
  const onDisk: string[] = []
  store.setState({ salvando: true })
  try {
    // All of one moment: what is drawn while the files are written is in none of them.
    const counts = contarEdicao(proposta.proposta, estado.rotulos)
    const { espaco, edicoes, decisoes, linhas, recusados } = outcomeOf(view, estado, revisao, counts)
    const { dados } = mascaraPublicavel(estado.rotulos, recusados)

    const mask = await writeMask(proposta.caminho, {
      sourcePath: view.volume.filePath,
      dims: estado.dims,
      data: dados,
      descricao: `lumacrest revisao ${modelo.id}`.slice(0, MAX_DESCRICAO),
    })
    onDisk.push(baseName(mask.path))
    const divergencias = conferirContagem(
      linhas.filter(({ sobreposto }) => !sobreposto),
      mask.contagem,
    )
    mudarRevisao(view, () => ({ divergencias }))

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

    const record = montarRevisao({
      modelo,
      edicoes,
      decisoes,
      espaco,
      contem,
      revisor,
      ferramentas: revisao.ferramentas,
      duracaoS: duracaoAcumulada(revisao.inicio ?? now, now, anterior?.registro.duracaoS),
      observacao: parecer.observacao,
      caminhoProposta: proposta.caminho,
    })
    unwrap(await api.mask.saveReview(mask.path, record))

    if (revisao.revisor.guardar) gravarRevisor(armazem(), revisor)
    store.setState({ ultimaMascara: mask.path, mudancasSalvas: mudancas })
    // The next record counts the time from here, beside that of this one.
    mudarRevisao(view, () => ({ parecerGravado: parecer, inicio: now }))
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
    const companions = await procurarAoLado(proposta.caminho)
    mudarRevisao(view, () => companions)
    store.setState({ salvando: false })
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
