#' id: dwi-preparo
#' title: Preparo da difusão: MP-PCA, anel de Gibbs e controle de qualidade
#' summary: Tira o ruído (denoising por MP-PCA) e as ondulações ao lado das bordas (Gibbs), mede o
#'   resíduo de cada volume, a perda de sinal de cada fatia e o movimento, e diz o que não
#'   corrigiu.
#' description: Este é o primeiro passo depois da conversão: o ruído só se deixa separar enquanto ninguém interpolou o volume. Depois de corrigir movimento, reamostrar ou suavizar, é tarde.
#' Movimento, correntes parasitas e distorções são medidos ou citados, não corrigidos. Volumes e fatias suspeitos ficam na série.
#' category: preparacao
#' inputs: nifti | 1 | 1 | Uma aquisição de difusão 4D, com os arquivos .bval e .bvec ao lado
#' param: denoising | Tirar o ruído (MP-PCA) | boolean | true | help=Separa o ruído do sinal pelas
#'   componentes principais de pequenas janelas. Desligado, o mapa do ruído e o resíduo de cada
#'   volume são calculados assim mesmo.
#' param: gibbs | Tirar o anel de Gibbs | boolean | true | help=Tira as ondulações ao lado de
#'   bordas fortes. Desligue em aquisições com Fourier parcial, em que o método não vale.
#' param: eixo_fatia | Eixo das fatias | select | z | options=x:Primeiro eixo, y:Segundo eixo, z:Terceiro
#'   eixo (o usual), help=Eixo do arquivo ao longo do qual as fatias foram adquiridas. O anel de
#'   Gibbs é tirado no plano dos outros dois.
#' param: raio_janela | Raio da janela (voxels) | integer | 2 | min=1, max=5, help=A janela do
#'   MP-PCA é um cubo de 2r + 1 voxels de lado: com raio 2, tem 125. Ela deve ter mais voxels do
#'   que a série tem volumes.
#' param: passo_janela | Passo da janela (voxels) | integer | 2 | min=1, max=11, help=Distância
#'   entre janelas vizinhas. 1 é o mais lento e o mais suave; um passo igual ao lado da janela é o
#'   mais rápido, sem sobreposição. Nenhum voxel fica de fora.
#' param: gibbs_deslocamentos | Deslocamentos por lado | integer | 20 | min=1, max=50, help=Quantos
#'   deslocamentos menores que um voxel são tentados para cada lado. Fonte: Kellner (2016).
#' param: limiar_z | Limiar dos valores atípicos (z) | number | 3.5 | min=1, max=20, step=0.1,
#'   help=Escore z modificado (mediana e desvio absoluto mediano) a partir do qual volumes e fatias
#'   são apontados. Eles são apontados, nunca retirados.
#' param: salvar | Gravar a série preparada | boolean | true | help=Grava o volume 4D na mesma
#'   grade, com uma cópia dos arquivos .bval e .bvec, que continuam valendo.
#' param: salvar_mapas | Gravar os mapas | boolean | true | help=Grava dois volumes: o
#'   desvio-padrão do ruído em cada voxel, em unidades do sinal, e quantas componentes as janelas
#'   guardaram.
#' param: arquivo_bval | Arquivo .bval | string |  | help=Caminho do arquivo com os valores de b. Vazio:
#'   o arquivo com o nome do volume e essa extensão, na mesma pasta.
#' param: arquivo_bvec | Arquivo .bvec | string |  | help=Caminho do arquivo com as direções dos
#'   gradientes, procurado do mesmo jeito quando vazio.
#' param: b0_max | Maior b que conta como b0 (s/mm²) | number | 50 | min=0, max=500, help=Volumes
#'   com b até este valor contam como sem difusão. Use 50 em protocolos clínicos e 0 quando o b0
#'   está gravado como exatamente zero.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do máximo robusto do b0 acima da qual um voxel entra nas estatísticas. Use 0,15 ou
#'   0,2 com muito ruído de fundo.
#' tags: difusão, dwi, ruído, gibbs, qualidade
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 120
#' references: Veraart J, Novikov DS, Christiaens D, Ades-aron B, Sijbers J, Fieremans E. Denoising of diffusion MRI using random matrix theory. NeuroImage. 2016;142:394-406.
#' references: Kellner E, Dhital B, Kiselev VG, Reisert M. Gibbs-ringing artifact removal based on local subvoxel-shifts. Magnetic Resonance in Medicine. 2016;76(5):1574-1581.
#' references: Iglewicz B, Hoaglin DC. How to detect and handle outliers. ASQC Quality Press; 1993.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(3, "Lendo")
  diffusion <- tv_read_diffusion(6, whole = TRUE)
  volume <- diffusion$volume
  table <- diffusion$table
  series <- volume$data
  volume["data"] <- list(NULL)
  series[!is.finite(series)] <- 0
  side <- 2 * tv_param("raio_janela") + 1
  if (prod(pmin(side, volume$dim)) < volume$volumes) {
    tv_warn(
      "A janela tem ", prod(pmin(side, volume$dim)), " voxels, menos que os ", volume$volumes, " volumes da ",
      "série: o ruído separa-se pior. Aumente o raio da janela."
    )
  }

  tv_progress(8, "Separando o ruído")
  clean <- tv_denoise(series, tv_param("raio_janela"), tv_param("passo_janela"), function(share) {
    tv_progress(8 + 32 * share)
  })
  signal <- stats::median(diffusion$b0[diffusion$inside])
  sigma <- stats::median(clean$sigma[diffusion$inside])
  noiseless <- sigma < signal / 1e4
  if (noiseless) {
    tv_warn(
      "A série quase não tem ruído, como se fosse simulada ou já limpa: ele conta como um décimo de milésimo do sinal."
    )
    sigma <- signal / 1e4
  }
  prepared <- if (tv_param("denoising")) clean$data else series
  if (tv_param("gibbs")) {
    tv_progress(40, "Tirando o anel de Gibbs")
    axis <- match(tv_param("eixo_fatia"), c("x", "y", "z"))
    prepared <- tv_remove_ringing(prepared, axis, tv_param("gibbs_deslocamentos"), function(share) {
      tv_progress(40 + 25 * share)
    })
  }

  tv_progress(65, "Medindo volumes, fatias e movimento")
  # The acquisition is judged as it came.
  expected <- expected_signals(diffusion)
  # The first shell with a tensor of its own: where the model is poor, its errors are alike too.
  own <- table$shell %in% which(tv_directions_of_shells(table) >= 15)[1]
  alike <- likeness_of_neighbours((diffusion$signals - expected)[, own, drop = FALSE], diffusion)
  if (alike > 0.3 && !noiseless) {
    tv_warn(
      "O ruído de voxels vizinhos é parecido (correlação de ", tv_number(alike, 2), "): a série parece já ",
      "interpolada ou suavizada, e parte do ruído ficou. Comece da série como saiu da conversão."
    )
  }
  residuals <- sqrt(colMeans((diffusion$signals - expected)^2)) / sigma
  volumes <- data.frame(b = table$b, residual = residuals, z = modified_z(residuals, table$shell))
  slices <- slices_of(diffusion, expected)
  motion <- tv_series_motion(series, volume, diffusion$inside, expected, table$shell, function(share) {
    tv_progress(65 + 15 * share)
  })
  if (length(diffusion$inside) < 3000) {
    tv_warn("A máscara tem só ", length(diffusion$inside), " voxels: o movimento medido é impreciso.")
  }
  odd <- volumes$z > tv_param("limiar_z")
  lost <- slices[slices$z < -tv_param("limiar_z"), ]

  tv_metric("Sinal sobre ruído do b0", signal / sigma, NULL, "Medianas na máscara, antes do preparo.")
  tv_metric("Fatias com perda de sinal", nrow(lost))
  tv_metric("Volumes atípicos", sum(odd))
  tv_metric("Maior movimento entre volumes", max(motion$step), "mm")
  tv_metric("Desvio-padrão do ruído", sigma, NULL, "Mediana na máscara, em unidades do sinal.")
  tv_text("Resultado", verdict(diffusion, prepared, signal, sigma, clean$kept, odd, lost, motion))

  tv_progress(82, "Gravando")
  name <- tv_derived_name(volume$path, "preparo")
  if (tv_param("salvar")) {
    tv_save_nifti("Série preparada", prepared, name, volume, type = "float32")
    titles <- c(bval = "Valores de b (.bval)", bvec = "Direções dos gradientes (.bvec)")
    for (kind in names(titles)) {
      copy <- file.path(tv_out_dir(), sub("\\.nii(\\.gz)?$", paste0(".", kind), name))
      tv_write_file(copy, readBin(table$files[[kind]], "raw", file.size(table$files[[kind]])))
      tv_save_file(titles[[kind]], copy)
    }
  }
  if (tv_param("salvar_mapas")) {
    maps <- list(`Ruído (desvio-padrão)` = clean$sigma, `Componentes guardadas` = clean$kept)
    for (i in 1:2) {
      file <- tv_derived_name(volume$path, c("ruido", "componentes")[i])
      tv_save_nifti(names(maps)[i], maps[[i]], file, volume, type = "float32")
    }
  }

  tv_progress(92, "Desenhando")
  last <- which.max(table$b)
  tv_plot(paste0("Antes, depois e o que saiu (volume ", last, ")"), height = 4, {
    draw_change(volume, series[, , , last], prepared[, , , last], sigma)
  })
  tv_plot("Movimento desde o volume anterior", draw_volumes(motion$step, FALSE, "Movimento (mm)"))
  tv_plot("Resíduo de cada volume", {
    draw_volumes(residuals, odd, "Resíduo (em desvios-padrão do ruído)")
  })
  tv_table("Volumes", volume_table(volumes, motion, odd), "Deslocamentos e giros são desde a posição média.")
  if (nrow(lost)) {
    lost <- lost[order(lost$z), ]
    tv_table("Perda de sinal por fatia", data.frame(
      Volume = lost$volume, Fatia = lost$slice, `Perda (%)` = -100 * lost$change, z = lost$z, check.names = FALSE
    ), "Volumes e fatias contam a partir de 1.")
  }
}

# What each volume would be without noise and faults: the mean of those without diffusion, and for the others
# what the tensor of their shell predicts, or that of all shells where one has few directions.
expected_signals <- function(diffusion) {
  table <- diffusion$table
  expected <- diffusion$signals
  few <- tv_directions_of_shells(table) < 15
  for (shell in c(0, seq_along(table$shells))) {
    own <- table$shell == shell
    if (shell == 0) {
      expected[, own] <- rowMeans(expected[, own & !diffusion$empty, drop = FALSE])
      next
    }
    used <- (own | table$shell == 0 | few[shell]) & !diffusion$empty
    fit <- tv_fit_tensor(diffusion$signals[, used], table$b[used], table$directions[used, ])
    expected[, own] <- tv_tensor_signals(fit, table$b[own], table$directions[own, , drop = FALSE])
  }
  expected
}

# How far values lie from the middle of their group, in the spread of that group or of all groups of its kind,
# whichever is larger: small groups spread little by chance.
modified_z <- function(values, group, kind = 1) {
  away <- values - stats::ave(values, group, FUN = stats::median)
  # The middle one itself says nothing of the spread.
  middle <- function(away) if (any(away > 0)) stats::median(away[away > 0]) else 0
  spread <- pmax(
    stats::ave(abs(away), group, FUN = middle), stats::ave(abs(away), rep_len(kind, length(away)), FUN = middle)
  )
  0.6745 * away / ifelse(spread > 0, spread, Inf)
}

# The signal of each slice of each volume beside what is expected there. Where the model errs in the same way in
# all volumes of a shell, that is no dropout.
slices_of <- function(diffusion, expected) {
  axis <- match(tv_param("eixo_fatia"), c("x", "y", "z"))
  slice <- arrayInd(diffusion$inside, diffusion$volume$dim)[, axis]
  voxels <- tabulate(slice)
  numbers <- which(voxels > 0)
  model <- rowsum(expected, slice)
  found <- data.frame(
    slice = rep(numbers, ncol(model)), volume = rep(seq_len(ncol(model)), each = nrow(model)),
    away = as.vector(rowsum(diffusion$signals, slice) - model), model = as.vector(model)
  )
  found <- found[voxels[found$slice] >= 20, ]
  shell <- diffusion$table$shell[found$volume]
  group <- paste(found$slice, shell)
  found$change <- (found$away - stats::ave(found$away, group, FUN = stats::median)) / found$model
  # The noise of a sum grows with the root of its size.
  found$z <- modified_z(found$away / sqrt(voxels[found$slice]), group, shell)
  found
}

# How alike the noise of neighbours is, a row of "noise" for each voxel inside: by itself not at all, but
# interpolation makes it so.
likeness_of_neighbours <- function(noise, diffusion) {
  size <- diffusion$volume$dim
  row <- array(0, size)
  row[diffusion$inside] <- seq_along(diffusion$inside)
  one <- row[-size[1], , ]
  other <- row[-1, , ]
  both <- one > 0 & other > 0
  if (sum(both) < 100 || ncol(noise) == 0) return(0)
  noise <- noise - rowMeans(noise)
  stats::cor(as.vector(noise[one[both], ]), as.vector(noise[other[both], ]))
}

# One slice three times, as slices of a flat volume. What went out is seen against grey.
draw_change <- function(volume, before, after, sigma) {
  in_ras <- function(data) tv_to_ras(replace(volume, "data", list(array(data, volume$dim))))
  turned <- in_ras(before)
  place <- which.max(colSums(turned$data, dims = 2))
  slice <- function(data) matrix(data[, , place], nrow(data))
  before <- slice(turned$data)
  after <- slice(in_ras(after)$data)
  window <- c(0, stats::quantile(before, 0.995, names = FALSE))
  out <- (before - after) / (8 * sigma) * window[2] + window[2] / 2
  turned$affine[1:3, 4] <- (turned$affine %*% c(0, 0, place - 1, 1))[1:3]
  turned$affine[1:3, 3] <- turned$affine[1:3, 3] * 1e-6
  turned$data <- array(c(before, after, out), c(dim(out), 3))
  tv_draw_slices(turned, places = 1:3, window = window)
}

draw_volumes <- function(values, odd, ylab) {
  tv_frame(c(1, length(values)), c(0, max(values) * 1.08), "Volume", ylab)
  colours <- tv_palette(5)[ifelse(odd, 5, 1)]
  graphics::segments(seq_along(values), 0, seq_along(values), values, col = colours, lwd = 2)
  graphics::points(values, pch = 16, cex = 0.7, col = colours)
  if (any(odd)) graphics::text(which(odd), values[odd], which(odd), pos = 3, cex = 0.7, xpd = NA)
}

volume_table <- function(volumes, motion, odd) {
  table <- data.frame(
    Volume = seq_len(nrow(volumes)), `b (s/mm²)` = volumes$b, `Resíduo (ruídos)` = volumes$residual,
    z = volumes$z, Atípico = ifelse(odd, "sim", ""), check.names = FALSE
  )
  axes <- c("x", "y", "z")
  names(motion) <- c(paste(axes, "(mm)"), paste("Giro", axes, "(°)"), "Desde o anterior (mm)")
  cbind(table, motion)
}

verdict <- function(diffusion, prepared, signal, sigma, kept, odd, lost, motion) {
  table <- diffusion$table
  top <- table$shell == length(table$shells)
  values <- matrix(prepared, ncol = length(top))[diffusion$inside, top]
  low <- mean(values < 3 * sigma)
  did <- c(if (tv_param("denoising")) "o ruído", if (tv_param("gibbs")) "as ondulações de Gibbs")
  numbers <- function(which) paste0(paste(utils::head(which, 8), collapse = ", "), if (length(which) > 8) "…")
  paste0(
    if (length(did)) paste0("Tirados da série: ", paste(did, collapse = " e "), ". ") else "Nada foi tirado. ",
    "O ruído tem desvio-padrão de ", tv_number(sigma), ", e o b0 é ", tv_number(signal / sigma, 2),
    " vezes mais forte; as janelas guardaram em média ", tv_number(mean(kept[diffusion$inside]), 2), " de ",
    length(top), " componentes.\n",
    if (any(odd)) paste0("Volumes que destoam: ", numbers(which(odd)), ". ") else "Nenhum volume destoa. ",
    if (nrow(lost)) {
      paste0(
        nrow(lost), if (nrow(lost) == 1) " fatia perdeu" else " fatias perderam", " sinal, até ",
        tv_number(-100 * min(lost$change), 2), "%, nos volumes ", numbers(sort(unique(lost$volume))), ". "
      )
    } else {
      "Nenhuma fatia perdeu sinal. "
    },
    "De um volume a outro, a cabeça andou no máximo ", tv_number(max(motion$step), 2), " mm.\n",
    "Continuam na série: o movimento, as correntes parasitas, as distorções e os volumes e fatias apontados",
    if (low > 0.01) {
      paste0(
        ". E ", tv_number(100 * low, 2), "% dos sinais com b = ", tv_number(round(max(table$shells)), 5),
        " s/mm² ficam abaixo de três vezes o ruído: numa imagem de magnitude eles saem altos demais, e isso ",
        "também não foi corrigido"
      )
    }, "."
  )
}

tv_run(analysis())
