#' id: comprometimento-cognitivo-brainiac
#' title: Probabilidade de comprometimento cognitivo leve
#' summary: Dá a probabilidade de comprometimento cognitivo leve (CCL) que uma rede já treinada
#'   atribui a cada T1, ao lado da distribuição da coorte.
#' description: O modelo vê só a imagem: queixas, idade e testes cognitivos não entram. O número não é um diagnóstico, e o cartão não separa doentes de saudáveis.
#' Antes de usá-lo num estudo, confira numa coorte sua se ele distingue os grupos: preencha a coluna do grupo.
#' category: imagem
#' pythonPackages: torch, numpy
#' models: brainiac-mci
#' inputs: nifti | 1 | * | Uma T1 de cada participante (.nii ou .nii.gz)
#' param: preparo | Preparo da imagem | select | reamostragem | options=completo:Completo (para uma
#'   T1 crua), reamostragem:Só a grade de 96³, nenhum:Nenhum (já a 96³), help=O modelo lê encéfalos
#'   sem crânio, no espaço MNI152. Para uma T1 como saiu do aparelho, escolha o preparo completo
#'   (campo de viés, crânio, MNI e 96³), que leva perto de um minuto por pessoa e precisa de um
#'   molde.
#' param: remocao_cranio | Remoção do crânio | select | automatica | options=automatica:Automática, mascara:As
#'   máscaras indicadas, nenhuma:Nenhuma (já sem crânio), help=A automática vale no preparo
#'   completo e é a do cartão “Extrair o encéfalo”. Uma máscara feita por IA ou à mão costuma ser
#'   melhor. Confira as figuras antes de confiar no número.
#' param: mascaras | Máscaras | string |  | help=Caminho da máscara do encéfalo, ou da pasta que
#'   tem uma para cada participante, com o identificador no nome. Cada uma na grade do seu volume.
#' param: registro | Registro ao molde | select | afim | options=afim:Afim (12 parâmetros), rigido:Rígido
#'   (6 parâmetros), syn:Não linear, help=Só no preparo completo. O afim é o mais próximo do treino
#'   do modelo. O não linear leva alguns minutos por pessoa e deforma a anatomia que o modelo
#'   aprendeu a ler.
#' param: template | Molde | string |  | help=Só no preparo completo: caminho de uma T1 do MNI152
#'   em NIfTI, que o aplicativo não traz. Vazio: procura ~/.antspy/mni.nii.gz e depois a variável
#'   de ambiente TV_TEMPLATE_MNI.
#' param: salvar_preparados | Salvar os volumes preparados | boolean | false | help=Grava como
#'   NIfTI o volume de 96³ que entrou no modelo, para conferir no visualizador. Só dos dez
#'   primeiros.
#' param: arquivo_tabela | Tabela dos participantes | string |  | help=Caminho da tabela CSV ou TSV
#'   com os dados dos participantes. Vazio: procura um participants.tsv na pasta do primeiro volume
#'   e em até três acima dela. Sem tabela há só o número do modelo.
#' param: coluna_id | Coluna da identificação | column |  | help=O valor dela aparece no nome do
#'   arquivo ou na pasta do participante, como sub-01. Vazia: a que tem esses valores.
#' param: coluna_idade | Coluna da idade | column |  | help=Só para conferir: em qualquer coorte
#'   real a probabilidade aumenta com a idade. Se não aumenta, desconfie do preparo.
#' param: coluna_grupo | Coluna do grupo | column |  | help=O grupo clínico. Preenchida, o cartão
#'   compara os grupos e mede, pela área sob a curva ROC, o quanto a probabilidade os separa.
#' param: seed | Semente | integer | 42 | min=0, help=Fixa qualquer sorteio do cartão. O modelo não
#'   sorteia nada: o mesmo volume dá sempre o mesmo número.
#' tags: cognição, demência, encéfalo, T1, IA
#' estimatedTime: de segundos a um minuto por pessoa
#' tempoLimiteMin: 720
#' references: Tak D, et al. A foundation model for generalized brain MRI analysis. medRxiv, 2024.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  scans <- tv_people_scanned()
  weights <- tv_modelo_arquivo("brainiac-mci", "mci.safetensors")
  tv_with_brain_scores(scans, weights, function(scans) report(scans, weights))
}

report <- function(scans, weights) {
  percent <- 100 * stats::plogis(scans$score)
  draw_groups <- tv_compare_people(percent, scans, "Probabilidade dada pelo modelo", "%")
  if (nrow(scans) == 1) {
    tv_metric("Probabilidade dada pelo modelo", percent, "%")
  } else {
    tv_metric("Probabilidade dada pelo modelo (mediana)", stats::median(percent), "%")
    tv_tell_age_trend(percent, scans, "A probabilidade")
    tv_metric("Volumes", nrow(scans))
  }
  tv_text("Resultado", c(
    if (nrow(scans) == 1) {
      paste0("O modelo dá a esta T1 ", tv_number(percent), "% de probabilidade de comprometimento cognitivo leve.")
    } else {
      paste0(
        "O modelo dá probabilidades de ", paste(tv_number(range(percent)), collapse = " a "), "%; metade delas fica entre ",
        paste(tv_number(stats::quantile(percent, c(0.25, 0.75))), collapse = " e "), "%."
      )
    },
    "Não é um diagnóstico: o modelo vê só a imagem, e quanto ele acerta em pessoas como estas só uma coorte sua diz.",
    tv_weights_told("brainiac-mci", weights)
  ))
  draw_groups()
  if (nrow(scans) > 1) {
    tv_plot_groups("Probabilidade na coorte", list(Coorte = percent), "Probabilidade dada pelo modelo (%)")
  }
  tv_table("Probabilidade de cada volume", data.frame(
    Participante = scans$person, Volume = scans$name, `Probabilidade dada pelo modelo (%)` = percent, check.names = FALSE
  ))
}

tv_run(analysis())
