#' id: glm-voxelwise
#' title: Modelo linear voxel a voxel
#' summary: Ajusta um modelo linear geral (GLM) em cada voxel do cérebro, como na morfometria
#'   baseada em voxel (VBM): teste t, ANOVA, ANCOVA ou regressão. Produz os mapas de t e de p, com
#'   correção para comparações múltiplas.
#' description: Cada participante entra com um volume, todos na mesma grade e no mesmo espaço: por exemplo o mapa do efeito de uma tarefa ou a densidade de substância cinzenta. A linha de cada volume na tabela é achada pelo identificador no nome do arquivo ou da pasta; só quando os nomes não trazem nenhum vale a ordem, e o resultado avisa. Quem tem vários volumes entra com a média deles.
#' Entram os voxels que têm valor em todos os volumes. A correção trata cada voxel como um teste. Para inferência por clusters ou por TFCE, use o cartão de inferência espacial por permutação.
#' category: estatistica
#' inputs: nifti | 4 | * | Os volumes dos participantes, com o identificador da tabela no nome de
#'   cada arquivo
#' param: arquivo_tabela | Tabela de participantes | string |  | help=Caminho completo do
#'   participants.tsv ou de um CSV. Vazio: procura um participants.tsv na pasta dos volumes e até
#'   três níveis acima.
#' param: coluna_grupo | Grupo ou preditor principal | string |  | help=Coluna da tabela com o
#'   grupo, em texto, ou com um número, como a idade. Vazio: testa só se a média de todos difere de
#'   zero.
#' param: covariaveis | Covariáveis | string |  | help=Colunas que entram como controle, separadas
#'   por vírgula. Vazio: nenhuma.
#' param: contraste | Contraste | string |  | help=O coeficiente a testar, que é o nome da coluna
#'   seguido do grupo, como grupoPaciente; o nome de uma coluna com vários grupos, para testar
#'   todos de uma vez; ou um número para cada coeficiente, separados por vírgula. Vazio: o primeiro
#'   coeficiente depois do intercepto.
#' param: correcao | Correção para comparações múltiplas | select | fdr | options=fdr:Taxa de
#'   falsas descobertas (Benjamini-Hochberg), bonferroni:Bonferroni, nenhuma:Nenhuma (só
#'   exploração), help=A FDR limita a proporção de achados falsos; Bonferroni, a chance de haver
#'   algum. Sem correção, um em cada vinte voxels sem efeito passa por achado a 5%.
#' param: alfa | Nível de significância | number | 0.05 | min=0.0001, max=0.5, step=0.01,
#'   help=Limite aplicado ao p corrigido.
#' param: n_cortes | Cortes nas figuras | integer | 12 | min=1, max=40, help=Quantos cortes axiais
#'   mostram o mapa de t.
#' tags: fmri, vbm, grupos, glm, voxel
#' estimatedTime: alguns segundos
#' tempoLimiteMin: 60
#' references: Friston KJ, Holmes AP, Worsley KJ, Poline JP, Frith CD, Frackowiak RSJ. Statistical parametric maps in functional imaging: a general linear approach. Human Brain Mapping. 1994;2(4):189-210.
#' references: Genovese CR, Lazar NA, Nichols T. Thresholding of statistical maps in functional neuroimaging using the false discovery rate. NeuroImage. 2002;15(4):870-878.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  group <- tv_group()
  contrast <- tv_contrast(group, several = TRUE)
  maps <- tv_read_maps(group$files, function(share) tv_progress(5 + 60 * share, "Lendo os volumes"), group$row)
  tv_check_question(maps, contrast)
  uneven <- tv_check_spreads(group, contrast, maps$data)
  tv_progress(65, "Ajustando o modelo")
  several <- is.matrix(contrast$weights)
  fit <- if (several) fit_term(maps$data, group$design, contrast) else fit_one(maps$data, group$design, contrast)
  correction <- tv_param("correcao")
  alpha <- tv_param("alfa")
  corrected <- stats::p.adjust(fit$p, c(fdr = "BH", bonferroni = "bonferroni", nenhuma = "none")[[correction]])
  found <- corrected <= alpha
  if (correction == "nenhuma") {
    tv_warn(
      "Sem correção, cerca de ", round(alpha * length(found)), " dos ", length(found), " voxels passariam do limite mesmo ",
      "sem nenhum efeito. Use este mapa só para explorar."
    )
  }

  peak <- which.max(abs(fit$statistic))
  if (!several) {
    tv_metric("Efeito no voxel mais forte", fit$estimate[peak], description = contrast$meaning)
  }
  of_p <- if (correction == "nenhuma") "sem correção" else "corrigido"
  tv_metric(paste(fit$symbol, "mais forte"), fit$statistic[peak], description = paste(tv_p(corrected[peak]), of_p))
  passed <- if (correction == "nenhuma") "com p abaixo do limite, sem correção"
  tv_metric(paste("Volume", c(passed, "significativo")[1]), sum(found) * prod(maps$volume$spacing) / 1000, "mL")
  tv_metric("Volumes analisados", length(group$files))
  tv_text("Resultado", verdict(maps, group, contrast, fit, corrected, found, correction, alpha, uneven))

  tv_progress(75, "Desenhando")
  n <- tv_param("n_cortes")
  signs <- if (several) "há diferença" else c("efeito positivo", "efeito negativo")
  tv_plot(
    paste("Cortes do mapa de", fit$symbol), tv_draw_two_sided(tv_map_volume(maps, fit$statistic), n, fit$symbol),
    contrast$meaning
  )
  if (any(found)) {
    tv_plot(paste("Voxels", c(passed, "significativos")[1]), tv_draw_found(maps, found, fit$statistic, n, signs))
    values <- data.frame(fit$estimate, fit$statistic, corrected)
    names(values) <- c("Efeito", fit$symbol, paste("p", of_p))
    if (several) values$Efeito <- NULL
    pairs <- tv_neighbours(tv_map_volume(maps, TRUE, FALSE)$data)
    tv_table("Picos", tv_map_peaks(maps, found, fit$statistic, pairs, values), "Um por região de voxels vizinhos.")
  }

  tv_progress(85, "Gravando os mapas")
  if (!several) tv_save_map("Mapa do efeito", maps, fit$estimate, "efeito.nii.gz", description = contrast$meaning)
  tv_save_map(paste("Mapa de", fit$symbol), maps, fit$statistic, paste0(tolower(fit$symbol), ".nii.gz"))
  tv_save_p_map("Mapa de p sem correção", maps, fit$p, "p.nii.gz")
  if (correction != "nenhuma") {
    tv_save_p_map("Mapa de p corrigido", maps, corrected, "p-corrigido.nii.gz")
  }
  if (any(found)) tv_save_found("Máscara dos achados", maps, found, fit$statistic, "achados.nii.gz", signs)
}

fit_one <- function(data, design, contrast) {
  fit <- tv_fit_places(data, design, contrast$weights)
  list(
    estimate = fit$estimate, statistic = fit$t, p = 2 * stats::pt(-abs(fit$t), fit$df), symbol = "t", df = fit$df
  )
}

# All coefficients of a column at once: what the model explains less without them.
fit_term <- function(data, design, contrast) {
  term <- colSums(contrast$weights) > 0
  squares <- function(columns) colSums(tv_project_out(data, columns)$data^2)
  left <- squares(design)
  df <- c(sum(term), nrow(design) - ncol(design))
  f <- ((squares(design[, !term, drop = FALSE]) - left) / df[1]) / (left / df[2])
  list(estimate = f, statistic = f, p = stats::pf(f, df[1], df[2], lower.tail = FALSE), symbol = "F", df = df)
}

verdict <- function(maps, group, contrast, fit, corrected, found, correction, alpha, uneven) {
  limit <- switch(correction,
    fdr = paste0("com no máximo ", tv_number(100 * alpha), "% de achados falsos entre eles, em média"),
    bonferroni = paste0("com no máximo ", tv_number(100 * alpha), "% de chance de haver algum achado falso"),
    nenhuma = paste0("com p até ", tv_number(alpha), " sem correção, o que não sustenta uma conclusão")
  )
  if (uneven && correction != "nenhuma") {
    limit <- "mas os grupos variam de modo desigual, e pode haver mais achados falsos do que o nível pedido"
  }
  c(
    paste0(
      "Foi testado “", contrast$name, "” (", contrast$meaning, ") em ", length(found), " voxels de ", group$said,
      ", com ", tv_enumeration(fit$df), " graus de liberdade."
    ),
    if (any(found)) {
      paste0("Passaram ", sum(found), " voxels, ", limit, ".")
    } else {
      paste0(
        "Nenhum voxel passou; o menor p foi ", tv_number(min(corrected)),
        ". Isso não prova que não há efeito: ele pode ser pequeno para este número de participantes."
      )
    },
    paste0("Coeficientes do modelo: ", paste(colnames(group$design), collapse = ", "), ".")
  )
}

tv_run(analysis())
