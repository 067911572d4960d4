#' id: idade-cerebral-brainiac
#' title: Idade cerebral a partir da T1
#' summary: Estima a idade do encéfalo de cada participante com uma rede já treinada e mostra a que
#'   distância ela fica da idade real.
#' description: A diferença entre a idade cerebral e a real só diz algo ao lado de pessoas parecidas, medidas no mesmo aparelho e preparadas do mesmo modo. Sozinha, ela não é um diagnóstico.
#' Modelos assim acham os jovens mais velhos e os velhos mais jovens do que são. Por isso o cartão compara os grupos como se todos tivessem a mesma idade, com a correção do viés da idade ou sem ela.
#' category: imagem
#' pythonPackages: torch, numpy
#' models: brainiac-brainage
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
#' param: unidade_saida | Unidade da nota do modelo | select | automatica |
#'   options=automatica:Automática, anos:Anos, meses:Meses, help=Os pesos publicados não dizem se a
#'   nota está em anos ou em meses. A automática olha a faixa: com alguma nota acima de 120, são
#'   meses. O resultado diz qual valeu.
#' param: arquivo_tabela | Tabela dos participantes | string |  | help=Caminho da tabela CSV ou TSV
#'   com a idade de cada participante. Vazio: procura um participants.tsv na pasta do primeiro
#'   volume e em até três acima dela. Sem tabela há só o número do modelo.
#' param: coluna_id | Coluna da identificação | column |  | help=O valor dela aparece no nome do
#'   arquivo ou na pasta do participante, como sub-01. Vazia: a que tem esses valores.
#' param: coluna_idade | Coluna da idade | column | age | help=A idade em anos na data do exame. Se
#'   ela não existir na tabela, o cartão tenta idade e age_years.
#' param: calibrar_na_coorte | Calibrar na coorte | boolean | false | help=Ajusta uma reta da nota
#'   do modelo à idade real nas pessoas desta execução. A idade de cada uma vem de uma reta feita
#'   sem ela. Precisa de pelo menos dez pessoas com idade.
#' param: corrigir_vies | Corrigir o viés da idade | boolean | false | help=Retira da diferença o
#'   que a idade real explica, por uma reta feita sem a própria pessoa. Precisa de pelo menos dez
#'   pessoas com idade.
#' param: coluna_grupo | Coluna do grupo | column |  | help=Preenchida, o cartão compara a
#'   diferença de idade entre os grupos, na mesma idade real. Precisa de dez pessoas com idade.
#' param: seed | Semente | integer | 42 | min=0, help=Fixa qualquer sorteio do cartão. O modelo não
#'   sorteia nada: o mesmo volume dá sempre o mesmo número.
#' tags: idade, encéfalo, T1, IA
#' estimatedTime: de segundos a um minuto por pessoa
#' tempoLimiteMin: 720
#' references: Tak D, et al. A foundation model for generalized brain MRI analysis. medRxiv, 2024.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# With fewer people a line says little of a cohort.
LEAST_FOR_LINE <- 10

analysis <- function() {
  wants_line <- tv_param("calibrar_na_coorte") || tv_param("corrigir_vies")
  scans <- tv_people_scanned(needed = wants_line)
  if (wants_line && people_with_age(scans) < LEAST_FOR_LINE) {
    tv_fail(
      "A calibração e a correção do viés precisam de pelo menos ", LEAST_FOR_LINE, " pessoas com idade na tabela, e há ",
      people_with_age(scans), ". Junte mais pessoas ou desligue as duas."
    )
  }
  weights <- tv_modelo_arquivo("brainiac-brainage", "brainage.safetensors")
  tv_with_brain_scores(scans, weights, function(scans) compare_with_age(scans, wants_line, weights))
}

compare_with_age <- function(scans, wants_line, weights) {
  # Some may have been left out since.
  enough <- people_with_age(scans) >= LEAST_FOR_LINE
  if (wants_line && !enough) tv_warn("Sobraram menos de ", LEAST_FOR_LINE, " pessoas com idade: não houve calibração nem correção do viés.")
  calibrated <- enough && tv_param("calibrar_na_coorte")
  corrected <- enough && tv_param("corrigir_vies")

  unit <- unit_of(scans)
  if (!calibrated && tv_param("unidade_saida") == "automatica") doubt_unit(scans, unit$name)
  scans <- with_gap(scans, unit$a_year, calibrated, corrected)
  gap <- paste0("Diferença de idade", if (corrected) " corrigida")
  meaning <- paste0("A idade cerebral menos a real", if (corrected) ", sem a parte que a idade real explica", ".")
  draw_groups <- tv_compare_people(scans$brain - scans$age, scans, gap, "anos", same_age = TRUE)
  report(scans, gap, meaning, unit, calibrated, c(attr(draw_groups, "told"), tv_weights_told("brainiac-brainage", weights)))
  draw_groups()
}

people_with_age <- function(scans) length(unique(scans$person[is.finite(scans$age)]))

# How many of the score's units make a year, and a sentence that says why.
unit_of <- function(scans) {
  chosen <- tv_param("unidade_saida")
  high <- max(scans$score) > 120
  months <- chosen == "meses" || chosen == "automatica" && high
  why <- if (chosen != "automatica") {
    "como foi escolhido nos parâmetros"
  } else if (high) {
    "porque há notas acima de 120"
  } else {
    "porque nenhuma nota passa de 120"
  }
  list(a_year = if (months) 12 else 1, name = if (months) "meses" else "anos", why = why)
}

# The scores' range can mislead: in months those of small children are low too, and in years one bad scan's may be high.
doubt_unit <- function(scans, unit) {
  times <- stats::median(scans$score / scans$age, na.rm = TRUE)
  # In months they are about 12 times the age, in years about once.
  likely <- if (isTRUE(times > sqrt(12))) "meses" else "anos"
  if (is.na(times) || likely == unit) return(invisible())
  tv_warn(
    "Pelas idades reais, as notas do modelo parecem estar em ", likely, ", não em ", unit, ". Se for o caso, escolha “",
    c(meses = "Meses", anos = "Anos")[[likely]], "” em “Unidade da nota do modelo”."
  )
}

# The brain's age and how far it lies from the real one ("gap"). What the cohort tells for a person comes from the others.
with_gap <- function(scans, a_year, calibrated, corrected) {
  scans$brain <- scans$gap <- NA_real_
  for (person in unique(scans$person)) {
    own <- scans$person == person
    others <- scans[!own & is.finite(scans$age), ]
    age_by <- if (calibrated) line_through(others$score, others$age) else function(score) score / a_year
    bias_by <- if (corrected) line_through(others$age, age_by(others$score) - others$age) else function(age) 0
    scans$brain[own] <- age_by(scans$score[own])
    scans$gap[own] <- scans$brain[own] - scans$age[own] - bias_by(scans$age[own])
  }
  scans
}

line_through <- function(x, y) {
  slope <- if (stats::var(x) > 0) stats::cov(x, y) / stats::var(x) else 0
  function(new) mean(y) + slope * (new - mean(x))
}

report <- function(scans, gap, meaning, unit, calibrated, more) {
  read_as <- if (calibrated) "reta ajustada nesta coorte" else paste0(unit$name, ", ", unit$why)
  how <- if (calibrated) {
    "Cada idade cerebral vem da reta que leva a nota do modelo à idade real nas outras pessoas da coorte."
  } else {
    paste0("As notas do modelo foram lidas como ", read_as, ".")
  }
  known <- is.finite(scans$gap)
  if (nrow(scans) == 1) {
    tv_metric("Idade cerebral", scans$brain, "anos", how)
    if (known) tv_metric(gap, scans$gap, "anos", meaning)
  } else {
    if (any(known)) {
      tv_metric(paste(gap, "(mediana)"), stats::median(scans$gap[known]), "anos", meaning)
      tv_metric("Erro absoluto médio", mean(abs(scans$brain - scans$age)[known]), "anos", "Quanto a idade cerebral erra a real, sem o sinal.")
      tv_tell_age_trend(scans$score, scans, "A nota do modelo")
    }
    tv_metric("Idade cerebral (mediana)", stats::median(scans$brain), "anos", how)
    tv_metric("Volumes", nrow(scans))
  }
  if (any(scans$brain < 0 | scans$brain > 120)) {
    tv_warn("Há idades cerebrais fora de 0 a 120 anos. Confira as figuras dos volumes preparados e a unidade da nota do modelo.")
  }
  tv_text("Resultado", c(
    if (nrow(scans) == 1) {
      paste0(
        "O modelo dá a este encéfalo ", tv_number(scans$brain), " anos",
        if (known) paste0(", e a pessoa tem ", tv_number(scans$age)), "."
      )
    } else if (sum(known) > 3) {
      paste0("Metade dos volumes tem uma diferença entre ", paste(tv_number(stats::quantile(scans$gap[known], c(0.25, 0.75))), collapse = " e "), " anos.")
    },
    how, "É a estimativa de um modelo, não um diagnóstico.", more
  ))

  if (sum(known) > 1) {
    tv_plot("Idade cerebral e idade real", {
      ends <- range(scans$age[known], scans$brain[known])
      tv_frame(ends, ends, "Idade real (anos)", "Idade cerebral (anos)")
      graphics::abline(0, 1, lty = 2, col = tv_palette(5)[5])
      graphics::points(scans$age[known], scans$brain[known], pch = 16, col = tv_palette(1))
    }, paste("Na linha tracejada as duas são iguais.", how))
  } else if (nrow(scans) > 1) {
    tv_plot_groups("Idade cerebral na coorte", list(Coorte = scans$brain), "Idade cerebral (anos)")
  }
  table <- data.frame(scans$person, scans$name, scans$age, scans$brain, scans$gap, scans$score, read_as)
  names(table) <- c(
    "Participante", "Volume", "Idade real (anos)", "Idade cerebral (anos)", paste(gap, "(anos)"), "Nota do modelo", "Nota lida como"
  )
  if (!any(known)) table <- table[-c(3, 5)]
  tv_table("Idade cerebral de cada volume", table, how)
}

tv_run(analysis())
