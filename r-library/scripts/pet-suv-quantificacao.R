#' id: pet-suv-quantificacao
#' title: Quantificação PET: SUV e SUVR
#' summary: Converte um volume PET em SUV, com correção do decaimento, e calcula o SUVR contra uma
#'   região de referência, por voxel e por região do atlas.
#' description: SUV = concentração de atividade × peso / dose no momento da aquisição, e essa dose é a injetada × 2^(−minutos / meia-vida). SUVR é o SUV dividido pela média da região de referência.
#' A unidade do volume vem do campo Units do arquivo JSON ao lado dele: Bq/mL ou kBq/mL. Um atlas em outra grade é levado à do PET; ele precisa estar alinhado com o PET.
#' Quando ao lado do atlas há uma tabela .tsv de mesmo nome, com as colunas index e name, as regiões aparecem com seus nomes.
#' category: imagem
#' inputs: nifti | 1 | 2 | O volume PET e, se houver, a máscara ou o atlas das regiões
#' param: dose_mbq | Dose injetada (MBq) | number | 0 | min=0, help=Atividade administrada no
#'   momento da injeção. 370 MBq são 10 mCi. Com 0 não há cálculo.
#' param: peso_kg | Peso (kg) | number | 0 | min=0, max=700, help=Peso do corpo no dia do exame.
#'   Ele entra no SUV: um peso errado muda todos os valores.
#' param: minutos_pos_injecao | Minutos entre a injeção e a aquisição | number |  | min=0, help=Não
#'   tem valor padrão. Corrige o decaimento da dose. Escreva 0 quando a reconstrução já corrigiu o
#'   decaimento até a hora da injeção; senão ele seria corrigido duas vezes.
#' param: meia_vida_min | Meia-vida do traçador (min) | number | 0 | min=0, help=F-18: 109,8; C-11:
#'   20,4; N-13: 9,97; O-15: 2,04; Ga-68: 67,7. Não é preciso quando os minutos são 0.
#' param: ja_e_suv | A imagem já está em SUV | boolean | false | help=Peso, dose e decaimento são
#'   então ignorados, e só o SUVR é calculado.
#' param: regiao_referencia | Região de referência | integer | 0 | min=0, help=Número da região do
#'   atlas que vale 1 no SUVR, como o cerebelo. Com 0, a referência é automática: a média dos
#'   voxels entre os percentis 25 e 75 da própria imagem, sem o fundo. Ela muda com o campo de
#'   visão e com a doença; em estudos, dê uma região.
#' param: top_n | Regiões no gráfico | integer | 20 | min=1, max=200, help=Quantas regiões o
#'   gráfico mostra, a partir do maior SUVR. A tabela traz todas.
#' tags: pet, suv, suvr, captação
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  sidecar <- tv_sidecar(tv_file())
  dose <- if (!tv_param("ja_e_suv")) dose_at_acquisition(sidecar)
  volume <- tv_read_pet(tv_file())
  atlas <- if (length(tv_files()) > 1) read_regions(volume)
  tissue <- tissue_of(volume)

  tv_progress(40, "Calculando")
  scale <- scale_to_suv(sidecar, dose, stats::median(volume$data[tissue]))
  volume$data <- volume$data * scale$factor
  reference <- reference_of(volume, atlas, tissue)
  regions <- if (!is.null(atlas)) measure_regions(volume, atlas, reference$suv)

  report(volume$data[tissue], regions, reference)
  tv_progress(70, "Desenhando")
  tv_plot("Mapa do SUVR em cortes axiais", height = 6, {
    tv_draw_amounts(volume, ifelse(tissue, volume$data / reference$suv, NA))
  })
  if (!is.null(regions)) {
    shown <- utils::head(regions[order(-regions$SUVR), ], tv_param("top_n"))
    tv_plot_rows("SUVR por região", shown$SUVR, "os maiores SUVR", function(i) {
      tv_draw_intervals(shown$Região[i], shown$SUVR[i], 0, shown$SUVR[i], "SUVR", reference = 1)
    })
    tv_table("SUV e SUVR por região", regions)
  }
  tv_table("Registro do cálculo", record(dose, scale, reference))
  save <- function(title, data, unit) {
    tv_save_nifti(title, data, tv_derived_name(volume$path, tolower(unit)), volume, type = "float32", unit = unit)
  }
  if (!is.null(dose)) save("Mapa do SUV", volume$data, "SUV")
  save("Mapa do SUVR", volume$data / reference$suv, "SUVR")
}

# What was given, and how much of it was left when the image shows it.
dose_at_acquisition <- function(sidecar) {
  told <- minutes_told(sidecar)
  minutes <- tv_param("minutos_pos_injecao")
  half_life <- tv_param("meia_vida_min")
  given <- function(name) isTRUE(tv_param(name) > 0)
  missing <- c(
    if (!given("dose_mbq")) "a dose injetada", if (!given("peso_kg")) "o peso",
    if (is.null(minutes)) {
      paste0("os minutos entre a injeção e a aquisição", if (!is.null(told)) paste0(" (o sidecar indica ", tv_number(told), ")"))
    },
    if (!isTRUE(minutes == 0) && !given("meia_vida_min")) "a meia-vida do traçador"
  )
  if (length(missing)) {
    tv_fail(
      "Para calcular o SUV falta dizer: ", tv_enumeration(missing), ". Preencha os parâmetros ou, se a imagem já está em SUV, ",
      "marque essa opção."
    )
  }
  # Within a hundredth of the dose, or half a minute, both say the same.
  if (!is.null(told) && abs(minutes - told) > if (given("meia_vida_min")) half_life / 70 else 0.5) {
    tv_warn(
      "Você declarou ", tv_number(minutes), " minutos entre a injeção e a aquisição, e o sidecar indica ", tv_number(told),
      ": é a essa hora que os valores da imagem se referem. Um número errado muda todos os SUV."
    )
  }
  left <- if (minutes == 0) 1 else 2^(-minutes / half_life)
  list(minutes = minutes, half_life = half_life, left = left, mbq = tv_param("dose_mbq") * left, kg = tv_param("peso_kg"))
}

# How long after the injection the activity was as the image shows it.
minutes_told <- function(sidecar) {
  corrected <- !isFALSE(sidecar$ImageDecayCorrected)
  shown <- tv_sidecar_numbers(sidecar, if (corrected) "ImageDecayCorrectionTime" else "ScanStart")
  injection <- tv_sidecar_numbers(sidecar, "InjectionStart")
  if (!is.null(shown) && !is.null(injection)) (shown[1] - injection[1]) / 60
}

read_regions <- function(volume) {
  atlas <- tv_read_atlas(tv_file(2), volume)
  if (!any(atlas$map > 0)) {
    tv_fail("O atlas não tem nenhuma região onde está o PET. Confira se os dois são do mesmo exame e estão alinhados.")
  }
  if (atlas$moved) tv_warn("O atlas estava em outra grade e foi trazido para a do PET. Confira se os dois estão alinhados.")
  atlas
}

tissue_of <- function(volume) {
  known <- is.finite(volume$data) & volume$data > 0
  if (!any(known)) tv_fail("“", basename(volume$path), "” não tem nenhum valor acima de 0. Confira se é o volume PET.")
  known & volume$data > tv_background_limit(volume$data[known])
}

# By what the volume's values become SUV. "middle" is the tissue's median as it stands in the file.
scale_to_suv <- function(sidecar, dose, middle) {
  told <- sidecar$Units
  unit <- gsub("[^a-z0-9]", "", tolower(told))
  becquerels <- c(bqml = 1, bqcc = 1, kbqml = 1000, kbqcc = 1000)
  is_suv <- isTRUE(unit %in% c("suv", "suvbw", "gml"))
  if (is.null(dose)) {
    if (length(unit) && !is_suv) {
      tv_warn("Você disse que a imagem já está em SUV, e o sidecar diz ", told, ". O SUVR vale de qualquer modo; o SUV, não.")
    }
    return(list(factor = 1, unit = "SUV", source = "declarado"))
  }
  if (is_suv) tv_fail("Segundo o sidecar, a imagem já está em SUV (", told, "). Marque “A imagem já está em SUV”.")
  if (length(unit) && !unit %in% names(becquerels)) {
    tv_fail("O sidecar diz que a unidade da imagem é “", told, "”. O SUV se calcula de Bq/mL ou kBq/mL: converta a imagem antes.")
  }
  # Grams of the body for each becquerel.
  factor <- dose$kg * 1000 / (dose$mbq * 1e6) * if (length(unit)) becquerels[[unit]] else 1
  if (length(unit) == 0) {
    tv_warn(
      "Nada diz a unidade da imagem, e o cálculo a tomou por Bq/mL. O SUV mediano do tecido ficou em ", tv_number(middle * factor),
      "; perto de 1 é o comum. Se estiver mil vezes baixo, a imagem está em kBq/mL: ponha ao lado dela um arquivo JSON de mesmo ",
      "nome com {\"Units\": \"kBq/mL\"}."
    )
  }
  list(
    factor = factor, unit = if (length(unit)) told else "Bq/mL", source = if (length(unit)) "sidecar, Units" else "suposta: nada a declara"
  )
}

reference_of <- function(volume, atlas, tissue) {
  label <- tv_param("regiao_referencia")
  if (label == 0) {
    values <- volume$data[tissue]
    ends <- stats::quantile(values, c(0.25, 0.75), names = FALSE)
    return(list(suv = mean(values[values >= ends[1] & values <= ends[2]]), name = "automática, percentis 25 a 75 do tecido"))
  }
  if (is.null(atlas)) tv_fail("A região de referência ", label, " precisa de um atlas. Escolha-o como segundo arquivo, depois do PET.")
  values <- volume$data[which(atlas$map == label)]
  if (length(values) == 0) {
    tv_fail("O atlas não tem a região ", label, ". Ele tem: ", tv_listed(sort(unique(atlas$map[atlas$map > 0]))), ".")
  }
  suv <- mean(values[is.finite(values)])
  if (!isTRUE(suv > 0)) tv_fail("A região de referência ", label, " não tem captação. Escolha outra.")
  # Where a volume was moved or cut, 0 stands for what nobody measured.
  known <- sum(is.finite(values) & values != 0) / max(length(values), voxels_in_atlas(label, volume))
  if (known < 0.5) {
    tv_fail(
      "O PET só tem valor em ", tv_number(100 * known, 2), " % da região de referência ", label, ", e a média desse resto não serve de ",
      "referência. Confira se o atlas está alinhado com o PET, ou escolha uma região que o campo de visão cubra."
    )
  }
  name <- atlas$names[as.character(label)]
  list(suv = suv, name = if (length(name) && !is.na(name)) unname(name) else paste("região", label))
}

# How many of the PET's voxels a region would fill if the field of view covered all of it.
voxels_in_atlas <- function(label, volume) {
  atlas <- tv_read_nifti(tv_file(2))
  sum(round(atlas$data) == label, na.rm = TRUE) * prod(atlas$spacing) / prod(volume$spacing)
}

measure_regions <- function(volume, atlas, reference) {
  regions <- tv_region_table(atlas$map, volume, atlas$names)
  inside <- which(atlas$map > 0 & is.finite(volume$data))
  values <- split(volume$data[inside], factor(atlas$map[inside], regions$Número))
  measured <- function(f) vapply(values, function(some) if (length(some)) f(some) else NA_real_, 0, USE.NAMES = FALSE)
  mean <- measured(base::mean)
  if (anyNA(mean)) tv_warn("Regiões sem nenhum valor no PET: ", tv_listed(regions$Região[is.na(mean)]), ".")
  data.frame(
    regions[c("Região", "Número")], SUVR = mean / reference, `SUV médio` = mean, `SUV máximo` = measured(max),
    `SUV, desvio-padrão` = measured(stats::sd), Voxels = lengths(values, use.names = FALSE),
    `Volume (mL)` = lengths(values, use.names = FALSE) * prod(volume$spacing) / 1000, check.names = FALSE
  )
}

report <- function(tissue, regions, reference) {
  highest <- if (!is.null(regions)) regions[which.max(regions$SUVR), ]
  if (!is.null(highest)) tv_metric("Maior SUVR entre as regiões", highest$SUVR, NULL, highest$Região)
  tv_metric("SUV mediano do tecido", stats::median(tissue))
  tv_metric("SUV máximo", max(tissue))
  tv_metric("SUV da referência", reference$suv, NULL, reference$name)
  if (!is.null(regions)) tv_metric("Regiões", nrow(regions))
  tv_text("Resultado", paste0(
    "A referência do SUVR (", reference$name, ") tem SUV ", tv_number(reference$suv), ". ",
    if (!is.null(highest)) {
      paste0("A região de maior captação é ", highest$Região, ", com SUV médio ", tv_number(highest$`SUV médio`), " e SUVR ", tv_number(highest$SUVR), ". ")
    },
    "O tecido tem SUV mediano ", tv_number(stats::median(tissue)), " e máximo ", tv_number(max(tissue)), "."
  ))
}

record <- function(dose, scale, reference) {
  row <- function(name, value, unit, source) {
    data.frame(Grandeza = name, Valor = if (is.character(value)) value else tv_number(value, 6), Unidade = unit, Origem = source)
  }
  rbind(
    if (!is.null(dose)) {
      rbind(
        row("Dose injetada", tv_param("dose_mbq"), "MBq", "parâmetro"), row("Peso", dose$kg, "kg", "parâmetro"),
        row("Minutos entre a injeção e a aquisição", dose$minutes, "min", "parâmetro"),
        if (dose$minutes > 0) row("Meia-vida do traçador", dose$half_life, "min", "parâmetro"),
        row("Dose na aquisição", dose$mbq, "MBq", "dose × 2^(−minutos / meia-vida)"),
        row("SUV", "concentração × peso / dose na aquisição", "g/mL", "")
      )
    },
    row("Unidade da imagem", scale$unit, "", scale$source), row("Referência do SUVR", reference$name, "", "parâmetro"),
    row("SUV da referência", reference$suv, "g/mL", "média da região")
  )
}

tv_run(analysis())
