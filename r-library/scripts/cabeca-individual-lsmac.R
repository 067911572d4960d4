#' id: cabeca-individual-lsmac
#' title: Modelo de cabeça individual (LSMAC) e conectividade no espaço de fonte
#' summary: Mede na ressonância a espessura do escalpo, do crânio e do liquor sob cada eletrodo,
#'   monta uma esfera para cada um e localiza a fonte com elas. Um controle positivo diz por quanto
#'   o método erra nesta cabeça, e um atlas dá a conectividade entre regiões.
#' description: Comece pelo controle positivo, com a mesma montagem: ele impõe uma fonte conhecida e mostra o erro em milímetros, que nenhum mapa de dados reais revela. Depois inverta os dados.
#' As posições dos eletrodos precisam estar no espaço da ressonância: o cartão “Posições de eletrodo” as leva para lá. Cada esfera toca o escalpo no seu eletrodo, com as espessuras que ele tem embaixo; o que muda entre as esferas é o crânio que a corrente atravessa.
#' category: sinais
#' inputs: nifti, eeg, json, table | 1 | 3 | O volume de rótulos dos tecidos da cabeça, o registro
#'   de EEG (dispensável no controle positivo com uma tabela de posições) e, se quiser a
#'   conectividade, um…
#' param: modo | O que fazer | select | dados | options=dados:Localizar a fonte dos dados, simulacao:Controle
#'   positivo com uma fonte imposta, help=O controle positivo ignora os valores do registro: simula
#'   o campo de um dipolo imposto, soma ruído e mede o erro de localização.
#' param: janela_inicio | Início da janela de interesse (s) | number | 0 | min=0, step=0.01,
#'   help=Em segundos desde o começo do registro. Não vale no controle positivo.
#' param: janela_fim | Fim da janela de interesse (s) | number | 0 | min=0, step=0.01, help=0 vai
#'   até o fim do registro.
#' param: base_inicio | Início da linha de base (s) | number | 0 | min=0, step=0.01, help=Um trecho
#'   sem a atividade procurada, de onde vem a covariância do ruído.
#' param: base_fim | Fim da linha de base (s) | number | 0 | min=0, step=0.01, help=0 dispensa a
#'   linha de base e supõe o mesmo ruído em todos os canais, o que o resultado diz.
#' param: posicoes_eletrodos | Posições dos eletrodos | string |  | help=Caminho da tabela do
#'   cartão de correregistro, com o nome e x, y e z em milímetros no espaço da ressonância. Vazio
#'   usa as posições guardadas no registro.
#' param: rotulo_cerebro | Rótulo do cérebro | integer | 1 | min=1, help=O valor do cérebro no
#'   volume de rótulos. É nele que as fontes podem estar.
#' param: rotulo_liquor | Rótulo do liquor | integer | 2 | min=0, help=0 quando o volume não marca
#'   o liquor: a camada fica com a espessura mínima.
#' param: rotulo_cranio | Rótulo do crânio | integer | 3 | min=1, help=O valor do crânio no volume
#'   de rótulos.
#' param: rotulo_escalpo | Rótulo do escalpo | integer | 4 | min=1, help=O valor da camada de fora,
#'   sobre a qual estão os eletrodos.
#' param: espessura_minima_mm | Espessura mínima (mm) | number | 1 | min=0.1, max=10, step=0.5,
#'   help=Uma camada medida mais fina fica com este valor, e o resultado conta em quantos
#'   eletrodos. Um furo no rótulo do crânio daria zero.
#' param: condutividade_cranio | Condutividade do crânio (S/m) | number | 0.0042 | min=0.0005,
#'   max=0.33, step=0.001, help=O valor clássico de 0,0042 é 80 vezes menor que o do cérebro; as
#'   estimativas publicadas vão de 0,001 a 0,02.
#' param: inverso | Método inverso | select | sloreta | options=sloreta:sLORETA, norma mínima
#'   padronizada, mne:Norma mínima (MNE), dspm:dSPM, norma mínima normalizada pelo ruído, eloreta:eLORETA,
#'   norma mínima com pesos exatos, help=Todos partem do mesmo modelo e do mesmo ruído e diferem na
#'   normalização.
#' param: regularizacao | Escolha da regularização | select | gcv | options=curva_l:Canto da
#'   curva-L, gcv:Mínimo da validação cruzada generalizada, snr:Pela relação sinal-ruído declarada,
#'   help=A curva inteira é sempre desenhada, com o valor das três regras.
#' param: snr | Relação sinal-ruído | number | 3 | min=0.1, max=100, step=0.5, help=Em amplitude,
#'   na janela. Só decide na regra da relação declarada; nas outras serve de comparação.
#' param: n_lambda | Pontos da varredura | integer | 60 | min=10, max=500, help=Quantos valores da
#'   regularização são experimentados, antes de refinar entre os vizinhos do melhor.
#' param: peso_profundidade | Peso de profundidade | number | 0 | min=0, max=1, step=0.1,
#'   help=Compensa a preferência da norma mínima por fontes superficiais. 0 desliga. Deixe 0 no
#'   sLORETA, cuja propriedade foi demonstrada sem ele.
#' param: espacamento_mm | Espaçamento da grade (mm) | number | 8 | min=3, max=30, step=1,
#'   help=Distância entre as posições em que se procura a fonte. Uma grade mais fina não melhora a
#'   resolução, que é de centímetros.
#' param: margem_mm | Margem até a superfície do cérebro (mm) | number | 3 | min=0, max=30, step=1,
#'   help=A menor distância que uma fonte mantém do limite do rótulo do cérebro.
#' param: simulacao_posicao | Posição da fonte imposta (mm) | string |  | help=x, y e z no espaço
#'   da ressonância, separados por vírgula. Vazio usa a posição mais próxima do centro do
#'   hemisfério esquerdo. Só vale no controle positivo.
#' param: simulacao_orientacao | Orientação da fonte imposta | string | 0, 0, 1 | help=A direção do
#'   momento do dipolo, como x, y, z. O comprimento não importa.
#' param: simulacao_snr | Sinal-ruído da simulação | number | 5 | min=0.1, max=1000, step=1, help=O
#'   desvio-padrão do campo simulado sobre o do ruído branco somado a ele.
#' param: conectividade | Conectividade entre regiões | boolean | false | help=Precisa do atlas.
#'   Cada região vira uma série, todas são ortogonalizadas de uma vez, para que o vazamento entre
#'   elas não conte, e os envelopes na banda escolhida são correlacionados. Fonte: Colclough et al.
#'   (2015).
#' param: banda | Banda da conectividade | select | alfa | options=delta:Delta (até 4 Hz), teta:Teta
#'   (4 a 8 Hz), alfa:Alfa (8 a 13 Hz), beta:Beta (13 a 30 Hz), gama:Gama (30 a 45 Hz), help=A
#'   faixa de frequência dos envelopes.
#' param: gravar_superficie | Gravar a superfície | boolean | true | help=O mapa na superfície do
#'   cérebro, com o seu curso no tempo, para a bancada de fonte.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. É necessária para uma tabela sem coluna do tempo.
#' tags: eeg, sinais, fonte, problema inverso, conectividade, cabeça individual, LSMAC
#' estimatedTime: 1 minuto
#' tempoLimiteMin: 90
#' references: Birot G, Spinelli L, Vulliémoz S, Mégevand P, Brunet D, Seeck M, Michel CM. Head model and electrical source imaging: a study of 38 epileptic patients. NeuroImage Clin. 2014;5:77-83.
#' references: Colclough GL, Brookes MJ, Smith SM, Woolrich MW. A symmetric multivariate leakage correction for MEG connectomes. NeuroImage. 2015;117:439-448.
#' references: Hansen PC. Analysis of discrete ill-posed problems by means of the L-curve. SIAM Rev. 1992;34(4):561-580.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- chosen_files()
  volume <- tv_read_volume(files$labels)
  tissues <- chosen_tissues(volume)
  simulated <- tv_param("modo") == "simulacao"
  recording <- if (simulated) electrodes_alone(files) else electrodes_of(files)
  if (recording$template) {
    tv_fail(
      "O modelo individual precisa da posição de cada eletrodo no espaço da ressonância, e os nomes não a dizem. Dê a tabela ",
      "do cartão de correregistro em “Posições dos eletrodos”."
    )
  }
  stretch <- if (!simulated) chosen_stretch(recording)
  if (!simulated) recording <- stretch$recording

  tv_progress(10, "Medindo as camadas")
  head <- individual_head(volume, tissues, recording)
  atlas <- if (tv_param("conectividade") && !simulated) regions_of(files$atlas, volume, head$grid)
  if (simulated) {
    imposed <- imposed_source(head, recording)
    stretch <- imposed$stretch
    white <- imposed$white
  } else {
    white <- tv_whitener(rbind(stretch$noise, stretch$data), stretch$noise)
    tv_tell_baseline(stretch$noise, white)
  }
  rises <- simulated || tv_rises_above_noise(stretch$noise, stretch$data)
  tv_tell_rise(rises)
  if (!is.null(atlas)) check_regions(atlas, white$rank)
  data <- tcrossprod(stretch$data, white$whitener)

  tv_progress(45, "Invertendo")
  problem <- tv_inverse_problem(white$whitener %*% tv_sphere_gain(head$model, head$grid), tv_param("peso_profundidade"))
  choice <- tv_choose_lambda(problem, data, tv_param("regularizacao"), tv_param("snr"), tv_param("n_lambda"))
  method <- tv_param("inverso")
  found <- tv_source_map(method, problem, choice$chosen, NULL, data, stretch)
  peaks <- tv_source_peaks(head$grid, found$height, 5, 2 * tv_param("espacamento_mm"))
  control <- if (simulated) control_of(imposed, problem, choice$chosen, method, white, head, found, peaks)

  unit <- tv_inverse_unit(method)
  if (simulated) {
    tv_metric("Erro de localização", control$typical, "mm", paste0(
      "mediana de 200 sorteios do ruído; em um de cada dez passa de ", tv_number(control$high), " mm"
    ))
  }
  if (rises) {
    tv_metric("Pico da fonte", tv_place_text(head$grid[peaks[1], ]), "mm", paste0(
      "no espaço da ressonância", if (!simulated) paste0(", aos ", tv_number(found$instant, 4), " s")
    ))
  }
  tv_metric("Espessura do crânio", mean(head$layers$thickness[, "cranio"]), "mm", "média dos eletrodos")
  tv_text("Resultado", report(recording, stretch, head, white, choice, method, found, if (rises) peaks, control))

  tv_progress(65, "Desenhando")
  map <- on_volume(head, volume, found$map, tissues[1])
  tv_plot("Mapa da fonte", height = 6, tv_draw_amounts(volume, map, 12, unit))
  draw_layers(head$layers$thickness)
  tv_draw_source_courses(head$grid, found, peaks, unit)
  tv_plot(
    "Escolha da regularização", width = 9, height = 4, tv_draw_lambda(choice),
    "O ponto cheio é o λ² usado; os vazios, os das outras regras."
  )
  if (!is.null(atlas)) connect_regions(atlas, problem, choice$chosen, method, data, recording$rate)
  tv_table("Picos da fonte", tv_source_table(head$grid, found, peaks, unit))
  tv_table("Camadas sob cada eletrodo", data.frame(
    Eletrodo = recording$channels$label, `Escalpo (mm)` = head$layers$thickness[, "escalpo"],
    `Crânio (mm)` = head$layers$thickness[, "cranio"], `Liquor (mm)` = head$layers$thickness[, "liquor"],
    `Até o escalpo (mm)` = head$layers$beyond, check.names = FALSE
  ), "A última coluna diz quanto o eletrodo fica para fora da pele, ou para dentro quando negativa.")

  tv_progress(90, "Gravando")
  name <- if (simulated) tv_derived_name(volume$path, "fonte") else tv_source_map_name(recording)
  tv_save_nifti("Mapa da fonte em volume", replace(map, is.na(map), 0), name, volume, type = "float32")
  if (tv_param("gravar_superficie")) save_surface(head, volume, tissues, stretch, recording, white, choice, method, found, peaks)
}

# The volume of labels comes first among the volumes, the atlas second; what is no volume is the recording.
chosen_files <- function() {
  files <- tv_files()
  volumes <- grepl("\\.(nii|nii\\.gz|mgz|mgh|nrrd|nhdr|mnc)$", files, ignore.case = TRUE)
  if (!any(volumes)) tv_fail("Falta o volume com os rótulos dos tecidos da cabeça. Escolha-o como primeiro arquivo.")
  if (sum(!volumes) > 1) tv_fail("Escolha um só registro, junto com o volume de rótulos e, se quiser, o atlas.")
  list(labels = files[volumes][1], atlas = files[volumes][-1][1], recording = files[!volumes][1])
}

# The labels of brain, fluid, skull and scalp.
chosen_tissues <- function(volume) {
  tissues <- c(
    cérebro = tv_param("rotulo_cerebro"), liquor = tv_param("rotulo_liquor"), crânio = tv_param("rotulo_cranio"),
    escalpo = tv_param("rotulo_escalpo")
  )
  missing <- tissues > 0 & !tissues %in% volume$data
  if (any(missing)) {
    known <- sort(unique(as.vector(volume$data[volume$data != 0])))
    tv_fail(
      "O volume não tem o rótulo ", tissues[missing][1], ", do ", names(tissues)[missing][1], ". ",
      if (length(known) > 50) "Ele parece uma imagem, não um volume de rótulos." else paste0("Os que ele tem são: ", tv_listed(known), ".")
    )
  }
  if (anyDuplicated(tissues[tissues > 0])) tv_fail("Dois tecidos têm o mesmo rótulo. Dê a cada um o seu.")
  unname(tissues)
}

electrodes_of <- function(files) {
  if (is.na(files$recording)) tv_fail("Falta o registro de EEG. Junte-o ao volume de rótulos, ou escolha o controle positivo.")
  tv_scalp_electrodes(tv_chosen_signal(files$recording, pauses = FALSE), tv_param_path("posicoes_eletrodos"))
}

# The positive control needs no more than places.
electrodes_alone <- function(files) {
  path <- tv_param_path("posicoes_eletrodos")
  if (is.null(path)) return(electrodes_of(files))
  montage <- tv_read_montage(path)
  tv_scalp_electrodes(list(channels = cbind(montage, type = "EEG"), rate = 250))
}

chosen_stretch <- function(recording) {
  recording <- tv_mark_pauses(recording)
  tv_warn_of_pauses(recording)
  end <- tv_param("janela_fim")
  if (end == 0) end <- recording$samples / recording$rate
  base <- if (tv_param("base_fim") > 0) c(tv_param("base_inicio"), tv_param("base_fim"))
  tv_source_data(recording, c(tv_param("janela_inicio"), end), base)
}

# A sphere for each electrode: as large as the one through all scalp points, touching the scalp there, with the layers that lie
# beneath.
individual_head <- function(volume, tissues, recording) {
  places <- sweep(recording$head$places, 2, recording$head$centre, "+")
  centre <- recording$head$centre
  least <- tv_param("espessura_minima_mm")
  for (round in 1:2) {
    layers <- tv_head_layers(volume, tissues, centre, places, least)
    if (mean(is.na(layers$scalp)) > 0.1 || stats::median(abs(layers$beyond), na.rm = TRUE) > 15) {
      tv_fail(
        "Os eletrodos não ficam sobre esta cabeça: as posições parecem estar em outro espaço. Leve-as ao da ressonância ",
        "com o cartão de posições de eletrodo."
      )
    }
    away <- sweep(places, 2, centre)
    scalp <- sweep(away * ifelse(is.na(layers$scalp), 1, layers$scalp / sqrt(rowSums(away^2))), 2, centre, "+")
    sphere <- tv_head(data.frame(label = rownames(places), x = scalp[, 1], y = scalp[, 2], z = scalp[, 3]))
    centre <- unname(sphere$centre)
  }
  away <- sweep(scalp, 2, centre)
  thickness <- layers$thickness
  skin <- sphere$radius - thickness[, "escalpo"]
  skull <- skin - thickness[, "cranio"]
  radii <- cbind(skull - thickness[, "liquor"], skull, skin, sphere$radius)
  if (any(radii[, 1] < sphere$radius / 2)) {
    tv_fail("Sob algum eletrodo as camadas tomam mais da metade da cabeça. Confira os rótulos do crânio e do escalpo.")
  }
  tv_progress(20, "Montando uma esfera para cada eletrodo")
  grid <- tv_tissue_grid(volume, tissues[1], tv_param("espacamento_mm"), tv_param("margem_mm"))
  if (nrow(grid) < 50 || nrow(grid) > 30000) {
    tv_fail("A grade tem ", nrow(grid), " posições no cérebro. Escolha um espaçamento que dê entre 50 e 30 mil.")
  }
  model <- tv_sphere_model(
    scalp, scalp - away * sphere$radius / sqrt(rowSums(away^2)), radii, c(0.33, 1.79, tv_param("condutividade_cranio"), 0.33), 100
  )
  list(model = model, grid = grid, centre = centre, radius = sphere$radius, layers = layers, spacing = tv_param("espacamento_mm"))
}

# A dipole whose place is known, in white noise that the inversion knows as such.
imposed_source <- function(head, recording) {
  place <- tv_param_numbers("simulacao_posicao", 3)
  if (is.null(place)) {
    left <- head$grid[head$grid[, 1] < head$centre[1], , drop = FALSE]
    place <- left[which.min(rowSums(sweep(left, 2, colMeans(left))^2)), ]
  }
  near <- sqrt(min(rowSums(sweep(head$grid, 2, place)^2)))
  if (near > 2 * head$spacing) {
    tv_fail("A fonte imposta fica a ", tv_number(near), " mm da posição mais próxima no cérebro. Escolha um lugar dentro dele.")
  }
  moment <- tv_param_numbers("simulacao_orientacao", 3)
  if (sum(moment^2) == 0) tv_fail("A orientação da fonte imposta precisa de pelo menos um valor diferente de zero.")
  field <- drop(tv_sphere_gain(head$model, t(place)) %*% (20 * moment / sqrt(sum(moment^2))))
  field <- field - mean(field)
  noise <- stats::sd(field) / tv_param("simulacao_snr")
  set.seed(1)
  time <- seq(0, 0.4, by = 0.004)
  data <- outer(exp(-0.5 * ((time - 0.2) / 0.04)^2), field)
  data <- data + stats::rnorm(length(data), 0, noise)
  colnames(data) <- recording$channels$label
  white <- tv_whitener(data)
  white$whitener <- white$whitener / noise
  list(
    place = place, field = field, white = white,
    stretch = list(data = data, time = time, window = range(time), sensors = list(data = data, time = 0))
  )
}

# By how much the peak misses the imposed source, in many draws of the noise.
control_of <- function(imposed, problem, lambda2, method, white, head, found, peaks) {
  clean <- drop(white$whitener %*% imposed$field)
  fields <- matrix(stats::rnorm(200 * length(clean)), 200) + rep(clean, each = 200)
  maps <- tv_source_strength(tv_inverse_kernel(problem, lambda2, method), rbind(clean, fields))
  error <- sqrt(rowSums(sweep(head$grid[max.col(t(maps), "first"), ], 2, imposed$place)^2))
  high <- stats::quantile(error[-1], 0.9, names = FALSE)
  list(place = imposed$place, clean = error[1], typical = stats::median(error[-1]), high = high)
}

report <- function(recording, stretch, head, white, choice, method, found, peaks, control) {
  thin <- colSums(head$layers$thin)
  names <- c(liquor = "o liquor", cranio = "o crânio", escalpo = "o escalpo")
  if (thin[["cranio"]] > 0) {
    tv_warn(
      "Sob ", tv_counted(thin[["cranio"]], "eletrodo", "eletrodos"), " o crânio é mais fino que ", tv_number(tv_param("espessura_minima_mm")),
      " mm no volume, talvez por um furo no rótulo. Ali vale a espessura mínima."
    )
  }
  c(
    if (!is.null(control)) {
      paste0(
        "A fonte imposta em (", tv_place_text(control$place), ") mm é encontrada com um erro típico de ", tv_number(control$typical),
        " mm; sem ruído, de ", tv_number(control$clean), " mm. O modelo que a simula é o mesmo que a procura: o erro com dados ",
        "reais é maior."
      )
    } else if (length(peaks)) {
      paste0(
        "O mapa de ", tv_inverse_name(method), " é mais forte em (", tv_place_text(head$grid[peaks[1], ]), ") mm, no espaço da ",
        "ressonância, aos ", tv_number(found$instant, 4), " s do registro."
      )
    },
    if (is.null(control)) tv_tell_data(stretch),
    tv_source_limits(nrow(recording$channels), white$rank, nrow(head$grid), method, FALSE),
    paste0(
      "Uma esfera de ", tv_number(head$radius), " mm para cada eletrodo, com ", tv_enumeration(paste0(
        each_number(colMeans(head$layers$thickness)), " mm de ", c("liquor", "crânio", "escalpo")
      )), " em média. ", nrow(head$grid), " posições a cada ", tv_number(head$spacing), " mm.",
      if (any(thin > 0)) {
        paste0(" Com a espessura mínima: ", tv_enumeration(paste0(names[thin > 0], " em ", thin[thin > 0], " eletrodos")), ".")
      }
    ),
    if (is.null(control) && is.null(stretch$noise)) {
      "Sem linha de base, todos os canais contam com o mesmo ruído (covariância identidade)."
    },
    tv_tell_lambda(choice, tv_param("regularizacao"))
  )
}

each_number <- function(values) vapply(values, tv_number, "", digits = 2)

# The map on the voxels of the brain: each shows the position of the grid that is nearest along the axes, NA elsewhere.
on_volume <- function(head, volume, values, brain) {
  first <- apply(head$grid, 2, min)
  size <- round((apply(head$grid, 2, max) - first) / head$spacing) + 1
  cells <- array(NA_real_, size)
  cells[round(sweep(head$grid, 2, first) / head$spacing) + 1] <- values
  voxels <- which(volume$data == brain)
  world <- tv_move_points(arrayInd(voxels, volume$dim) - 1, volume$affine)
  at <- round(sweep(world, 2, first) / head$spacing) + 1
  inside <- rowSums(at >= 1 & at <= rep(size, each = nrow(at))) == 3
  map <- array(NA_real_, volume$dim)
  map[voxels[inside]] <- cells[at[inside, , drop = FALSE]]
  map
}

draw_layers <- function(thickness) {
  layers <- c(escalpo = "Escalpo", cranio = "Crânio", liquor = "Liquor")
  tv_plot_rows("Camadas sob cada eletrodo", thickness[, "cranio"], "os eletrodos com o crânio mais grosso", row = 0.2, function(shown) {
    some <- thickness[shown, names(layers), drop = FALSE]
    colours <- tv_palette(3)
    tv_legend(unname(layers), colours)
    rows <- rev(seq_along(shown))
    ends <- cbind(0, t(apply(some, 1, cumsum)))
    tv_frame_rows(rownames(some), c(0, max(ends)), "Espessura (mm)")
    for (i in 1:3) graphics::rect(ends[, i], rows - 0.4, ends[, i + 1], rows + 0.4, col = colours[i], border = NA)
  })
}

# The region of the atlas at each position of the grid: list(region, names).
regions_of <- function(path, volume, grid) {
  if (is.na(path)) tv_fail("A conectividade precisa de um atlas. Junte-o como segundo volume, depois do de rótulos.")
  atlas <- tv_read_atlas(path, volume)
  region <- tv_labels_at(replace(volume, "data", list(atlas$map)), grid)
  labels <- sort(unique(region[region > 0]))
  lost <- setdiff(unique(atlas$map[atlas$map > 0]), labels)
  if (length(labels) < 2) {
    tv_fail(
      "Menos de duas regiões do atlas têm alguma posição de fonte. Confira se ele está no espaço do volume de rótulos."
    )
  }
  if (length(lost)) {
    tv_warn("Sem nenhuma posição de fonte ficaram as regiões ", tv_listed(sort(lost)), ". Um espaçamento menor pode alcançá-las.")
  }
  known <- unname(atlas$names[as.character(labels)])
  list(region = match(region, labels), names = if (is.null(known)) as.character(labels) else ifelse(is.na(known), labels, known))
}

check_regions <- function(atlas, rank) {
  if (length(atlas$names) > rank) {
    tv_fail(
      "O atlas tem ", length(atlas$names), " regiões, e os dados só ", rank, " medidas independentes: as séries não podem ser todas ",
      "ortogonais. Use um atlas com menos regiões, ou mais eletrodos."
    )
  }
}

# Envelope correlations between regions, after a symmetric orthogonalisation.
connect_regions <- function(atlas, problem, lambda2, method, data, rate) {
  tv_progress(80, "Medindo a conectividade")
  band <- BANDS[[tv_param("banda")]]
  if (band[2] >= rate / 2) tv_fail("A ", tv_number(rate), " Hz o registro não alcança a banda escolhida.")
  kernel <- tv_band_kernel(rate, band[1], band[2])
  waves <- tv_analytic_signal(data, rate, kernel)
  waves <- waves[stats::complete.cases(Re(waves)), , drop = FALSE]
  if (nrow(waves) < 10 * rate / diff(band)) {
    tv_fail(
      "A janela de interesse é curta demais para a conectividade nesta banda. Escolha uma de pelo menos ",
      ceiling(2 * kernel$reach + 10 / diff(band)), " s."
    )
  }
  sources <- tv_inverse_kernel(problem, lambda2, method)
  mixing <- tv_region_mixing(Re(waves), sources, atlas$region)
  envelopes <- Mod(waves %*% mixing)
  matrix <- stats::cor(envelopes)
  dimnames(matrix) <- list(atlas$names, atlas$names)
  tv_plot("Conectividade entre regiões", width = 8.3, height = 7, tv_draw_connectivity(matrix), paste0(
    "Correlação dos envelopes de ", tv_number(band[1]), " a ", tv_number(band[2]), " Hz, sem o que as regiões têm em comum ",
    "no mesmo instante."
  ))
  pairs <- which(upper.tri(matrix), arr.ind = TRUE)
  pairs <- pairs[order(-abs(matrix[pairs])), , drop = FALSE]
  tv_table("Pares de regiões", data.frame(
    `Região A` = atlas$names[pairs[, 1]], `Região B` = atlas$names[pairs[, 2]], `Correlação` = matrix[pairs], check.names = FALSE
  ), "Os mais fortes primeiro.")
}

BANDS <- list(delta = c(0.5, 4), teta = c(4, 8), alfa = c(8, 13), beta = c(13, 30), gama = c(30, 45))

# The brain's surface where rays from the centre leave its label for good.
save_surface <- function(head, volume, tissues, stretch, recording, white, choice, method, found, peaks) {
  ball <- tv_icosphere(4)
  edge <- tv_tissue_edge(volume, tissues[1], head$centre, ball$points)
  tv_save_sources(
    list(vertices = sweep(ball$points * edge, 2, head$centre, "+"), faces = ball$faces), head$centre, head$grid, found$map, found$series,
    found$times, peaks, stretch$sensors,
    tv_source_record(stretch, recording, white, choice, method, found, nrow(head$grid), head$spacing)
  )
}

tv_run(analysis())
