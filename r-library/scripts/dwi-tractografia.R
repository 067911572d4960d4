#' id: dwi-tractografia
#' title: Rastreamento de fibras (tractografia)
#' summary: Segue as fibras da substância branca, de forma determinística ou probabilística, pelo
#'   tensor de difusão ou por uma fODF, e grava as linhas em arquivos .trk e .tck.
#' description: Cada linha parte de uma semente e avança passo a passo, nos dois sentidos, na direção em que a água se espalha mais. Ela para onde a anisotropia acaba, onde a curva fica fechada demais ou onde a máscara termina.
#' Onde fibras se cruzam, o tensor leva as linhas para o lado errado. Passe antes o cartão da fODF e dê aqui o arquivo que ele grava.
#' As linhas mostram caminhos possíveis, não axônios: o número delas depende das sementes e dos parâmetros, e não mede quantas fibras há.
#' category: imagem
#' inputs: nifti | 1 | 1 | Uma aquisição de difusão 4D, com os arquivos .bval e .bvec ao lado
#' param: arquivo_fodf | Arquivo da fODF | string |  | help=Caminho do NIfTI 4D com os coeficientes
#'   que o cartão da fODF grava. As linhas seguem então os picos da fODF, e o modo probabilístico
#'   sorteia nela. Vazio: só o tensor.
#' param: arquivo_picos | Arquivo dos picos | string |  | help=Caminho do NIfTI 4D com as direções
#'   dos picos, três componentes por pico, como o cartão da fODF o grava. Vale no lugar da fODF
#'   quando os dois são dados.
#' param: modo | Modo | select | deterministico | options=deterministico:Determinístico, probabilistico:Probabilístico,
#'   help=No determinístico, cada passo segue a direção mais forte. No probabilístico, cada passo
#'   sorteia a direção na distribuição do voxel, e as linhas se abrem onde a anisotropia é baixa.
#' param: arquivo_sementes | Máscara das sementes | string |  | help=Caminho de uma máscara na
#'   grade da difusão, de onde as linhas partem. Vazio: toda a máscara de rastreamento onde a FA
#'   passa do mínimo.
#' param: arquivo_mascara | Máscara de rastreamento | string |  | help=Caminho de uma máscara na
#'   grade da difusão. As linhas param onde ela é zero. Vazio: uma máscara do encéfalo tirada do
#'   b0.
#' param: sementes_por_voxel | Sementes por voxel | integer | 1 | min=1, max=1000, help=Linhas que
#'   partem de cada voxel da máscara das sementes. Com mais de uma, elas partem de lugares
#'   sorteados dentro do voxel.
#' param: jitter | Sortear o lugar da semente | boolean | true | help=Põe cada semente num lugar
#'   sorteado dentro do seu voxel. Desligado, há uma semente por voxel, exatamente no centro.
#' param: max_sementes | Máximo de sementes | integer | 100000 | min=1, max=5000000, help=Quando as
#'   máscaras dão mais sementes, só uma parte sorteada é usada, e o relatório diz quantas ficaram
#'   fora.
#' param: passo_mm | Passo (mm) | number | 0.5 | min=0.05, max=5, step=0.05, help=Comprimento de
#'   cada passo no espaço do aparelho. O usual é de um quarto a metade do voxel.
#' param: angulo_max | Ângulo máximo (graus) | number | 30 | min=1, max=90, help=Maior ângulo entre
#'   dois passos seguidos. A linha para quando a curva é mais fechada.
#' param: fa_minima | FA mínima | number | 0.2 | min=0, max=0.9, step=0.01, help=Anisotropia
#'   fracionada, interpolada entre os voxels, abaixo da qual a linha para. Com uma fODF, 0,1 deixa
#'   passar pelos cruzamentos, onde a FA cai.
#' param: comp_min_mm | Comprimento mínimo (mm) | number | 20 | min=0, max=500, help=Linhas mais
#'   curtas são descartadas.
#' param: comp_max_mm | Comprimento máximo (mm) | number | 250 | min=1, max=1000, help=Onde a linha
#'   é cortada. Ela não é descartada.
#' param: integrador | Integração | select | rk4 | options=euler:Euler, rk4:Runge–Kutta de 4ª
#'   ordem, help=O método de Runge e Kutta lê as direções quatro vezes por passo e segue melhor as
#'   curvas. O modo probabilístico usa sempre o de Euler.
#' param: expoente_odf | Expoente do sorteio | number | 1 | min=0.1, max=20, step=0.1,
#'   help=Potência a que a distribuição das direções é elevada antes do sorteio, no modo
#'   probabilístico. Acima de 1, os sorteios ficam mais perto dos picos.
#' param: seed | Semente aleatória | integer | 42 | min=0, max=1000000000, help=Os mesmos dados e a
#'   mesma semente dão as mesmas linhas. O relatório diz qual foi.
#' param: convencao_sh | Convenção dos coeficientes | select | descoteaux07 |
#'   options=descoteaux07:descoteaux07 (DIPY), tournier07:tournier07 (MRtrix), help=A base de
#'   harmônicos em que a fODF foi gravada. Uma escolha errada não dá erro: ela dá direções erradas.
#'   O cartão da fODF grava em descoteaux07.
#' param: n_picos | Picos por voxel | integer | 3 | min=1, max=5, help=Quantos máximos da fODF
#'   contam em cada voxel. O tensor tem sempre um.
#' param: limiar_pico | Limiar dos picos | number | 0.5 | min=0, max=1, step=0.05, help=Picos
#'   abaixo desta fração do maior pico do voxel são descartados.
#' param: refinar_picos | Refinar os picos | boolean | true | help=Leva cada pico do ponto da
#'   esfera ao máximo da fODF contínua. Sem isso, os picos ficam na grade da esfera, vários graus
#'   ao lado.
#' param: n_direcoes_esfera | Direções da esfera | integer | 321 | min=100, max=1000, help=Quantas
#'   direções de meia esfera servem para achar os picos da fODF e para o sorteio do modo
#'   probabilístico.
#' param: gravar_trk | Gravar .trk | boolean | true | help=Formato do TrackVis: milímetros de voxel
#'   a partir do canto do primeiro voxel, com as dimensões e a matriz no cabeçalho.
#' param: gravar_tck | Gravar .tck | boolean | true | help=Formato do MRtrix: milímetros do
#'   aparelho, nas coordenadas do volume de origem.
#' param: lote | Linhas por lote | integer | 5000 | min=100, max=100000, help=Quantas linhas
#'   avançam juntas. Mais é mais rápido e ocupa mais memória; o cartão baixa o número quando o lote
#'   não caberia em 250 MB.
#' param: arquivo_bval | Arquivo .bval | string |  | help=Caminho do arquivo com os valores de b. Vazio:
#'   o arquivo com o nome do volume e essa extensão, na mesma pasta.
#' param: arquivo_bvec | Arquivo .bvec | string |  | help=Caminho do arquivo com as direções dos
#'   gradientes, procurado do mesmo jeito quando vazio.
#' param: b0_max | Maior b que conta como b0 (s/mm²) | number | 50 | min=0, max=500, help=Volumes
#'   com b até este valor contam como sem difusão. Use 50 em protocolos clínicos e 0 quando o b0
#'   está gravado como exatamente zero.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do máximo robusto do b0 acima da qual um voxel entra no ajuste. Use 0,15 ou 0,2
#'   com muito ruído de fundo.
#' tags: difusão, dwi, tractografia, fibras, trk, tck
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Basser PJ, Pajevic S, Pierpaoli C, Duda J, Aldroubi A. In vivo fiber tractography using DT-MRI data. Magnetic Resonance in Medicine. 2000;44(4):625-632.
#' references: Behrens TEJ, Berg HJ, Jbabdi S, Rushworth MFS, Woolrich MW. Probabilistic diffusion tractography with multiple fibre orientations: what can we gain? NeuroImage. 2007;34(1):144-155.
#' references: Maier-Hein KH, Neher PF, Houde JC, et al. The challenge of mapping the human connectome based on diffusion tractography. Nature Communications. 2017;8:1349.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  if (!tv_param("gravar_trk") && !tv_param("gravar_tck")) {
    tv_fail("Nenhum arquivo de linhas seria gravado. Ligue “Gravar .trk” ou “Gravar .tck”.")
  }
  tv_progress(2, "Lendo")
  diffusion <- tv_read_diffusion(6, mask = tv_param_path("arquivo_mascara"))
  volume <- diffusion$volume
  table <- diffusion$table
  fit <- tv_fit_tensor(diffusion$signals, table$b, table$directions)$tensor
  diffusion$signals <- NULL
  tensor <- tv_tensor_measures(fit)

  tv_progress(15, "Preparando as direções")
  drawn <- tv_param("modo") == "probabilistico"
  fibres <- directions_of(diffusion, tensor, fit, drawn)
  rows <- array(0L, volume$dim)
  rows[diffusion$inside] <- seq_along(diffusion$inside)
  field <- tv_fibre_field(volume, rows, fibres$peaks, tensor$fa, fibres$spread, tv_param("expoente_odf"))

  seeds <- seeds_in(diffusion, tensor$fa, fibres$peaks)
  rules <- list(
    step = tv_param("passo_mm"), shortest = tv_param("comp_min_mm"), longest = tv_param("comp_max_mm"),
    angle = tv_param("angulo_max"), fa = tv_param("fa_minima"), method = tv_param("integrador"), drawn = drawn
  )
  if (rules$longest < max(rules$shortest, rules$step)) {
    tv_fail("O comprimento máximo é menor que o mínimo ou que o passo. Aumente o máximo.")
  }
  # What a line needs while it advances, in bytes: both ends, and for each the chances of all directions.
  each <- 2 * (2000 + if (is.null(fibres$spread)) 0 else 32 * nrow(fibres$spread$directions))
  batch <- min(tv_param("lote"), floor(250e6 / each))
  groups <- split(seq_len(nrow(seeds$places)), (seq_len(nrow(seeds$places)) - 1) %/% batch)
  parts <- lapply(seq_along(groups), function(i) {
    some <- groups[[i]]
    # Each batch has chance of its own, so that the number of processes changes nothing.
    list(places = seeds$places[some, , drop = FALSE], peak = seeds$peak[some], seed = tv_param("seed") + i)
  })
  tv_progress(20, "Seguindo as fibras")
  lines <- tv_parallel(parts, follow_batch, field = field, rules = rules, told = function(share) {
    tv_progress(20 + 55 * share)
  })
  counts <- unlist(lapply(lines, `[[`, "counts"))
  if (length(counts) == 0) {
    tv_fail(
      "Nenhuma linha chegou a ", tv_number(rules$shortest), " mm. Diminua o comprimento mínimo ou a FA mínima, ",
      "ou confira a máscara das sementes e a tabela de gradientes."
    )
  }
  lengths <- (counts - 1) * rules$step
  ends <- Reduce(`+`, lapply(lines, `[[`, "ends"))

  tv_metric("Linhas", length(counts))
  tv_metric("Comprimento mediano", stats::median(lengths), "mm")
  tv_metric("Sementes que deram linha", 100 * length(counts) / nrow(seeds$places), "%")
  tv_metric("Sementes", nrow(seeds$places))
  tv_text("Resultado", verdict(fibres$source, lengths, seeds, rules, batch))

  tv_progress(80, "Gravando")
  if (tv_param("gravar_trk")) {
    file <- file.path(tv_out_dir(), track_name(volume$path, "trk"))
    tv_write_trk(lines, file, volume)
    tv_save_file("Linhas (.trk)", file, over = volume$path)
  }
  if (tv_param("gravar_tck")) {
    file <- file.path(tv_out_dir(), track_name(volume$path, "tck"))
    tv_write_tck(lines, file)
    tv_save_file("Linhas (.tck)", file, over = volume$path)
  }

  tv_progress(88, "Desenhando")
  tv_plot("Linhas de três lados", height = 4, tv_draw_lines_around(tv_some_lines(lines, 1500)))
  tv_plot("Linhas no corte com mais delas", width = 8, height = 8, {
    tv_draw_lines(diffusion, tv_some_lines(lines, 5000), tensor$fa)
  })
  tv_plot("Comprimento das linhas", tv_draw_histogram(lengths, "Comprimento (mm)", 40, ylab = "Linhas"))
  tv_table("Comprimento das linhas (mm)", data.frame(
    Linhas = length(lengths), Média = mean(lengths), `Desvio-padrão` = stats::sd(lengths), Mínimo = min(lengths),
    Mediana = stats::median(lengths), Máximo = max(lengths), check.names = FALSE
  ))
  tv_table("Onde as linhas terminam", data.frame(
    Motivo = tv_line_ends(), Pontas = ends, `% das pontas` = 100 * ends / sum(ends), check.names = FALSE
  ))
}

follow_batch <- function(part, field, rules) {
  set.seed(part$seed)
  tv_follow(part$places, field, rules, part$peak)
}

# What the lines follow: peaks (voxel, coordinate, peak), the spread that they draw from, and its name in words.
directions_of <- function(diffusion, tensor, fit, drawn) {
  around <- tv_even_directions(tv_param("n_direcoes_esfera"))
  if (!is.null(tv_param_path("arquivo_picos"))) {
    peaks <- read_series(tv_param_path("arquivo_picos"), diffusion)
    if (ncol(peaks) %% 3) {
      tv_fail(
        "O arquivo dos picos tem ", ncol(peaks), " volumes, e cada pico ocupa três. Escolha o arquivo das ",
        "direções dos picos que o cartão da fODF grava."
      )
    }
    peaks <- array(peaks, c(nrow(peaks), 3, ncol(peaks) / 3))
    peaks <- peaks[, , seq_len(min(dim(peaks)[3], tv_param("n_picos"))), drop = FALSE]
    lengths <- sqrt(apply(peaks^2, c(1, 3), sum))
    weak <- lengths < tv_param("limiar_pico") * do.call(pmax, as.data.frame(lengths))
    peaks[aperm(array(weak, c(dim(weak), 3)), c(1, 3, 2))] <- 0
    if (drawn) {
      tv_warn(
        "Com um arquivo de picos, cada passo sorteia só entre os picos. Para sortear em toda a distribuição, ",
        "dê a fODF e deixe os picos vazios."
      )
    }
    found <- list(peaks = peaks, source = "os picos do arquivo")
  } else if (!is.null(tv_param_path("arquivo_fodf"))) {
    found <- fodf_directions(diffusion, around, drawn)
  } else {
    spread <- if (drawn) tv_tensor_spread(fit, around)
    peaks <- array(tensor$direction * tensor$fa, c(nrow(fit), 3, 1))
    # Beside a bundle the grey matter's chance directions would lead lines out of it.
    if (drawn) peaks[tensor$fa < tv_param("fa_minima"), , ] <- 0
    return(list(peaks = peaks, spread = spread, source = "o tensor de difusão"))
  }

  # A wrong convention raises no error, but where one fibre runs alone the tensor knows its direction.
  alone <- tensor$fa >= stats::quantile(tensor$fa, 0.95) & rowSums(found$peaks[, , 1]^2) > 0
  main <- matrix(found$peaks[alone, , 1], ncol = 3)
  cosine <- abs(rowSums(main * tensor$direction[alone, , drop = FALSE])) / sqrt(rowSums(main^2))
  if (length(cosine) == 0) {
    tv_fail("O arquivo não mostra fibras onde a anisotropia é mais alta. Confira se é desta aquisição.")
  }
  apart <- acos(min(1, stats::median(cosine))) * 180 / pi
  if (apart > 25) {
    tv_fail(
      "As direções do arquivo ficam a ", round(apart), "° das do tensor onde a anisotropia é mais alta: as ",
      "linhas sairiam erradas. Confira a convenção dos coeficientes e se o arquivo é desta aquisição."
    )
  }
  found
}

fodf_directions <- function(diffusion, around, drawn) {
  coefficients <- read_series(tv_param_path("arquivo_fodf"), diffusion)
  lmax <- (sqrt(1 + 8 * ncol(coefficients)) - 3) / 2
  if (lmax %% 2 || lmax < 2) {
    tv_fail(
      "O arquivo da fODF tem ", ncol(coefficients), " volumes, e uma fODF tem 6, 15, 28, 45, 66 ou 91 ",
      "coeficientes. Escolha o arquivo dos coeficientes."
    )
  }
  convention <- tv_param("convencao_sh")
  # MRtrix's coefficients lie along the axes of the world.
  turn <- if (convention == "tournier07") tv_axes(diffusion$volume$affine) else diag(3)
  # Both conventions hold the same harmonics, with m and -m in each other's place.
  orders <- tv_harmonic_orders(lmax)
  if (convention == "tournier07") coefficients <- coefficients[, order(orders, -seq_along(orders))]
  found <- tv_peaks(
    coefficients, tv_param("limiar_pico"), most = tv_param("n_picos"), points = tv_param("n_direcoes_esfera"),
    refined = tv_param("refinar_picos")
  )
  # Voxels without fibres have low peaks, which should count little beside those of their neighbours.
  peaks <- found$directions
  for (k in seq_len(dim(peaks)[3])) peaks[, , k] <- (matrix(peaks[, , k], ncol = 3) %*% turn) * found$heights[, k]
  spread <- if (drawn) {
    basis <- tv_harmonics(tcrossprod(around, turn), lmax)
    list(directions = around, basis = basis, values = coefficients, power = 1)
  }
  list(peaks = peaks, spread = spread, source = "a fODF")
}

# The values of a series in the voxels inside, a row for each.
read_series <- function(path, diffusion) {
  series <- tv_read_nifti(path)
  tv_same_grid(list(diffusion$volume, series))
  values <- matrix(series$data, ncol = series$volumes)[diffusion$inside, , drop = FALSE]
  values[!is.finite(values)] <- 0
  values
}

# Where lines start (voxels counted from 0) and along which peak. Several seeds of a voxel take its peaks in turn.
seeds_in <- function(diffusion, fa, peaks) {
  set.seed(tv_param("seed"))
  path <- tv_param_path("arquivo_sementes")
  if (is.null(path)) {
    chosen <- which(fa > tv_param("fa_minima"))
  } else {
    mask <- tv_read_mask(path)
    tv_same_grid(list(diffusion$volume, mask))
    chosen <- which(mask$data[diffusion$inside])
  }
  if (length(chosen) == 0) {
    tv_fail(
      if (is.null(path)) "Nenhum voxel passa da FA mínima. Diminua-a ou confira a tabela de gradientes."
      else "A máscara das sementes não toca a máscara de rastreamento. Confira as duas."
    )
  }
  each <- if (tv_param("jitter")) tv_param("sementes_por_voxel") else 1
  if (each < tv_param("sementes_por_voxel")) {
    tv_warn("Sem sortear o lugar, as sementes de um voxel seriam iguais: cada voxel tem uma, no centro.")
  }
  total <- length(chosen) * each
  kept <- if (total > tv_param("max_sementes")) sort(sample(total, tv_param("max_sementes"))) else seq_len(total)
  voxel <- chosen[(kept - 1) %/% each + 1]
  places <- arrayInd(diffusion$inside[voxel], diffusion$volume$dim) - 1
  if (tv_param("jitter")) places <- places + stats::runif(length(places), -0.5, 0.5)
  found <- pmax(1, rowSums(apply(peaks^2, c(1, 3), sum) > 0))
  list(places = places, peak = (kept - 1) %% each %% found[voxel] + 1, left_out = total - length(kept))
}

track_name <- function(path, extension) {
  sub("\\.nii(\\.gz)?$", paste0(".", extension), tv_derived_name(path, "fibras"))
}

verdict <- function(source, lengths, seeds, rules, batch) {
  paste0(
    length(lengths), if (length(lengths) == 1) " linha segue " else " linhas seguem ", source, " no modo ",
    if (rules$drawn) "probabilístico" else "determinístico", ", de ", nrow(seeds$places), " sementes",
    if (seeds$left_out) paste0(" (", seeds$left_out, " ficaram fora pelo máximo de sementes)"), ". ",
    "Metade delas passa de ", tv_number(stats::median(lengths)), " mm; as que não chegaram a ",
    tv_number(rules$shortest), " mm foram descartadas. A semente aleatória foi ", tv_param("seed"), ". ",
    if (batch < tv_param("lote")) {
      paste0("Os lotes tiveram ", batch, " linhas em vez de ", tv_param("lote"), ", para caber na memória. ")
    },
    if (grepl("tensor", source)) "Onde fibras se cruzam, o tensor pode ter trocado linhas de feixe. ",
    "As linhas são caminhos possíveis, não axônios: o número delas não mede quantas fibras há."
  )
}

tv_run(analysis())
