#' id: eeg-localizacao-de-fonte
#' title: Localização de fonte no EEG (problema inverso)
#' summary: Estima de onde no cérebro vem a atividade medida no escalpo, com um modelo esférico da
#'   cabeça e cinco métodos inversos (como sLORETA e beamformer LCMV), e ajusta, se quiser, um ou
#'   dois dipolos. O mapa sai em volume e em superfície, com os limites do método ao lado.
#' description: O que se localiza é quase sempre uma média: o cartão de potenciais evocados a grava como registro, pronta para entrar aqui. Ali as condições vêm uma atrás da outra, com uma marca em cada evento; escolha a base antes da marca e a janela depois dela.
#' As posições dos eletrodos importam mais que o método. Quando não foram digitalizadas, um molde pelos nomes toma o seu lugar, e o resultado avisa.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Sinal convertido (sinal.json), registro de EEG ou tabela com
#'   um canal de EEG por coluna
#' param: janela_inicio | Início da janela de interesse (s) | number |  | min=0, step=0.01,
#'   required=true, help=Em segundos desde o começo do registro. É neste trecho que se procura a
#'   fonte.
#' param: janela_fim | Fim da janela de interesse (s) | number |  | min=0, step=0.01,
#'   required=true, help=Em segundos desde o começo do registro.
#' param: base_inicio | Início da linha de base (s) | number |  | min=0, step=0.01, required=true,
#'   help=Um trecho sem a atividade procurada. Dele vem a covariância do ruído, sem a qual o mapa
#'   não teria escala.
#' param: base_fim | Fim da linha de base (s) | number |  | min=0, step=0.01, required=true,
#'   help=Quanto mais longa a base, mais estável a covariância: o ideal são várias vezes mais
#'   amostras que canais.
#' param: inverso | Método inverso | select | sloreta | options=mne:Norma mínima (MNE), dspm:dSPM,
#'   norma mínima normalizada pelo ruído, sloreta:sLORETA, norma mínima padronizada, eloreta:eLORETA,
#'   norma mínima com pesos exatos, lcmv:LCMV, índice de atividade neural, help=Todos partem do
#'   mesmo modelo e do mesmo ruído e diferem na normalização. A norma mínima puxa para a
#'   superfície; as outras corrigem isso de modos diferentes. O LCMV dá um mapa só, sem curso no
#'   tempo.
#' param: posicoes_eletrodos | Posições dos eletrodos | string |  | help=Caminho de um CSV ou TSV
#'   com o nome e x, y e z, em milímetros ou metros. Vazio usa as posições do registro e, na falta
#'   delas, um molde do sistema 10-20.
#' param: canais | Canais | columns |  | help=Canais analisados, separados por vírgula. Vazio usa
#'   todos os de EEG; marcadores, EOG, ECG e referências ficam de fora.
#' param: regularizacao | Escolha da regularização | select | gcv | options=curva_l:Canto da
#'   curva-L, gcv:Mínimo da validação cruzada generalizada, snr:Pela relação sinal-ruído declarada,
#'   help=Quanto do mapa vem dos dados e quanto da suposição de fontes fracas. A curva inteira é
#'   sempre desenhada, com o valor escolhido.
#' param: snr | Relação sinal-ruído | number | 3 | min=0.1, max=100, step=0.5, help=Em amplitude,
#'   na janela. Só decide na regra da relação declarada; nas outras serve de comparação. Em geral 3
#'   para a média de muitas épocas e 1 para uma só.
#' param: regularizacao_covariancia | Regularização da covariância | number | 0.1 | min=0, max=1,
#'   step=0.05, help=Que parte da covariância do ruído é, no mínimo, substituída por uma diagonal
#'   do mesmo traço. Quanto menos amostras a base tem para cada canal, maior a parte. 0 usa a
#'   covariância como foi medida, se ela puder ser invertida.
#' param: peso_profundidade | Peso de profundidade | number | 0 | min=0, max=1, step=0.1,
#'   help=Compensa a preferência da norma mínima por fontes superficiais: cada posição pesa pelo
#'   quadrado do seu ganho elevado a menos este expoente. 0 desliga. Deixe 0 no sLORETA, cuja
#'   propriedade foi demonstrada sem ele.
#' param: modelo_cabeca | Modelo da cabeça | select | tres_camadas | options=tres_camadas:Três
#'   camadas (cérebro, crânio, escalpo), quatro_camadas:Quatro camadas (com liquor), homogenea:Esfera
#'   homogênea, help=Esferas concêntricas. A homogênea ignora o crânio e só serve para conferir a
#'   implementação com a fórmula analítica.
#' param: condutividade_cranio | Condutividade do crânio (S/m) | number | 0.0042 | min=0.0005,
#'   max=0.33, step=0.001, help=O valor clássico de 0,0042 é 80 vezes menor que o do cérebro; as
#'   estimativas publicadas vão de 0,001 a 0,02. Muda a amplitude e, menos, a profundidade do pico.
#' param: raio_cabeca_mm | Raio da cabeça (mm) | number | 95 | min=40, max=130, step=1, help=Vale
#'   para as posições de molde. Com posições medidas, o raio e o centro vêm da esfera que melhor
#'   passa por elas.
#' param: espacamento_mm | Espaçamento da grade (mm) | number | 8 | min=3, max=30, step=1,
#'   help=Distância entre as posições em que se procura a fonte. Uma grade mais fina não melhora a
#'   resolução, que é de centímetros.
#' param: margem_mm | Margem até o crânio (mm) | number | 4 | min=0, max=30, step=1, help=A menor
#'   distância que uma fonte mantém da superfície interna do crânio.
#' param: ajuste_dipolo | Ajuste de dipolo | select | nao | options=nao:Nenhum, só o mapa, um:Um
#'   dipolo, dois:Dois dipolos, help=Procura o melhor lugar para uma fonte pontual no instante do
#'   pico. Não testa se a fonte é mesmo pontual.
#' param: dipolo_no_tempo | Seguir o dipolo no tempo | boolean | false | help=Repete o ajuste de um
#'   dipolo em cada amostra da janela e desenha por onde ele passa. Saltos mostram que não há uma
#'   fonte única.
#' param: n_curvas | Picos na tabela | integer | 5 | min=1, max=20, help=Quantos dos pontos mais
#'   fortes ganham uma linha na tabela e uma curva no tempo.
#' param: ordem_serie | Termos da série de Legendre | integer | 200 | min=20, max=1000, help=Usados
#'   no ajuste que reduz o modelo em camadas a três dipolos equivalentes. O resíduo do ajuste está
#'   no resultado. Fonte: Berg & Scherg (1994).
#' param: gravar_nifti | Gravar o mapa em volume | boolean | true | help=O mapa no instante do pico
#'   como NIfTI, no espaço da cabeça, em milímetros.
#' param: gravar_superficie | Gravar a superfície | boolean | true | help=O mapa em uma superfície,
#'   com o seu curso no tempo, para a bancada de fonte.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. É necessária para uma tabela sem coluna do tempo.
#' tags: eeg, sinais, fonte, problema inverso, sLORETA, dipolo, beamformer
#' estimatedTime: de segundos a 2 minutos
#' tempoLimiteMin: 60
#' references: Berg P, Scherg M. A fast method for forward computation of multiple-shell spherical head models. Electroencephalogr Clin Neurophysiol. 1994;90(1):58-64.
#' references: Hämäläinen MS, Ilmoniemi RJ. Interpreting magnetic fields of the brain: minimum norm estimates. Med Biol Eng Comput. 1994;32(1):35-42.
#' references: Dale AM, Liu AK, Fischl BR, Buckner RL, Belliveau JW, Lewine JD, Halgren E. Dynamic statistical parametric mapping: combining fMRI and MEG for high-resolution imaging of cortical activity. Neuron. 2000;26(1):55-67.
#' references: Pascual-Marqui RD. Standardized low-resolution brain electromagnetic tomography (sLORETA): technical details. Methods Find Exp Clin Pharmacol. 2002;24(Suppl D):5-12.
#' references: Van Veen BD, van Drongelen W, Yuchtman M, Suzuki A. Localization of brain electrical activity via linearly constrained minimum variance spatial filtering. IEEE Trans Biomed Eng. 1997;44(9):867-880.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  method <- tv_param("inverso")
  recording <- tv_scalp_electrodes(tv_chosen_signal(), tv_param_path("posicoes_eletrodos"))
  stretch <- tv_source_data(
    recording, c(tv_param("janela_inicio"), tv_param("janela_fim")), c(tv_param("base_inicio"), tv_param("base_fim"))
  )
  recording <- stretch$recording
  tv_progress(10, "Montando o modelo da cabeça")
  head <- head_model(recording)
  white <- tv_whitener(rbind(stretch$noise, stretch$data), stretch$noise, tv_param("regularizacao_covariancia"))
  tv_tell_baseline(stretch$noise, white)
  rises <- tv_rises_above_noise(stretch$noise, stretch$data, tv_param("regularizacao_covariancia"))
  tv_tell_rise(rises)
  gain_at <- function(places) white$whitener %*% tv_sphere_gain(head$model, places)
  gain <- gain_at(head$grid)
  data <- tcrossprod(stretch$data, white$whitener)

  tv_progress(30, "Escolhendo a regularização")
  problem <- tv_inverse_problem(gain, tv_param("peso_profundidade"))
  rule <- tv_param("regularizacao")
  choice <- tv_choose_lambda(problem, data, rule, tv_param("snr"))
  tv_progress(45, "Invertendo")
  found <- tv_source_map(method, problem, choice$chosen, gain, data, stretch)
  peaks <- tv_source_peaks(head$grid, found$height, tv_param("n_curvas"), 2 * tv_param("espacamento_mm"))

  unit <- tv_inverse_unit(method)
  if (rises) {
    tv_metric("Pico da fonte", tv_place_text(head$grid[peaks[1], ]), "mm", paste0(
      "x para a direita, y para a frente, z para cima", if (!is.null(found$series)) paste0("; aos ", tv_number(found$instant, 4), " s")
    ))
  }
  tv_metric("Medidas independentes", white$rank, description = paste("de", nrow(recording$channels), "eletrodos"))
  tv_text("Resultado", report(recording, stretch, head, white, choice, rule, method, found, if (rises) peaks))

  tv_progress(60, "Desenhando")
  draw_map(head, found, unit)
  moment <- which.min(abs(stretch$time - found$instant))
  topography <- stretch$data[moment, ] - mean(stretch$data[moment, ])
  if (tv_param("ajuste_dipolo") == "nao") {
    tv_plot("Potencial no escalpo", width = 4, height = 3.6, tv_draw_head(recording$head$places, topography), paste0(
      "Em ", tv_number(found$instant, 4), " s, com referência média. Azul: positivo; laranja: negativo."
    ))
  } else {
    fit_dipoles(head, gain, gain_at, data[moment, ], topography, recording$head$places, found$instant, rises)
  }
  if (tv_param("dipolo_no_tempo")) follow_dipole(head, gain, gain_at, data, stretch$time)
  if (!is.null(found$series)) tv_draw_source_courses(head$grid, found, peaks, unit)
  # The beamformer has no λ.
  if (method != "lcmv") {
    tv_plot(
      "Escolha da regularização", width = 9, height = 4, tv_draw_lambda(choice),
      "O ponto cheio é o λ² usado; os vazios, os das outras regras."
    )
  }
  tv_table("Picos da fonte", tv_source_table(head$grid, found, peaks, unit), paste0(
    "Os pontos mais fortes do mapa, separados por pelo menos duas arestas da grade."
  ))
  save_files(head, stretch, recording, white, choice, method, found, peaks)
}

# The spheres, the grid of positions, and how far from the centre these may lie.
head_model <- function(recording) {
  kind <- MODELS[[tv_param("modelo_cabeca")]]
  places <- recording$head$places
  radius <- recording$head$radius
  if (recording$template) {
    places <- places * tv_param("raio_cabeca_mm") / radius
    radius <- tv_param("raio_cabeca_mm")
  }
  centre <- recording$head$centre
  if (radius < 40 || radius > 150) {
    tv_fail(
      "A esfera que melhor passa pelos eletrodos tem ", tv_number(radius), " mm de raio, o que não é uma cabeça. Confira as ",
      "posições e a sua unidade."
    )
  }
  conductivities <- replace(kind$conductivities, is.na(kind$conductivities), tv_param("condutividade_cranio"))
  model <- tv_sphere_model(
    sweep(places, 2, centre, "+"), centre, radius * kind$shares, conductivities, tv_param("ordem_serie")
  )
  if (model$residual > 1e-4) {
    tv_warn(
      "Os três dipolos equivalentes deixam um resíduo relativo de ", tv_number(model$residual, 2), " no modelo em camadas. Confira a ",
      "condutividade do crânio ou aumente os termos da série."
    )
  }
  brain <- radius * kind$shares[1]
  reach <- brain - tv_param("margem_mm")
  spacing <- tv_param("espacamento_mm")
  if (4.2 * (reach / spacing)^3 > 30000) tv_fail("A grade teria mais de 30 mil posições. Aumente o espaçamento.")
  grid <- tv_ball_grid(centre, reach, spacing)
  if (nrow(grid) < 50) tv_fail("A grade teria só ", nrow(grid), " posições. Diminua o espaçamento ou a margem.")
  list(model = model, grid = grid, centre = centre, radius = radius, brain = brain, reach = reach, spacing = spacing)
}

# Radii as shares of the scalp's, and conductivities in S/m; NA is the skull's.
MODELS <- list(
  tres_camadas = list(name = "três camadas", shares = c(0.87, 0.92, 1), conductivities = c(0.33, NA, 0.33)),
  quatro_camadas = list(
    name = "quatro camadas", shares = c(0.90, 0.92, 0.97, 1), conductivities = c(0.33, 1.79, NA, 0.33)
  ),
  homogenea = list(name = "uma só camada", shares = c(0.87, 1), conductivities = c(0.33, 0.33))
)

report <- function(recording, stretch, head, white, choice, rule, method, found, peaks) {
  kind <- MODELS[[tv_param("modelo_cabeca")]]$name
  c(
    if (length(peaks)) {
      paste0(
        "O mapa de ", tv_inverse_name(method), " é mais forte em (", tv_place_text(head$grid[peaks[1], ]), ") mm",
        if (!is.null(found$series)) paste0(", aos ", tv_number(found$instant, 4), " s do registro"), "."
      )
    },
    tv_tell_data(stretch),
    tv_source_limits(nrow(recording$channels), white$rank, nrow(head$grid), method, recording$template),
    paste0(
      "Modelo: esfera de ", kind, " com ", tv_number(head$radius), " mm de raio",
      if (head$model$residual > 0) {
        residual <- format(head$model$residual, digits = 2, decimal.mark = ",")
        paste0(", resolvida por três dipolos equivalentes (resíduo relativo de ", residual, ")")
      },
      "; ", nrow(head$grid), " posições a cada ", tv_number(head$spacing), " mm. Dados em µV, com referência média e sem a média da linha ",
      "de base; ", tv_number(100 * white$share), "% da covariância do ruído são uma diagonal."
    ),
    if (method != "lcmv") tv_tell_lambda(choice, rule),
    if (method == "sloreta" && tv_param("peso_profundidade") > 0) {
      "O sLORETA foi usado com peso de profundidade, que a sua demonstração original não tem."
    }
  )
}

# The grid as a volume, with the values of its positions.
as_grid <- function(head, values) {
  # With an empty edge all around.
  first <- apply(head$grid, 2, min) - head$spacing
  size <- round((apply(head$grid, 2, max) - first) / head$spacing) + 2
  place <- round(sweep(head$grid, 2, first) / head$spacing) + 1
  data <- array(0, size)
  data[place] <- values
  affine <- diag(c(rep(head$spacing, 3), 1))
  affine[1:3, 4] <- first
  tv_as_volume(data, affine, "mapa-fonte.nii.gz")
}

draw_map <- function(head, found, unit) {
  volume <- as_grid(head, 1)
  amounts <- as_grid(head, found$map)$data
  tv_plot("Mapa da fonte", height = 6, tv_draw_amounts(volume, replace(amounts, volume$data == 0, NA), 12, unit), paste0(
    "Cortes axiais do compartimento cerebral, com um quadrado para cada posição da grade",
    if (!is.null(found$series)) paste0(", aos ", tv_number(found$instant, 4), " s"), "."
  ))
}

# One dipole or two at the instant of the map, with what they leave unexplained.
fit_dipoles <- function(head, gain, gain_at, data, topography, electrodes, instant, rises) {
  tv_progress(70, "Ajustando o dipolo")
  count <- if (tv_param("ajuste_dipolo") == "dois") 2 else 1
  fit <- tv_fit_dipoles(data, head$grid, gain, gain_at, head$centre, head$reach, count)
  far <- sqrt(rowSums(sweep(fit$places, 2, head$centre)^2))
  if (rises) tv_metric(if (count == 1) "Dipolo" else "Dipolos", paste(apply(fit$places, 1, tv_place_text), collapse = " e "), "mm")
  tv_metric("Variância explicada pelo dipolo", 100 * fit$explained, "%")
  tv_text("Como ler o dipolo", c(
    paste(
      "O ajuste dá o melhor lugar se a atividade vier de uma fonte pontual, mas não testa essa hipótese. Não serve para",
      "decisões cirúrgicas."
    ),
    paste(
      "Uma variância explicada alta não prova que a fonte seja única. O diagnóstico está no mapa do resíduo: ele deve parecer",
      "ruído, sem manchas."
    ),
    if (count == 2) "Dois dipolos quase sempre ajustam melhor que um, com doze parâmetros em vez de seis, e isso não prova nada.",
    if (any(far > 0.97 * head$reach | far < 0.25 * head$reach)) {
      "Um dipolo muito profundo ou encostado no limite do cérebro é mal condicionado: pequenas mudanças nos dados o levam longe."
    }
  ))
  own <- tv_sphere_gain(head$model, fit$places) %*% as.vector(fit$moments)
  fitted <- drop(own) - mean(own)
  maps <- list(medido = topography, modelo = fitted, `resíduo` = topography - fitted)
  tv_plot("Medido, modelo e resíduo", height = 3.4, {
    graphics::par(mfrow = c(1, 3), cex = 1)
    for (name in names(maps)) tv_draw_head(electrodes, maps[[name]], name, max(abs(topography)))
  }, paste0("Em ", tv_number(instant, 4), " s, com a mesma escala de cores, cheia em ±", tv_number(max(abs(topography)), 2), " µV."))
  tv_table("Dipolos ajustados", data.frame(
    `x (mm)` = fit$places[, 1], `y (mm)` = fit$places[, 2], `z (mm)` = fit$places[, 3], `Momento (nAm)` = sqrt(rowSums(fit$moments^2)),
    `Momento x` = fit$moments[, 1], `Momento y` = fit$moments[, 2], `Momento z` = fit$moments[, 3], check.names = FALSE
  ))
}

# The best dipole at each moment, fitted afresh.
follow_dipole <- function(head, gain, gain_at, data, time) {
  # Some 40 MB of starting maps at a time.
  every <- seq_len(nrow(data))
  starts <- unlist(lapply(split(every, every %/% 1000), function(some) {
    max.col(t(tv_explained(gain, data[some, , drop = FALSE])), "first")
  }))
  fits <- lapply(every, function(i) {
    if (i %% 10 == 0) tv_progress(72 + 15 * i / nrow(data), "Seguindo o dipolo no tempo")
    tv_fit_dipoles(data[i, ], head$grid, gain, gain_at, head$centre, head$reach, start = starts[i])
  })
  places <- do.call(rbind, lapply(fits, `[[`, "places"))
  explained <- 100 * vapply(fits, `[[`, 0, "explained")
  jumps <- sqrt(rowSums(diff(places)^2))
  strong <- explained[-1] > 80 & explained[-length(explained)] > 80
  if (mean(jumps[strong] > 20) > 0.2 || !any(strong)) {
    tv_warn("A posição do dipolo salta pela cabeça entre amostras vizinhas: na janela não há uma fonte única.")
  }
  tv_plot("Trajetória do dipolo", height = 6, {
    graphics::par(mfrow = c(2, 1))
    tv_legend(c("x", "y", "z"), tv_palette(3), pch = 16)
    tv_frame(range(time), range(places), "Tempo no registro (s)", "Posição (mm)")
    # Where the dipole explains little, its place means little.
    for (axis in 1:3) {
      graphics::points(time, places[, axis], pch = 16, cex = 0.3 + explained / 120, col = tv_palette(3)[axis])
    }
    tv_frame(range(time), c(0, 100), "Tempo no registro (s)", "Explicado (%)")
    graphics::lines(time, explained, lwd = 1.8)
  }, "Pontos pequenos: instantes que o dipolo explica pouco.")
  tv_table("Dipolo em cada instante", data.frame(
    `Tempo (s)` = time, `x (mm)` = places[, 1], `y (mm)` = places[, 2], `z (mm)` = places[, 3],
    `Variância explicada (%)` = explained, check.names = FALSE
  ))
}

save_files <- function(head, stretch, recording, white, choice, method, found, peaks) {
  tv_progress(90, "Gravando")
  if (tv_param("gravar_nifti")) {
    volume <- as_grid(head, found$map)
    tv_save_nifti(
      "Mapa da fonte em volume", volume$data, tv_source_map_name(recording), affine = volume$affine, type = "float32", over = NULL
    )
  }
  if (!tv_param("gravar_superficie")) return(invisible())
  ball <- tv_icosphere(4)
  surface <- list(vertices = sweep(ball$points * head$brain, 2, head$centre, "+"), faces = ball$faces)
  tv_save_sources(
    surface, head$centre, head$grid, found$map, found$series, found$times, peaks, stretch$sensors,
    tv_source_record(stretch, recording, white, choice, method, found, nrow(head$grid), head$spacing)
  )
}

tv_run(analysis())
