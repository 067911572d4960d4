#' id: estatisticas-por-mascara
#' title: Estatísticas dentro de máscara / ROI
#' summary: Calcula as estatísticas de intensidade de um volume dentro de uma máscara (região de
#'   interesse, ROI) ou em cada região de um atlas.
#' description: O rótulo 0 é sempre fundo. Quando ao lado do atlas há uma tabela .tsv de mesmo nome, com as colunas index e name, as regiões aparecem com seus nomes.
#' category: descritiva
#' inputs: nifti | 2 | 2 | Primeiro o volume de interesse, depois a máscara ou o atlas, na mesma
#'   grade
#' param: excluir_zero | Ignorar voxels zero | boolean | false | help=Deixa de fora os voxels de
#'   intensidade exatamente zero dentro de cada região, como os que uma extração do encéfalo
#'   apagou.
#' param: min_voxels | Mínimo de voxels | integer | 10 | min=1, help=Regiões menores continuam na
#'   tabela, marcadas como pouco confiáveis.
#' param: top_n | Regiões nos gráficos | integer | 20 | min=1, max=60, help=Quantas regiões os
#'   gráficos mostram, a partir da maior. A tabela traz todas.
#' tags: volume, máscara, atlas, ROI
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  volume <- tv_read_volume(tv_file(1))
  atlas <- tv_read_volume(tv_file(2))
  tv_same_grid(list(volume, atlas))
  inside <- which(atlas$data != 0)
  stored <- atlas$data[inside]
  # Labels stored with a scale come back with small errors.
  labels <- round(stored)
  if (length(inside) == 0) {
    tv_fail(
      "A máscara “", basename(atlas$path),
      "” está vazia. Confira a ordem dos arquivos: primeiro o volume, depois a máscara."
    )
  }
  if (any(abs(stored - labels) > 1e-3 | labels == 0)) {
    tv_fail(
      "“", basename(atlas$path),
      "” tem valores quebrados, e uma máscara ou atlas tem números inteiros. Confira a ordem dos arquivos ou ",
      "binarize a máscara na “Calculadora de volumes”."
    )
  }
  present <- unique(labels)
  if (!tv_are_regions(atlas$data)) {
    tv_fail(
      "“", basename(atlas$path), "” parece uma imagem, não uma máscara ou um atlas. Confira a ordem dos ",
      "arquivos: primeiro o volume, depois a máscara."
    )
  }

  tv_progress(40, "Calculando")
  values <- volume$data[inside]
  kept <- is.finite(values) & !(tv_param("excluir_zero") & values == 0)
  regions <- split(values[kept], labels[kept])
  if (length(regions) > 2000) {
    tv_fail(
      "“", basename(atlas$path), "” tem ", length(regions),
      " rótulos e não parece um atlas. Confira a ordem dos arquivos."
    )
  }
  if (length(regions) == 0) tv_fail("Nenhum voxel da máscara tem intensidade válida no volume.")
  empty <- setdiff(present, names(regions))
  if (length(empty)) {
    tv_warn(
      "Regiões sem nenhum voxel válido ficaram de fora: ",
      paste(utils::head(sort(empty), 20), collapse = ", "), "."
    )
  }

  count <- table(labels)[names(regions)]
  table <- describe(regions, as.vector(count), prod(volume$spacing), tv_label_names(atlas$path))
  small <- lengths(regions) < tv_param("min_voxels")
  table$Confiável <- ifelse(small, "não: poucos voxels", "sim")
  if (any(small)) {
    tv_warn(sum(small), " regiões têm menos de ", tv_param("min_voxels"), " voxels e são pouco confiáveis.")
  }

  tv_metric("Média dentro da máscara", mean(values[kept]))
  tv_metric("Volume da máscara", length(inside) * prod(volume$spacing) / 1000, "mL")
  tv_metric("Regiões", nrow(table))
  tv_table("Estatísticas por região", table)

  tv_progress(80, "Desenhando")
  shown <- utils::head(table[order(-table$Voxels), ], tv_param("top_n"))
  draw <- function(title, drawing) tv_plot_rows(title, shown$Voxels, "as maiores regiões", function(i) drawing(shown[i, ]))
  draw("Intensidade por região: média e desvio-padrão", function(shown) {
    tv_draw_intervals(
      shown$Região, shown$Média, shown$Média - shown$`Desvio-padrão`, shown$Média + shown$`Desvio-padrão`,
      "Intensidade"
    )
  })
  draw("Volume por região", function(shown) {
    tv_draw_intervals(
      shown$Região, shown$`Volume (mL)`, 0, shown$`Volume (mL)`, "Volume (mL)", colours = tv_palette(2)[2]
    )
  })
}

# "count" is how many voxels each region has, also without a value.
describe <- function(regions, count, voxel, names) {
  found <- t(vapply(regions, tv_describe, numeric(8), quantiles = c(0.25, 0.5, 0.75)))
  known <- names[names(regions)]
  data.frame(
    Rótulo = as.numeric(names(regions)),
    Região = ifelse(is.na(known), paste("Região", names(regions)), known),
    Voxels = count, `Volume (mL)` = count * voxel / 1000, `Com valor (%)` = 100 * found[, "n"] / count, Média = found[, "mean"],
    `Desvio-padrão` = ifelse(found[, "n"] > 1, found[, "sd"], NA), Mediana = found[, "q50"],
    `Quartil 1` = found[, "q25"],
    `Quartil 3` = found[, "q75"], Mínimo = found[, "min"], Máximo = found[, "max"], check.names = FALSE
  )
}

tv_run(analysis())
