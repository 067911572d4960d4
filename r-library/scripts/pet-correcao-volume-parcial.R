#' id: pet-correcao-volume-parcial
#' title: PET: correção de volume parcial sobre a segmentação (GTM e Müller-Gärtner)
#' summary: Desfaz a mistura de captação entre regiões vizinhas que a resolução do PET causa: por
#'   região, com a matriz de transferência geométrica (GTM), e voxel a voxel na substância cinzenta
#'   (Müller-Gärtner). Mostra sempre os valores com e sem correção.
#' description: GTM: a média medida em cada região é a soma das médias verdadeiras de todas, cada uma com o peso que a resolução lhe dá ali. Conhecidos os pesos, o sistema de equações devolve as médias verdadeiras. Supõe que a captação é uniforme em cada região.
#' Müller-Gärtner: de cada voxel sai o que vazou das outras regiões, com os valores do GTM, e o resto é dividido pela parte de substância cinzenta que a resolução deixa ver ali.
#' A correção só vale com o PET e a segmentação alinhados e com a largura certa: um erro em qualquer dos dois muda os valores corrigidos. Fora do campo de visão, supõe o mesmo que no fundo.
#' Quando ao lado da segmentação há uma tabela .tsv de mesmo nome, com as colunas index e name, as regiões aparecem com seus nomes.
#' category: imagem
#' inputs: nifti | 2 | 2 | O volume PET e a segmentação com rótulos, nesta ordem e na mesma grade
#' param: fwhm_mm | Largura da resposta do PET (mm) | number | 0 | min=0, max=50, help=Largura à
#'   meia altura (FWHM) da imagem de um ponto: a resolução efetiva da reconstrução, com seus
#'   filtros. Meça-a com um fantoma ou veja o protocolo. Com 0 não há cálculo.
#' param: fwhm_y_mm | Largura no eixo y (mm) | number | 0 | min=0, max=50, help=Da frente para
#'   trás, quando a resolução foi medida eixo por eixo. Com 0, repete a primeira largura.
#' param: fwhm_z_mm | Largura no eixo z (mm) | number | 0 | min=0, max=50, help=Dos pés à cabeça.
#'   Com 0, repete a primeira largura.
#' param: metodo | Método | select | ambos | options=ambos:Os dois, gtm:GTM (um valor por região), mg:Müller-Gärtner
#'   (um mapa da substância cinzenta), help=Müller-Gärtner usa os valores que o GTM dá às outras
#'   regiões.
#' param: rotulo_cinzenta | Rótulo da substância cinzenta | integer | 0 | min=0, help=Número da
#'   região que Müller-Gärtner recupera voxel a voxel. Com 0, esse método não é feito.
#' param: rotulo_referencia | Rótulo da região de referência | integer | 0 | min=0, help=Com ele, a
#'   tabela traz também a razão entre cada região e a referência, com e sem correção.
#' param: quadro | Quadro da série | integer | 0 | min=0, help=Só para PET 4D. Com 0, usa a média
#'   de todos os quadros, como serve a uma aquisição estática dividida em partes.
#' param: incluir_fundo | Incluir o fundo | boolean | true | help=Conta como região tudo o que a
#'   segmentação não nomeou: ar, crânio, couro cabeludo. Desligue só se ela cobre todo o campo; o
#'   que não tem rótulo conta então como sem captação.
#' param: min_voxels | Menor região (voxels) | integer | 10 | min=1, help=Regiões menores que isto
#'   passam ao fundo, e o registro diz quais. Fragmentos de poucos voxels tornam o cálculo
#'   instável.
#' param: condicao_maxima | Maior número de condição | number | 100 | min=1, help=Diz por quanto um
#'   erro relativo das médias medidas pode crescer ao corrigir. Acima deste limite não há
#'   resultado. O número medido está sempre no registro.
#' param: limiar_mg | Menor parte de substância cinzenta | number | 0.2 | min=0.01, max=1,
#'   step=0.01, help=Müller-Gärtner divide por ela. Onde um voxel mostra menos que isto, o mapa
#'   fica sem valor: com 0,2, o ruído cresce até cinco vezes.
#' param: salvar_mapa | Gravar o mapa | boolean | true | help=Grava o mapa de Müller-Gärtner na
#'   grade do PET.
#' tags: pet, volume parcial, GTM, Müller-Gärtner
#' estimatedTime: alguns segundos
#' references: Rousset OG, Ma Y, Evans AC. Correction for partial volume effects in PET: principle and validation. Journal of Nuclear Medicine. 1998;39(5):904-911.
#' references: Müller-Gärtner HW, Links JM, Prince JL, et al. Measurement of radiotracer concentration in brain gray matter using positron emission tomography: MRI-based correction for partial volume effects. Journal of Cerebral Blood Flow & Metabolism. 1992;12(4):571-583.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  fwhm <- declared_widths()
  pet <- read_pet()
  regions <- read_regions(pet)
  grey <- row_of("rotulo_cinzenta", regions)
  reference <- row_of("rotulo_referencia", regions)
  if (tv_param("metodo") == "mg" && is.null(grey)) {
    tv_fail("Müller-Gärtner precisa saber qual região é a substância cinzenta. Preencha “Rótulo da substância cinzenta”.")
  }
  # The array's axes may run in another order than x, y, z.
  world <- apply(abs(pet$affine[1:3, 1:3]), 2, which.max)
  widths <- fwhm[world] / pet$spacing / sqrt(8 * log(2))

  tv_progress(20, "Calculando quanto cada região vaza para as outras")
  transfer <- transfer_matrix(regions, widths)
  condition <- kappa(transfer, exact = TRUE)
  if (!isTRUE(condition <= tv_param("condicao_maxima"))) {
    tv_fail(
      "O número de condição da matriz GTM é ", tv_number(condition), ", acima do limite de ", tv_number(tv_param("condicao_maxima")),
      ": com esta resolução, algumas regiões não se distinguem. Una regiões pequenas ou aumente “Menor região”."
    )
  }
  observed <- rowsum(pet$data[regions$known], regions$place[regions$known])[, 1] / regions$voxels
  corrected <- solve(transfer, observed)

  tv_progress(50, "Corrigindo")
  map <- if (tv_param("metodo") != "gtm" && !is.null(grey)) {
    correct_voxels(pet, regions, corrected, grey, widths)
  }
  table <- compare(regions, pet, observed, corrected, reference)
  unit <- unit_of(pet)
  own <- if (!is.null(map)) map[which(regions$place == grey)]
  report(table, grey, own, condition, unit)

  tv_progress(70, "Desenhando")
  change <- abs(table$`Com GTM` - table$`Sem correção`)
  tv_plot_rows("Captação por região, sem e com correção", change, "as que mais mudaram", function(i) {
    tv_legend(c("Sem correção", "Com GTM"), tv_palette(1), pch = c(1, 16))
    tv_draw_change(table$Região[i], table$`Sem correção`[i], table$`Com GTM`[i], paste0("Captação média (", unit, ")"))
  })
  if (!is.null(map)) {
    tv_plot("Substância cinzenta corrigida voxel a voxel", height = 6, {
      tv_draw_amounts(replace(pet, "data", list(replace(pet$data, !regions$known, 0))), map, unit = unit)
    })
  }
  tv_table("Captação por região", table, paste0("Médias em ", unit, "."))
  tv_table("Registro do cálculo", record(fwhm, widths, condition, regions, pet))
  if (!is.null(map) && tv_param("salvar_mapa")) {
    tv_save_nifti(
      "Mapa de Müller-Gärtner", map, tv_derived_name(pet$path, "mg"), pet, type = "float32", unit = tv_sidecar(pet$path)$Units
    )
  }
}

# The widths along x, y and z of the world, in mm.
declared_widths <- function() {
  first <- tv_param("fwhm_mm")
  if (first == 0) {
    tv_fail(
      "Falta a largura da resposta do PET (FWHM, em mm), e dela depende toda a correção. Ela está no protocolo da reconstrução, ou ",
      "se mede com um fantoma."
    )
  }
  others <- c(tv_param("fwhm_y_mm"), tv_param("fwhm_z_mm"))
  c(first, ifelse(others == 0, first, others))
}

read_pet <- function() {
  frame <- tv_param("quadro")
  pet <- if (frame == 0) tv_read_pet(tv_file()) else tv_read_nifti(tv_file(), volume = frame)
  if (!any(is.finite(pet$data) & pet$data != 0)) {
    tv_fail("“", basename(pet$path), "” não tem nenhum valor. Confira se é o volume PET.")
  }
  pet
}

# The segmentation as the correction needs it: "place" holds for each voxel the row of its region in "table", and for the
# background the row after the last, or NA when it doesn't count. "known" are the voxels with a value whose region counts.
read_regions <- function(pet) {
  tv_same_grid(list(pet, tv_read_nifti(tv_file(2), data = FALSE)))
  atlas <- tv_read_atlas(tv_file(2), pet)
  if (!any(atlas$map > 0)) tv_fail("“", basename(tv_file(2)), "” não tem nenhuma região: só zeros. Escolha a segmentação.")
  finite <- is.finite(pet$data)
  all <- tv_region_table(atlas$map, pet, atlas$names)
  seen <- tabulate(match(atlas$map[finite], all$Número), nrow(all))
  kept <- seen >= tv_param("min_voxels")
  if (!any(kept)) {
    tv_fail(
      "Nenhuma região da segmentação tem ", tv_param("min_voxels"), " voxels com valor no PET. Confira se os dois arquivos são do ",
      "mesmo exame, ou baixe “Menor região”."
    )
  }
  table <- all[kept, ]
  place <- array(match(atlas$map, table$Número), pet$dim)
  outside <- is.na(place)
  background <- tv_param("incluir_fundo") && sum(outside & finite) >= tv_param("min_voxels")
  if (background) place[outside] <- nrow(table) + 1L
  if (!tv_param("incluir_fundo") && any(outside)) {
    tv_warn(
      tv_number(100 * mean(outside)), " % do volume não tem região e contou como sem captação. Se há captação ali, ligue “Incluir o ",
      "fundo”."
    )
  }
  ends <- c(place[c(1, pet$dim[1]), , ], place[, c(1, pet$dim[2]), ], place[, , c(1, pet$dim[3])])
  cut <- table$Região[seq_len(nrow(table)) %in% ends]
  if (length(cut)) {
    tv_warn(
      "Regiões que chegam ao fim do campo de visão: ", tv_listed(cut), ". Ali o cálculo supõe que só há fundo mais além. Se a cabeça ",
      "continua, os valores corrigidos delas não valem."
    )
  }
  known <- finite & !is.na(place)
  list(
    table = table, place = place, known = known, background = background, merged = all[!kept, ],
    voxels = tabulate(place[known], nrow(table) + background)
  )
}

# The row of a region that a parameter names; NULL when it names none.
row_of <- function(parameter, regions) {
  label <- tv_param(parameter)
  if (label == 0) return(NULL)
  row <- match(label, regions$table$Número)
  if (!is.na(row)) return(row)
  if (label %in% regions$merged$Número) {
    tv_fail("A região ", label, " tem menos de ", tv_param("min_voxels"), " voxels no PET. Escolha outra, ou baixe “Menor região”.")
  }
  tv_fail("A segmentação não tem a região ", label, ". Ela tem: ", tv_listed(regions$table$Número), ".")
}

# What each region (a row) shows of the uptake of each (a column): the mean, over its voxels, of the other's blurred mask.
transfer_matrix <- function(regions, widths) {
  count <- nrow(regions$table)
  inside <- which(regions$place <= count)
  members <- split(inside, regions$place[inside])
  rows <- length(regions$voxels)
  place <- replace(regions$place, !regions$known, rows + 1L)
  shares <- vapply(members, function(voxels) {
    seen <- blurred(voxels, 1, dim(place), widths)
    sums <- rowsum(as.vector(seen$values), as.vector(place[seen$x, seen$y, seen$z]))
    replace(numeric(rows + 1), as.integer(rownames(sums)), sums)[seq_len(rows)] / regions$voxels
  }, numeric(rows))
  # The background goes on where the volume ends.
  unname(if (regions$background) cbind(shares, 1 - rowSums(shares)) else as.matrix(shares))
}

# Values at some voxels (places along an array of "size") of an else empty world, as the scanner sees them. Beyond the box
# "x", "y", "z" nothing is seen of them.
blurred <- function(voxels, values, size, widths) {
  at <- arrayInd(voxels, size)
  margin <- ceiling(4 * widths)
  low <- apply(at, 2, min) - margin
  high <- apply(at, 2, max) + margin
  box <- array(0, high - low + 1)
  box[sweep(at, 2, low - 1)] <- values
  box <- tv_smooth_voxels(box, widths)
  seen <- stats::setNames(Map(seq, pmax(low, 1), pmin(high, size)), c("x", "y", "z"))
  c(seen, list(values = box[seen$x - low[1] + 1, seen$y - low[2] + 1, seen$z - low[3] + 1, drop = FALSE]))
}

# Müller-Gärtner: the PET without what the other regions spill, by the share of grey matter. NA where that is too small.
correct_voxels <- function(pet, regions, corrected, grey, widths) {
  around <- if (regions$background) corrected[length(corrected)] else 0
  # Everything is told as the difference from the background, which has no end.
  inside <- which(regions$place <= nrow(regions$table))
  others <- blurred(inside, replace(corrected, grey, 0)[regions$place[inside]] - around, pet$dim, widths)
  own <- blurred(which(regions$place == grey), 1, pet$dim, widths)
  spilled <- array(around, pet$dim)
  spilled[others$x, others$y, others$z] <- around + others$values
  share <- array(0, pet$dim)
  share[own$x, own$y, own$z] <- own$values
  map <- (pet$data - spilled) / share
  replace(map, share < tv_param("limiar_mg") | !is.finite(pet$data), NA)
}

unit_of <- function(pet) {
  told <- tv_sidecar(pet$path)$Units
  if (is.character(told)) told else "unidades do volume"
}

compare <- function(regions, pet, observed, corrected, reference) {
  rows <- seq_along(observed)
  named <- rbind(
    regions$table[c("Região", "Número")], if (regions$background) data.frame(Região = "Fundo", Número = 0)
  )
  table <- data.frame(
    named, `Sem correção` = observed, `Com GTM` = corrected, `Mudança (%)` = 100 * (corrected / observed - 1),
    check.names = FALSE, row.names = NULL
  )
  if (!is.null(reference)) {
    table$`Razão sem correção` <- observed / observed[reference]
    table$`Razão com GTM` <- corrected / corrected[reference]
  }
  table$Voxels <- regions$voxels
  table$`Volume (mL)` <- regions$voxels * prod(pet$spacing) / 1000
  # A background without uptake comes out a little above or below 0.
  negative <- corrected < -0.01 * max(observed)
  if (any(negative)) {
    tv_warn(
      "A correção deu captação negativa em ", tv_listed(table$Região[negative]), ". Isso não existe: a largura declarada é maior que ",
      "a real, a segmentação está desalinhada, ou a captação não é uniforme nas regiões."
    )
  }
  table
}

# "own" are the values of the Müller-Gärtner map in grey matter, when there is one.
report <- function(table, grey, own, condition, unit) {
  most <- if (is.null(grey)) which.max(abs(table$`Com GTM` - table$`Sem correção`)) else grey
  before <- table$`Sem correção`[most]
  after <- table$`Com GTM`[most]
  name <- table$Região[most]
  if (is.null(grey)) {
    tv_metric("Região que mais mudou, com GTM", after, unit, name)
    tv_metric("A mesma região, sem correção", before, unit)
  } else {
    tv_metric("Substância cinzenta, com GTM", after, unit)
    tv_metric("Substância cinzenta, sem correção", before, unit)
  }
  found <- own[is.finite(own)]
  if (length(found)) tv_metric("Substância cinzenta, com Müller-Gärtner", mean(found), unit, "média dos voxels da região")
  tv_metric("Número de condição", condition)
  tv_metric("Regiões", sum(table$Número > 0))
  tv_text("Resultado", paste0(
    "Em ", name, if (is.null(grey)) ", a região que mais mudou", ", a captação média passa de ", tv_number(before), " para ",
    tv_number(after), " ", unit, " com o GTM",
    if (length(found)) {
      paste0(
        ", e para ", tv_number(mean(found)), " com Müller-Gärtner, que alcança ", tv_number(100 * length(found) / length(own)),
        " % dos voxels da região"
      )
    },
    ". Ao corrigir, um erro relativo das médias medidas cresce no máximo ", tv_number(condition), " vezes (número de condição)."
  ))
}

record <- function(fwhm, widths, condition, regions, pet) {
  row <- function(name, value, unit = "", source = "") {
    data.frame(Grandeza = name, Valor = if (is.character(value)) value else tv_number(value, 4), Unidade = unit, Origem = source)
  }
  repeated <- c(FALSE, c(tv_param("fwhm_y_mm"), tv_param("fwhm_z_mm")) == 0)
  merged <- regions$merged
  rbind(
    row(
      paste("Largura da resposta (FWHM),", c("x", "y", "z")), tv_number(fwhm, 4), "mm",
      ifelse(repeated, "repete a de x", "declarada")
    ),
    row(
      "Desvio-padrão em cada eixo do volume", paste(tv_number(widths, 4), collapse = "; "), "voxels",
      "FWHM / 2,3548 / tamanho do voxel"
    ),
    row("Número de condição da matriz GTM", condition),
    row("Fundo", if (regions$background) "uma região, que continua fora do campo de visão" else "conta como sem captação"),
    row(
      "Regiões passadas ao fundo", if (nrow(merged)) tv_listed(merged$Região, 300) else "nenhuma", "",
      paste("menos de", tv_param("min_voxels"), "voxels")
    ),
    row("Voxels sem valor no PET", as.character(sum(!is.finite(pet$data))), "voxels", "ficaram fora das médias"),
    if (tv_param("quadro") > 0) row("Quadro da série", as.character(tv_param("quadro")), "", "parâmetro"),
    row("Menor parte de substância cinzenta", tv_param("limiar_mg"), "", "Müller-Gärtner")
  )
}

tv_run(analysis())
