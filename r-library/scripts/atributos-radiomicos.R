#' id: atributos-radiomicos
#' title: Atributos radiômicos conforme a IBSI
#' summary: Extrai de um volume, ou de uma região dele, atributos de radiômica, de intensidade e de
#'   textura (como os do GLCM), pelas definições da IBSI, numa tabela longa, com a discretização
#'   escrita no resultado e a conferência com 122 valores publicados.
#' description: Atributos de textura dependem de como a intensidade é dividida em níveis e do tamanho dos voxels, mais que de qualquer outra escolha. Compare só exames extraídos com os mesmos parâmetros, e publique a tabela de parâmetros junto com os números.
#' Em cada execução o cartão passa o fantoma digital da IBSI pelo mesmo código e mostra, atributo por atributo, se os valores publicados saem iguais.
#' category: imagem
#' inputs: nifti | 1 | 2 | O volume e, se houver, a máscara da região
#' param: reamostragem | Reamostragem | select | nenhuma | options=isotropica:Voxels cúbicos, nenhuma:Nenhuma,
#'   a grade do arquivo, help=Voxels cúbicos fazem a textura contar igual em todas as direções; é o
#'   indicado quando os cortes são grossos ou variam entre exames. Para essa opção não há valores
#'   publicados com que conferir.
#' param: voxel_alvo | Aresta do voxel cúbico (mm) | number | 1 | min=0.1, max=20, step=0.1,
#'   help=Só para a reamostragem em voxels cúbicos.
#' param: interpolacao | Interpolação | select | trilinear | options=trilinear:Trilinear
#'   (recomendada), vizinho:Vizinho mais próximo, help=Como se calculam as intensidades nos voxels
#'   cúbicos. A máscara é sempre interpolada de forma trilinear e cortada em 0,5.
#' param: discretizacao | Discretização | select | fbn | options=fbn:Número fixo de níveis, fbs:Largura
#'   fixa dos níveis, nenhuma:Nenhuma, a imagem já traz os níveis, help=A escolha que mais muda a
#'   textura. Um número fixo de níveis serve para intensidades sem unidade, como as da ressonância;
#'   uma largura fixa, para as calibradas, como SUV e unidades Hounsfield. Sem discretização, a
#'   imagem já tem de trazer os níveis.
#' param: n_niveis | Número de níveis | integer | 32 | min=2, max=256, help=Do número fixo de
#'   níveis e do GLCM 2-D. De 16 a 64 é o usual.
#' param: largura_bin | Largura dos níveis | number | 25 | min=0.000001, help=Na unidade da imagem,
#'   por exemplo 25 HU ou 0,5 SUV. Só para a largura fixa.
#' param: minimo_fbs | Início do primeiro nível | number |  | help=Dê o mesmo valor a toda a
#'   coorte, por exemplo −1000 HU ou 0 SUV. Vazio usa o mínimo da própria região, e os atributos
#'   passam a depender do exame. Só para a largura fixa.
#' param: familias_ibsi | Famílias de textura 3-D | boolean | true | help=Calcula GLCM, GLRLM,
#'   GLSZM e NGTDM em três dimensões, pelas definições da IBSI.
#' param: teto_voxels_textura | Teto da textura 3-D (voxels) | integer | 2000000 | min=1000,
#'   help=Numa região maior que isso as famílias 3-D são puladas, com um aviso: o tempo cresce com
#'   o tamanho.
#' param: n_cortes_textura | Cortes do GLCM 2-D | integer | 5 | min=1, max=200, help=Quantos cortes
#'   axiais, em volta do centro da região, entram no GLCM 2-D. Os atributos são a média deles. As
#'   famílias 3-D não mudam.
#' param: distancia | Distância no GLCM 2-D (voxels) | integer | 1 | min=1, max=20, help=Entre cada
#'   voxel e o vizinho com que é comparado nos cortes axiais. As famílias 3-D da IBSI usam sempre
#'   1.
#' param: percentil_corte | Corte das caudas (%) | number | 1 | min=0, max=20, step=0.5, help=Antes
#'   do GLCM 2-D, as intensidades abaixo deste percentil e acima do oposto são trazidas até ele.
#'   Com 0, nada é cortado. A discretização da IBSI não corta.
#' param: verificacao_ibsi | Conferir com a IBSI | boolean | true | help=Passa o fantoma digital da
#'   IBSI pelo mesmo código e compara, um a um, os 122 valores publicados. Leva menos de um
#'   segundo.
#' tags: radiômica, textura, IBSI, volume, máscara, lesão
#' estimatedTime: alguns segundos
#' references: Zwanenburg A, Vallières M, Abdalah MA, et al. The Image Biomarker Standardization Initiative: standardized quantitative radiomics for high-throughput image-based phenotyping. Radiology. 2020;295(2):328-338.
#' references: Image Biomarker Standardisation Initiative. Reference manual. arXiv:1612.07003.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  region <- region_of()
  values <- region$volume$data[region$mask]
  tv_progress(20, "Discretizando")
  found <- discretise(values)
  levels <- replace(array(0L, dim(region$mask)), region$mask, found$levels)

  tv_progress(30, "Calculando os atributos")
  volume <- length(values) * prod(region$volume$spacing)
  features <- rbind(
    first_order(values, volume), if (wants_texture(length(values))) tv_texture_features(levels),
    texture_of_slices(region, values)
  )
  tv_progress(65, "Conferindo com a IBSI")
  checked <- if (tv_param("verificacao_ibsi")) check_phantom()

  report(features, values, volume, checked)
  tv_table(
    "Parâmetros da extração", settings(region, values, found),
    "O que muda os números. Publique esta tabela junto com eles."
  )
  tv_table(
    "Atributos radiômicos", in_words(features), "Intensidade e volume vêm dos valores sem discretização."
  )
  if (!is.null(checked)) tv_table(
    "Conferência com o fantoma da IBSI", in_words(checked),
    "Publicado: três algarismos significativos, do manual de referência."
  )

  tv_progress(85, "Desenhando")
  tv_plot("Intensidades da região", tv_draw_histogram(values, "Intensidade", ylab = "Voxels"))
  tv_plot("Região em cortes axiais", draw_region(region), height = 5)
}

# --- The region ---

# The volume and its mask, with axes that run to the right, the front and the top, resampled when asked for.
region_of <- function() {
  volume <- tv_to_ras(tv_read_volume(tv_file()))
  if (length(tv_files()) > 1) {
    mask <- tv_read_mask(tv_file(2))
    if (length(mask$labels) > 1) {
      tv_warn(
        "A máscara tem ", length(mask$labels), " rótulos, e contam todos como uma só região. Para uma delas, ",
        "separe-a antes na “Calculadora de volumes”."
      )
    }
    mask <- tv_to_ras(mask)
    tv_same_grid(list(volume, mask))
  } else {
    tv_warn("Sem máscara, a região é todo voxel diferente de zero. Uma máscara da lesão ou do órgão diz mais.")
    mask <- replace(volume, "data", list(volume$data != 0 & is.finite(volume$data)))
  }
  if (tv_param("reamostragem") == "isotropica") {
    grid <- tv_grid(volume, tv_param("voxel_alvo"))
    if (prod(grid$dim) > 3e8) {
      tv_fail(
        "Com voxels de ", tv_number(tv_param("voxel_alvo")), " mm o volume teria ",
        tv_number(prod(grid$dim) / 1e6), " milhões deles, demais para a memória. Escolha uma aresta maior ou ",
        "recorte o volume."
      )
    }
    mask <- tv_resample(replace(mask, "data", list(mask$data + 0)), grid)
    mask$data <- mask$data >= 0.5
    volume <- tv_resample(volume, grid, method = tv_param("interpolacao"))
  } else if (max(volume$spacing) > 1.05 * min(volume$spacing)) {
    tv_warn(
      "Os voxels não são cúbicos (", paste(tv_number(volume$spacing), collapse = " × "), " mm): a textura ",
      "conta mais longe numa direção que em outra. Para comparar exames de grades diferentes, reamostre em ",
      "voxels cúbicos."
    )
  }
  inside <- mask$data & is.finite(volume$data)
  if (sum(inside) < sum(mask$data)) {
    tv_warn(sum(mask$data) - sum(inside), " voxels da região não têm um número (NaN ou infinito) e ficam fora.")
  }
  if (sum(inside) < 10) {
    tv_fail(
      "A região tem só ", sum(inside), " voxels, pouco para atributos. Confira a máscara e a ordem dos ",
      "arquivos: primeiro o volume, depois a máscara."
    )
  }
  if (diff(range(volume$data[inside])) == 0) {
    tv_fail("Todos os voxels da região têm o mesmo valor: não há textura a medir. Confira os arquivos.")
  }
  list(volume = volume, mask = inside)
}

# --- The levels ---

MOST_LEVELS <- 1000

# Each value's grey level, from 1, and where the first level starts and how wide each is.
discretise <- function(values) {
  kind <- tv_param("discretizacao")
  if (kind == "fbn") {
    count <- tv_param("n_niveis")
    low <- min(values)
    range <- diff(range(values))
    # The highest value belongs to the last level, not to one of its own.
    levels <- pmin(floor(count * (values - low) / range) + 1, count)
    return(list(levels = levels, low = low, width = range / count))
  }
  if (kind == "nenhuma") {
    levels <- round(values)
    # Resampling leaves small rounding errors.
    if (max(abs(values - levels)) > 1e-6 || min(levels) < 1 || max(levels) > MOST_LEVELS) {
      tv_fail(
        "Sem discretização a região precisa trazer números inteiros de 1 a ", MOST_LEVELS, "; ela tem valores ",
        "de ", tv_number(min(values)), " a ", tv_number(max(values)), ", inteiros ou não. Escolha um número ",
        "ou uma largura fixa de níveis."
      )
    }
    return(list(levels = levels))
  }
  low <- tv_param("minimo_fbs")
  if (is.null(low)) {
    low <- min(values)
    tv_warn(
      "O primeiro nível começa no mínimo da própria região, ", tv_number(low), ", e os atributos dependem do ",
      "exame. Para comparar participantes, dê a todos o mesmo “Início do primeiro nível”."
    )
  }
  if (min(values) < low) {
    tv_fail(
      sum(values < low), " voxels da região ficam abaixo do início do primeiro nível, ", tv_number(low),
      ". O menor valor é ", tv_number(min(values)), ": comece dali ou de mais baixo."
    )
  }
  width <- tv_param("largura_bin")
  # 0.3 / 0.1 is a little less than 3.
  levels <- floor((values - low) / width + 1e-9) + 1
  if (max(levels) > MOST_LEVELS) {
    tv_fail(
      "Com níveis de largura ", tv_number(width), " seriam ", max(levels), ", demais para a textura. Escolha ",
      "uma largura maior."
    )
  }
  if (max(levels) == 1) {
    tv_fail("Toda a região cai num só nível de largura ", tv_number(width), ". Escolha uma largura menor.")
  }
  list(levels = levels, low = low, width = width)
}

# --- The features ---

first_order <- function(values, volume) {
  found <- tv_intensity_features(values)
  data.frame(
    family = rep(c("morph", "stat"), c(1, length(found))), code = c("YEKZ", names(found)), aggregation = "",
    value = c(volume, unname(found))
  )
}

wants_texture <- function(voxels) {
  if (!tv_param("familias_ibsi")) return(FALSE)
  if (voxels > tv_param("teto_voxels_textura")) {
    tv_warn(
      "A região tem ", voxels, " voxels, mais que o teto da textura 3-D: essas famílias foram puladas. ",
      "Aumente o teto ou reamostre em voxels maiores."
    )
    return(FALSE)
  }
  TRUE
}

# The mean features of a few axial slices, whose levels lie between two percentiles of the whole region.
texture_of_slices <- function(region, values) {
  cut <- tv_param("percentil_corte") / 100
  ends <- stats::quantile(values, c(cut, 1 - cut), names = FALSE)
  if (ends[1] == ends[2]) ends <- range(values)
  count <- tv_param("n_niveis")
  step <- tv_param("distancia")
  shifts <- list(c(step, 0, 0), c(0, step, 0), c(step, step, 0), c(step, -step, 0))
  found <- lapply(slices_around(region$mask, tv_param("n_cortes_textura")), function(place) {
    inside <- region$mask[, , place, drop = FALSE]
    share <- (region$volume$data[, , place, drop = FALSE][inside] - ends[1]) / diff(ends)
    levels <- replace(array(0L, dim(inside)), inside, pmin(floor(pmax(share, 0) * count) + 1, count))
    pairs <- Reduce(`+`, lapply(shifts, function(shift) tv_cooccurrences(levels, shift, count)))
    if (any(pairs > 0)) tv_cooccurrence_features(pairs)
  })
  found <- do.call(cbind, found)
  if (is.null(found)) return(NULL)
  data.frame(
    family = "glcm", code = rownames(found), aggregation = paste0("2D, média de ", ncol(found), " cortes"),
    value = rowMeans(found)
  )
}

# Up to n neighbouring slices around the middle of the region, of those that hold some of it.
slices_around <- function(mask, n) {
  filled <- colSums(mask, dims = 2)
  places <- which(filled > 0)
  middle <- sum(places * filled[places]) / sum(filled)
  sort(utils::head(places[order(abs(places - middle))], n))
}

# --- The check ---

# The phantom's features beside the published ones; NULL when the files are not there.
check_phantom <- function() {
  files <- file.path(Sys.getenv("TV_LIB_DIR"), "data", c("ibsi-phantom.csv", "ibsi-phantom-voxels.csv"))
  if (!all(file.exists(files))) return(NULL)
  published <- utils::read.csv(files[1], colClasses = c(code = "character", aggregation = "character"))
  voxels <- utils::read.csv(files[2])
  levels <- array(0L, c(max(voxels$x), max(voxels$y), max(voxels$z)))
  levels[as.matrix(voxels[c("x", "y", "z")])] <- voxels$value * voxels$inside
  values <- levels[levels > 0]
  # Its voxels have edges of 2 mm.
  found <- rbind(first_order(values, length(values) * 8), tv_texture_features(levels))
  key <- function(table) paste(table$family, table$code, table$aggregation)
  found <- found[match(key(published), key(found)), ]
  found$published <- published$value
  # Without a tolerance the value must agree in all three digits.
  digit <- 10^(floor(log10(abs(published$value))) - 2)
  allowed <- ifelse(is.na(published$tolerance), digit / 2, published$tolerance)
  found$agrees <- abs(found$value - published$value) <= allowed * (1 + 1e-9)
  found
}

# --- What is told ---

report <- function(features, values, volume, checked) {
  tv_metric("Volume da região", volume / 1000, "mL")
  tv_metric("Intensidade média", mean(values))
  if (!is.null(checked)) {
    tv_metric(
      "Valores da IBSI reproduzidos", sum(checked$agrees), description = paste("De", nrow(checked), "valores.")
    )
    if (!all(checked$agrees)) {
      tv_warn(
        sum(!checked$agrees), " valores do fantoma da IBSI não saem como publicados. Não use os atributos ",
        "marcados na tabela da conferência."
      )
    }
  }
  tv_metric("Atributos calculados", nrow(features))
  tv_text("Resultado", c(
    paste0(
      "Foram calculados ", nrow(features), " atributos de uma região de ", length(values), " voxels (",
      tv_number(volume / 1000), " mL)."
    ),
    if (!tv_param("familias_ibsi")) "As famílias de textura 3-D estavam desligadas e não foram calculadas.",
    if (!is.null(checked)) {
      paste0(
        "Conferência com a IBSI: ", sum(checked$agrees), " de ", nrow(checked), " valores publicados saem ",
        "iguais neste computador."
      )
    } else if (tv_param("verificacao_ibsi")) {
      "Conferência com a IBSI: não verificado aqui, porque faltam os arquivos de referência na instalação."
    } else {
      "Conferência com a IBSI: desligada."
    },
    if (tv_param("reamostragem") == "isotropica") {
      "Para volumes reamostrados em voxels cúbicos não há valores publicados com que conferir."
    }
  ))
}

settings <- function(region, values, found) {
  kind <- tv_param("discretizacao")
  cubic <- tv_param("reamostragem") == "isotropica"
  numbers <- function(x) paste(tv_number(x, 5), collapse = " × ")
  cut <- tv_param("percentil_corte")
  rows <- c(
    "Discretização" = c(
      fbn = "número fixo de níveis (IBSI K15C)", fbs = "largura fixa dos níveis (IBSI Q3RU)",
      nenhuma = "nenhuma"
    )[[kind]],
    "Níveis" = max(found$levels),
    "Largura dos níveis" = if (kind != "nenhuma") tv_number(found$width, 5),
    "Início do primeiro nível" = if (kind != "nenhuma") tv_number(found$low, 5),
    "Intensidades da região" = paste(tv_number(range(values), 5), collapse = " a "),
    "Reamostragem" = if (cubic) "voxels cúbicos" else "nenhuma",
    "Interpolação" = if (cubic) {
      c(trilinear = "trilinear", vizinho = "vizinho mais próximo")[[tv_param("interpolacao")]]
    },
    "Voxel (mm)" = numbers(region$volume$spacing),
    "Voxels da região" = length(values),
    "Textura 3-D" = if (tv_param("familias_ibsi")) "13 direções ou 26 vizinhos, distância 1" else "desligada",
    "GLCM 2-D" = paste0(
      tv_param("n_niveis"), " níveis, distância ", tv_param("distancia"), ", ",
      if (cut > 0) paste0("caudas cortadas em ", tv_number(cut), "%") else "caudas inteiras"
    )
  )
  data.frame(Parâmetro = names(rows), Valor = unname(rows))
}

# What lies around the region, in the slices that hold some of it.
draw_region <- function(region) {
  bounds <- tv_bounds(region$mask, ceiling(15 / region$volume$spacing))
  bounds[, 3] <- tv_bounds(region$mask)[, 3]
  part <- function(data) tv_crop(replace(region$volume, "data", list(data)), bounds)
  tv_draw_slices(
    part(region$volume$data), n = 8, overlay = part(region$mask + 0L)$data, outline = TRUE,
    colours = tv_palette(2)[2]
  )
}

# The features as people read them.
in_words <- function(features) {
  place <- stats::ave(seq_along(features$code), features$family, features$aggregation, FUN = seq_along)
  families <- c(
    morph = "Forma", stat = "Intensidade", glcm = "GLCM (coocorrência)", glrlm = "GLRLM (corridas)",
    glszm = "GLSZM (zonas)", ngtdm = "NGTDM (vizinhança)"
  )
  aggregation <- sub("3D, averaged", "3D, média das direções", features$aggregation)
  aggregation <- sub("3D, merged", "3D, direções reunidas", aggregation)
  table <- data.frame(
    Família = unname(families[features$family]),
    Atributo = mapply(function(family, i) NAMES[[family]][i], features$family, place),
    `Código IBSI` = features$code,
    Agregação = aggregation,
    Valor = features$value, check.names = FALSE
  )
  if (!is.null(features$published)) {
    names(table)[5] <- "Calculado"
    table$Publicado <- features$published
    table$Igual <- ifelse(features$agrees, "sim", "não")
  }
  table
}

emphases <- function(short, long, size, unit, share) {
  c(
    paste("Ênfase de", short), paste("Ênfase de", long), "Ênfase de níveis baixos", "Ênfase de níveis altos",
    paste("Ênfase de", short, "de nível baixo"), paste("Ênfase de", short, "de nível alto"),
    paste("Ênfase de", long, "de nível baixo"), paste("Ênfase de", long, "de nível alto"),
    "Não uniformidade dos níveis", "Não uniformidade dos níveis, normalizada", paste("Não uniformidade", size),
    paste0("Não uniformidade ", size, ", normalizada"), share, "Variância dos níveis", paste("Variância", size),
    paste("Entropia", unit)
  )
}

# In the order in which the features come.
NAMES <- list(
  morph = "Volume, por contagem de voxels (mm³)",
  stat = c(
    "Média", "Variância", "Assimetria", "Curtose (excesso)", "Mediana", "Mínimo", "Percentil 10",
    "Percentil 90", "Máximo", "Amplitude interquartil", "Amplitude", "Desvio absoluto médio",
    "Desvio absoluto médio robusto", "Desvio absoluto em torno da mediana", "Coeficiente de variação",
    "Coeficiente de dispersão dos quartis", "Energia", "Raiz da média dos quadrados"
  ),
  glcm = c(
    "Máximo conjunto", "Média conjunta", "Variância conjunta", "Entropia conjunta", "Média das diferenças",
    "Variância das diferenças", "Entropia das diferenças", "Média das somas", "Variância das somas",
    "Entropia das somas", "Segundo momento angular", "Contraste", "Dissimilaridade", "Diferença inversa",
    "Diferença inversa normalizada", "Momento da diferença inversa", "Momento da diferença inversa normalizado",
    "Variância inversa", "Correlação", "Autocorrelação", "Tendência de agrupamento",
    "Assimetria do agrupamento", "Proeminência do agrupamento", "Correlação de informação 1",
    "Correlação de informação 2"
  ),
  glrlm = emphases(
    "corridas curtas", "corridas longas", "do comprimento das corridas", "das corridas",
    "Percentual de corridas"
  ),
  glszm = emphases(
    "zonas pequenas", "zonas grandes", "do tamanho das zonas", "do tamanho das zonas", "Percentual de zonas"
  ),
  ngtdm = c("Aspereza", "Contraste", "Agitação", "Complexidade", "Força")
)

tv_run(analysis())
