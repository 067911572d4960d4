#' id: espectroscopia-voxel-unico
#' title: Espectroscopia de RM de voxel único
#' summary: Na espectroscopia por ressonância magnética (MRS), alinha e soma os transientes, remove
#'   a água residual, ajusta uma base de metabólitos e dá a razão de cada um para um metabólito de
#'   referência, com seu limite de Cramér-Rao. Não dá concentrações absolutas.
#' description: O espectro pode ser DICOM (também o formato próprio da Siemens) ou texto. No texto, cada linha é um ponto do sinal no tempo, com a parte real e a imaginária; mais transientes são mais pares de colunas. O arquivo JSON ao lado traz SpectralWidth (Hz) e SpectrometerFrequency (MHz).
#' A base própria tem só NAA, creatina total (tCr) e colina total (tCho), e só os prótons que não se acoplam. Glutamato, mio-inositol, lactato e GABA precisam de uma base simulada para a sequência usada, no segundo arquivo: ou uma tabela de picos com as colunas metabolito, ppm, amplitude e largura_hz, ou os sinais no tempo, com duas colunas por metabólito, como NAA_re e NAA_im, e um JSON ao lado.
#' O limite de Cramér-Rao é o menor desvio-padrão que o ruído permite. Ele não conta os erros de uma base incompleta. As razões não são corrigidas pela relaxação: só se comparam entre exames com os mesmos tempos de eco e de repetição.
#' category: imagem
#' inputs: dicom, text, table | 1 | 2 | O espectro e, se houver, a base de metabólitos
#' param: formato | Formato do espectro | select | auto | options=auto:Automático, dicom:DICOM, texto:Texto
#'   com JSON ao lado, help=Automático: olha o começo do arquivo.
#' param: f0_mhz | Frequência do transmissor (MHz) | number | 0 | min=0, max=2000, help=Só entra
#'   quando o arquivo não a traz. São os hertz de 1 ppm: cerca de 123 a 3 T.
#' param: largura_hz | Largura espectral (Hz) | number | 0 | min=0, help=Só entra quando o arquivo
#'   não a traz. É o inverso do tempo entre dois pontos.
#' param: ppm_ref | Deslocamento da portadora (ppm) | number | 4.7 | min=-50, max=50, step=0.01,
#'   help=Onde fica a frequência do transmissor. Desloca o eixo inteiro. A água a 37 °C está em 4,7
#'   ppm.
#' param: sentido_eixo | Sentido do eixo | select | auto | options=auto:Automático, direto:Como
#'   está no arquivo, conjugado:Espelhado (conjugado), help=Aparelhos gravam o sinal de dois modos,
#'   um espelho do outro. Automático: ajusta os dois e fica com o que explica mais do espectro na
#'   janela.
#' param: alinhar_transientes | Alinhar os transientes | boolean | true | help=Corrige a frequência
#'   e a fase de cada transiente antes da soma. Sem isso, a deriva do aparelho alarga os picos.
#' param: alinhar_pontos | Pontos para alinhar | integer | 512 | min=16, help=Quantos pontos do
#'   começo do sinal entram na comparação. Depois deles há quase só ruído.
#' param: remover_agua | Remover a água residual | boolean | true | help=Decompõe o sinal em
#'   exponenciais amortecidas (HSVD) e subtrai as que caem na faixa da água.
#' param: agua_ppm_min | Faixa da água, de (ppm) | number | 4.2 | min=-50, max=50, step=0.01,
#'   help=Só as exponenciais entre os dois limites são subtraídas.
#' param: agua_ppm_max | Faixa da água, até (ppm) | number | 5.2 | min=-50, max=50, step=0.01,
#'   help=Precisa ser maior que o outro limite.
#' param: hsvd_componentes | Exponenciais do HSVD | integer | 25 | min=1, max=100, help=Quantas o
#'   sinal pode ter, contando metabólitos e ruído.
#' param: hsvd_pontos | Pontos do HSVD | integer | 1024 | min=64, max=4096, help=Quantos pontos do
#'   começo do sinal são decompostos. Devem bastar para que a água se apague; depois deles há quase
#'   só ruído.
#' param: base_origem | Base de metabólitos | select | singletos | options=singletos:NAA, tCr e
#'   tCho, fid:Sinais simulados no tempo, tabela:Tabela de picos, help=As duas últimas vêm no
#'   segundo arquivo.
#' param: largura_intrinseca_hz | Largura própria dos picos (Hz) | number | 1 | min=0, max=50,
#'   step=0.1, help=Largura à meia altura que cada pico da base NAA, tCr e tCho tem antes do
#'   alargamento ajustado. Nenhum pico fica mais estreito.
#' param: ajuste_ppm_min | Janela do ajuste, de (ppm) | number | 1.8 | min=-50, max=50, step=0.01,
#'   help=A janela muda as razões e os limites. Escolha-a antes de ver o espectro.
#' param: ajuste_ppm_max | Janela do ajuste, até (ppm) | number | 4.1 | min=-50, max=50, step=0.01,
#'   help=Precisa ser maior que o outro limite.
#' param: alargamento_gaussiano | Alargamento gaussiano | boolean | false | help=Ajusta também um
#'   alargamento gaussiano, além do lorentziano. Serve a picos de lados íngremes.
#' param: grau_linha_base | Grau da linha de base | integer | 2 | min=-1, max=10, help=Polinômio
#'   ajustado junto com os metabólitos. 0 é uma constante; -1 não ajusta nenhum.
#' param: fracao_ruido | Fração do ruído | number | 0.2 | min=0.02, max=0.5, step=0.01, help=Parte
#'   final do sinal em que só há ruído. Dela vem o desvio-padrão que entra nos limites.
#' param: metabolito_referencia | Metabólito de referência | string | tCr | help=As amplitudes são
#'   divididas pela dele. Escreva o nome como está na base.
#' param: limiar_crlb | Limite de Cramér-Rao para marcar (%) | number | 20 | min=1, max=1000,
#'   help=Metabólitos com um limite maior são marcados na tabela, nunca tirados: um metabólito
#'   ausente tem sempre um limite alto em %. Fonte: Kreis (2016).
#' tags: espectroscopia, MRS, metabólitos
#' estimatedTime: alguns segundos
#' references: Near J, Edden R, Evans CJ, et al. Frequency and phase drift correction of magnetic resonance spectroscopy data by spectral registration in the time domain. Magnetic Resonance in Medicine. 2015;73(1):44-50.
#' references: Barkhuijsen H, de Beer R, van Ormondt D. Improved algorithm for noniterative time-domain model fitting to exponentially damped magnetic resonance signals. Journal of Magnetic Resonance. 1987;73(3):553-557.
#' references: Govindaraju V, Young K, Maudsley AA. Proton NMR chemical shifts and coupling constants for brain metabolites. NMR in Biomedicine. 2000;13(3):129-153.
#' references: Cavassila S, Deval S, Huegen C, et al. Cramér-Rao bounds: an evaluation tool for quantitation. NMR in Biomedicine. 2001;14(4):278-283.
#' references: Kreis R. The trouble with quality filtering based on relative Cramér-Rao lower bounds. Magnetic Resonance in Medicine. 2016;75(1):15-18.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  exam <- read_exam()
  bands <- list(water = band("agua"), fit = band("ajuste"))
  basis <- read_basis(exam)
  reference <- match(tv_param("metabolito_referencia"), basis$names)
  if (is.na(reference)) {
    tv_fail(
      "A base não tem o metabólito de referência “", tv_param("metabolito_referencia"), "”. Ela tem: ", tv_listed(basis$names), "."
    )
  }

  tv_progress(20, "Alinhando e somando")
  summed <- combine(exam)
  tv_progress(40, "Ajustando")
  found <- quantify(summed$signal, exam, basis, bands)
  fit <- found$fits[[found$chosen]]
  table <- compare(fit, basis$names, reference)

  report(table, reference, found, exam)
  tv_progress(80, "Desenhando")
  tv_plot("Espectro e ajuste", draw_fit(fit), "A linha de baixo é o que o ajuste não explica.", height = 6)
  tv_plot_rows("Razões", table$Razão, "os de maior razão", function(i) {
    error <- table$`Limite da razão`[i]
    tv_draw_intervals(
      table$Metabólito[i], table$Razão[i], table$Razão[i] - error, table$Razão[i] + error,
      paste0("Razão para ", basis$names[reference], ", com o limite de Cramér-Rao"), reference = 0
    )
  })
  tv_table("Metabólitos", table, paste0(
    "Razões para ", basis$names[reference], ". Os limites são os de Cramér-Rao: o menor desvio-padrão que o ruído permite. Marcados ",
    "são os acima de ", tv_number(tv_param("limiar_crlb")), " %."
  ))
  tv_table("Sentido do eixo", data.frame(
    Sentido = SENSES[names(found$fits)], `Parte explicada do espectro (%)` = 100 * vapply(found$fits, `[[`, 0, "explained"),
    Usado = ifelse(names(found$fits) == found$chosen, "sim", "não"), check.names = FALSE
  ))
  if (!is.null(summed$table)) tv_table("Transientes", summed$table)
  tv_table("Registro do cálculo", record(exam, basis, found, fit))
}

SENSES <- c(direto = "como está no arquivo", conjugado = "espelhado")

# --- What is read ---

# The transients, a column of complex numbers for each, with "width" (Hz), "f0" (MHz) and where both came from.
read_exam <- function() {
  path <- tv_file()
  format <- tv_param("formato")
  set <- if (format != "texto") tv_read_dicom(path)
  if (is.null(set) && (format == "dicom" || is_binary(path)) || !is.null(set$pixels)) {
    tv_fail("“", basename(path), "” não é um espectro em DICOM. Escolha o arquivo da espectroscopia, não uma imagem do exame.")
  }
  exam <- if (is.null(set)) read_text(path) else read_dicom(set)
  if (!all(is.finite(exam$signals))) tv_fail("“", basename(path), "” tem pontos sem valor. Exporte o espectro de novo.")
  if (all(exam$signals == 0)) tv_fail("“", basename(path), "” só tem zeros. Confira se é o arquivo certo.")
  if (nrow(exam$signals) < 64) {
    tv_fail("“", basename(path), "” tem ", tv_counted(nrow(exam$signals), "ponto", "pontos"), ", e um espectro precisa de 64.")
  }
  exam$source <- c(
    width = if (is.null(exam$width)) "declarada no formulário" else "lida do arquivo",
    f0 = if (is.null(exam$f0)) "declarada no formulário" else "lida do arquivo"
  )
  if (is.null(exam$width)) exam$width <- tv_param("largura_hz")
  if (is.null(exam$f0)) exam$f0 <- tv_param("f0_mhz")
  missing <- c(if (exam$width <= 0) "a largura espectral (Hz)", if (exam$f0 <= 0) "a frequência do transmissor (MHz)")
  if (length(missing)) {
    tv_fail(
      "O arquivo não traz ", tv_enumeration(missing), ". Preencha ", if (length(missing) > 1) "os parâmetros" else "o parâmetro",
      ", ou ponha os campos SpectralWidth e SpectrometerFrequency no JSON ao lado."
    )
  }
  exam$seconds <- (seq_len(nrow(exam$signals)) - 1) / exam$width
  exam
}

is_binary <- function(path) any(readBin(path, "raw", 8192) == 0)

read_dicom <- function(set) {
  name <- basename(set$path)
  own <- function(field) as.numeric(tv_dicom_csa(set, field))[1]
  first <- function(...) Find(function(value) isTRUE(value > 0), list(...))
  voxels <- c(tv_dicom_value(set, "rows"), tv_dicom_value(set, "columns"))
  if (length(voxels) == 0) voxels <- c(own("Rows"), own("Columns"))
  if (any(voxels > 1, na.rm = TRUE)) tv_fail("“", name, "” tem espectros de vários voxels. Este cartão é para um só.")
  if (identical(tv_dicom_value(set, "signalDomain")[1], "FREQUENCY")) {
    tv_fail("“", name, "” guarda o espectro, não o sinal no tempo. Exporte do aparelho os dados sem processamento.")
  }
  if (!c(tv_dicom_value(set, "dataRepresentation"), "COMPLEX")[1] == "COMPLEX") {
    tv_fail("“", name, "” só tem uma parte do sinal, e o ajuste precisa da real e da imaginária. Exporte os dados complexos.")
  }
  numbers <- tv_dicom_spectrum(set)
  signal <- complex(real = numbers[c(TRUE, FALSE)], imaginary = numbers[c(FALSE, TRUE)])
  points <- first(tv_dicom_value(set, "dataPoints")[1], own("DataPointColumns"), length(signal))
  if (length(signal) %% points) tv_damaged(name)
  nanoseconds <- own("RealDwellTime")
  list(
    signals = matrix(signal, points), width = first(tv_dicom_value(set, "spectralWidth")[1], 1e9 / nanoseconds),
    f0 = first(tv_dicom_value(set, "transmitterFrequency")[1], own("ImagingFrequency"))
  )
}

read_text <- function(path) {
  sidecar <- tv_sidecar(path)
  numbers <- text_numbers(path)
  if (is.null(numbers) || ncol(numbers) %% 2) {
    tv_fail(
      "“", basename(path), "” não é um sinal em texto. Cada linha precisa ser um ponto no tempo, com a parte real e a ",
      "imaginária; mais transientes são mais pares de colunas."
    )
  }
  real <- c(TRUE, FALSE)
  list(
    signals = matrix(complex(real = numbers[, real], imaginary = numbers[, !real]), nrow(numbers)),
    width = tv_sidecar_numbers(sidecar, "SpectralWidth")[1], f0 = tv_sidecar_numbers(sidecar, "SpectrometerFrequency")[1]
  )
}

# The numbers of a text's lines, below whatever heads them; NULL when lines differ in their number.
text_numbers <- function(path) {
  # Some programs write an invisible mark at the start.
  lines <- sub("^[^!-~]+", "", tv_read_lines(path, warn = FALSE, encoding = "latin1"))
  first <- grep("^[-+.0-9][-+.,;eE0-9[:space:]]*$", lines)[1]
  if (is.na(first)) return(NULL)
  above <- sub("^#[[:space:]]*", "", lines[seq_len(first - 1)])
  lines <- lines[seq(first, length(lines))]
  lines <- lines[nzchar(lines)]
  # Only where something else divides the numbers is a comma decimal.
  divided <- grepl("[;[:space:]]", lines[1])
  if (divided && !grepl(",[[:space:]]", lines[1])) lines <- chartr(",", ".", lines)
  parts <- strsplit(lines, "[,;[:space:]]+")
  if (length(unique(lengths(parts))) > 1) return(NULL)
  numbers <- suppressWarnings(as.numeric(unlist(parts)))
  if (anyNA(numbers)) return(NULL)
  numbers <- matrix(numbers, length(lines), byrow = TRUE)
  # Some programs write the spectrum beside the signal, in columns headed "fft(real)" and "fft(imag)".
  headings <- c(strsplit(above, "[\t;,]+"), strsplit(above, "[,;[:space:]]+"))
  for (names in headings[lengths(headings) == ncol(numbers)]) {
    spectrum <- grepl("fft", names, ignore.case = TRUE)
    if (all(spectrum)) return(NULL)
    if (any(spectrum)) return(numbers[, !spectrum, drop = FALSE])
  }
  numbers
}

band <- function(name) {
  ends <- c(tv_param(paste0(name, "_ppm_min")), tv_param(paste0(name, "_ppm_max")))
  if (ends[1] >= ends[2]) {
    tv_fail(
      if (name == "agua") "A faixa da água" else "A janela do ajuste", " vai de ", tv_number(ends[1]), " a ", tv_number(ends[2]),
      " ppm. O primeiro limite precisa ser o menor."
    )
  }
  ends
}

# Single lines of protons that don't couple (Govindaraju et al. 2000), with their number. Total choline is mostly
# glycerophosphocholine (3.212 ppm) and phosphocholine (3.208).
SINGLETS <- data.frame(
  metabolito = c("NAA", "tCr", "tCr", "tCho"), ppm = c(2.008, 3.027, 3.913, 3.21), amplitude = c(3, 3, 2, 9)
)

# The signal of each metabolite in time, a column for each, as this exam would see it: what lies at higher ppm turns faster.
read_basis <- function(exam) {
  source <- tv_param("base_origem")
  if (source == "singletos") {
    if (length(tv_files()) > 1) tv_warn("O segundo arquivo não entrou no ajuste: a “Base de metabólitos” escolhida é a própria.")
    return(lines_in_time(cbind(SINGLETS, largura_hz = tv_param("largura_intrinseca_hz")), exam))
  }
  if (length(tv_files()) < 2) tv_fail("Falta a base de metabólitos. Escolha-a como segundo arquivo, depois do espectro.")
  data <- tv_read_table(tv_file(2))
  if (source == "fid") return(read_simulated(data, exam))
  wanted <- c(names(SINGLETS), "largura_hz")
  names(data) <- tolower(names(data))
  absent <- setdiff(wanted, names(data))
  if (length(absent)) {
    tv_fail("A tabela de picos não tem ", tv_enumeration(paste0("“", absent, "”")), ". Dê-lhe as colunas ", tv_enumeration(wanted), ".")
  }
  tv_columns(data, "base_origem", numeric = TRUE, chosen = wanted[-1])
  if (anyNA(data[wanted])) tv_fail("A tabela de picos tem células vazias. Complete-a e execute de novo.")
  lines_in_time(data, exam)
}

lines_in_time <- function(lines, exam) {
  names <- unique(lines$metabolito)
  speed <- 2i * pi * (lines$ppm - tv_param("ppm_ref")) * exam$f0 - pi * lines$largura_hz
  signals <- exp(outer(exam$seconds, speed)) * rep(lines$amplitude, each = length(exam$seconds))
  list(names = as.character(names), signals = signals %*% (outer(lines$metabolito, names, `==`) + 0))
}

read_simulated <- function(data, exam) {
  sidecar <- tv_sidecar(tv_file(2))
  told <- c(tv_sidecar_numbers(sidecar, "SpectralWidth")[1], tv_sidecar_numbers(sidecar, "SpectrometerFrequency")[1])
  if (length(told) < 2) {
    tv_fail(
      "Falta saber como a base foi simulada. Ponha ao lado dela um arquivo JSON de mesmo nome com SpectralWidth (Hz) e ",
      "SpectrometerFrequency (MHz)."
    )
  }
  own <- c(exam$width, exam$f0)
  if (any(abs(told / own - 1) > 0.01)) {
    tv_fail(
      "A base foi simulada com ", tv_number(told[1], 5), " Hz de largura a ", tv_number(told[2], 5), " MHz, e o exame tem ",
      tv_number(own[1], 5), " Hz a ", tv_number(own[2], 5), " MHz. Simule-a como o exame."
    )
  }
  parts <- sub("[_. ]*(re|real)$", "", grep("(re|real)$", names(data), ignore.case = TRUE, value = TRUE), ignore.case = TRUE)
  column <- function(name, ending) {
    at <- which(tolower(names(data)) %in% tolower(outer(paste0(name, c("_", ".", " ")), ending, paste0)))
    if (length(at) != 1) tv_fail("A base precisa de duas colunas por metabólito, como NAA_re e NAA_im. Confira as de “", name, "”.")
    data[[tv_columns(data, "base_origem", numeric = TRUE, chosen = names(data)[at])]]
  }
  if (length(parts) == 0) tv_fail("A base precisa de duas colunas por metabólito, como NAA_re e NAA_im.")
  signals <- vapply(parts, function(name) {
    complex(real = column(name, c("re", "real")), imaginary = column(name, c("im", "imag")))
  }, complex(nrow(data)))
  points <- length(exam$seconds)
  if (nrow(signals) < points) tv_fail("A base tem ", nrow(signals), " pontos, e o exame ", points, ". Simule-a com ao menos tantos.")
  signals <- signals[seq_len(points), , drop = FALSE]
  if (anyNA(signals)) tv_fail("A base tem células vazias. Complete-a e execute de novo.")
  # Simulators, too, write one of two mirror images; only in the right one do the lines lie in the window.
  inside <- in_band(frequencies(exam), band("ajuste"), exam)
  within <- function(signals) sum(Mod(stats::mvfft(signals)[inside, ])^2)
  list(names = parts, signals = if (within(Conj(signals)) > within(signals)) Conj(signals) else signals)
}

# --- What is done with the signal ---

# The frequency of each point of a spectrum, in Hz from the carrier, in the order of fft().
frequencies <- function(exam) {
  points <- length(exam$seconds)
  at <- seq_len(points) - 1
  (at - points * (at >= points / 2)) / points * exam$width
}

in_band <- function(hertz, band, exam) {
  ppm <- tv_param("ppm_ref") + hertz / exam$f0
  ppm >= band[1] & ppm <= band[2]
}

# The sum of the transients, after each was brought to the frequency and phase of the others.
combine <- function(exam) {
  signals <- exam$signals
  if (ncol(signals) == 1 || !tv_param("alinhar_transientes")) return(list(signal = rowSums(signals)))
  compared <- seq_len(min(nrow(signals), tv_param("alinhar_pontos")))
  aligned <- signals
  # At first all are compared with the first one, then with the sum.
  for (reference in list(signals[, 1], NULL)) {
    if (is.null(reference)) reference <- rowSums(aligned)
    shifts <- apply(signals, 2, function(signal) shift_between(signal[compared], reference[compared], exam))
    aligned <- signals * exp(1i * (2 * pi * outer(exam$seconds, shifts[1, ]) + rep(shifts[2, ], each = nrow(signals))))
  }
  degrees <- (shifts[2, ] - shifts[2, 1]) * 180 / pi
  list(signal = rowSums(aligned), table = data.frame(
    Transiente = seq_len(ncol(signals)), `Frequência (Hz)` = shifts[1, 1] - shifts[1, ],
    `Fase (graus)` = -((degrees + 180) %% 360 - 180), check.names = FALSE
  ))
}

# By how much (Hz, radians) a signal must turn to differ least from another: there, the product of the two has the highest
# peak in its spectrum.
shift_between <- function(signal, reference, exam) {
  product <- reference * Conj(signal)
  seconds <- exam$seconds[seq_along(product)]
  peak <- function(hertz) sum(product * exp(-2i * pi * hertz * seconds))
  step <- 0.25 / max(seconds)
  places <- seq(-MOST_DRIFT * exam$f0, MOST_DRIFT * exam$f0, step)
  best <- places[which.max(Mod(crossprod(exp(-2i * pi * outer(seconds, places)), product)))]
  best <- stats::optimize(function(hertz) Mod(peak(hertz)), best + c(-step, step), maximum = TRUE, tol = 1e-4)$maximum
  c(best, Arg(peak(best)))
}

# In ppm. Farther away noise might match better than the signal does.
MOST_DRIFT <- 0.2

# Cleans the signal and fits it, in one or both directions of the axis.
quantify <- function(signal, exam, basis, bands) {
  water <- if (tv_param("remover_agua")) exponentials(signal, exam)
  direction <- tv_param("sentido_eixo")
  fits <- lapply(c(direto = 1, conjugado = -1)[if (direction == "auto") names(SENSES) else direction], function(side) {
    removed <- if (!is.null(water)) in_band(side * water$hertz, bands$water, exam)
    clean <- signal - if (any(removed)) rowSums(water$signals[, removed, drop = FALSE]) else 0
    if (side < 0) clean <- Conj(clean)
    c(fit_metabolites(clean, exam, basis, bands$fit), removed = sum(removed))
  })
  list(fits = fits, chosen = names(which.max(vapply(fits, `[[`, 0, "explained"))))
}

# The damped exponentials that make up a signal (HSVD): how fast each turns, and its course. The poles come from the leading
# left singular vectors of the signal's Hankel matrix, shifted by a row.
exponentials <- function(signal, exam) {
  first <- signal[seq_len(min(length(signal), tv_param("hsvd_pontos")))]
  rows <- length(first) %/% 2
  count <- min(tv_param("hsvd_componentes"), rows - 1)
  starts <- round(seq(0, length(first) - rows, length.out = count))
  vectors <- matrix(first[outer(seq_len(rows), starts, `+`)], rows)
  for (round in 1:4) vectors <- hankel_product(first, hankel_product(Conj(first), qr.Q(qr(vectors))))
  vectors <- qr.Q(qr(vectors))
  upper <- vectors[-rows, , drop = FALSE]
  poles <- eigen(solve(Conj(t(upper)) %*% upper, Conj(t(upper)) %*% vectors[-1, , drop = FALSE]), only.values = TRUE)$values
  # Noise may seem to grow.
  poles <- poles / pmax(1, Mod(poles))
  poles <- poles[-log(Mod(poles)) * exam$width / pi < WIDEST * exam$f0]
  courses <- exp(outer(seq_along(signal) - 1, log(poles)))
  sizes <- qr.coef(qr(courses[seq_along(first), , drop = FALSE]), first)
  list(hertz = Arg(poles) / (2 * pi) * exam$width, signals = courses * rep(sizes, each = length(signal)))
}

# In ppm. Wider lines tell of noise in the first few points: they are huge and cancel each other, but not when only some are
# taken away.
WIDEST <- 1

# The product of a signal's Hankel matrix, whose columns are the signal from each point on, and vectors: a convolution.
hankel_product <- function(signal, vectors) {
  size <- nrow(vectors)
  reversed <- rbind(vectors[size:1, , drop = FALSE], matrix(0, length(signal) - size, ncol(vectors)))
  spectra <- stats::mvfft(reversed) * stats::fft(signal)
  stats::mvfft(spectra, inverse = TRUE)[size:length(signal), , drop = FALSE] / length(signal)
}

# The basis that explains the spectrum in the window best, with one shift, phase and broadening for all metabolites. Only
# shift and widths are searched: for given ones, amplitudes, phase and baseline follow.
fit_metabolites <- function(signal, exam, basis, window) {
  gaussian <- tv_param("alargamento_gaussiano")
  numbers <- length(basis$names) + 3 + gaussian + 2 * (tv_param("grau_linha_base") + 1)
  view <- view_of(window, exam, numbers)
  whole <- view$spectra(signal)
  seen <- view$without_baseline(whole)
  seconds <- exam$seconds
  broadened <- function(p) {
    basis$signals * exp((2i * pi * p[1] - pi * p[2]) * seconds - (pi * p[3] * seconds)^2 / (4 * log(2)))
  }
  solved <- function(p) best_amplitudes(view$without_baseline(view$spectra(broadened(p))), seen)

  # Hertz of shift, of Lorentzian and of Gaussian width.
  most <- c(MOST_SHIFT, 0.4, 0.4) * exam$f0
  free <- if (gaussian) 1:3 else 1:2
  unexplained <- function(p) 1 - solved(c(p, 0)[1:3])$explained / sum(Mod(seen)^2)
  starts <- expand.grid(seq(-1, 1, 0.1) * most[1], c(0.02, 0.05, 0.12) * exam$f0, 0.02 * exam$f0)
  starts <- as.matrix(starts)[, free]
  start <- starts[which.min(apply(starts, 1, unexplained)), ]
  found <- stats::nlminb(start, unexplained, lower = c(-most[1], 0, 0)[free], upper = most[free])
  p <- c(found$par, 0)[1:3]
  best <- solved(p)

  signals <- broadened(p)
  lines <- view$spectra(signals) * best$turn
  model <- drop(lines %*% best$amplitudes)
  rest <- drop(seen - view$without_baseline(as.matrix(model)))
  # How the spectrum answers to each number that was fitted.
  all <- drop(signals %*% best$amplitudes) * best$turn
  answers <- view$spectra(cbind(1i * all, seconds * all, 1i * seconds * all, if (p[3] > 0.01) seconds^2 * all))
  noise <- noise_of(signal)
  covariance <- bounds(view$without_baseline(cbind(lines, answers)), noise * sqrt(length(signal)))
  own <- seq_along(basis$names)
  list(
    explained = 1 - found$objective, amplitudes = best$amplitudes, covariance = covariance[own, own, drop = FALSE],
    noise = noise, residual = sqrt(sum(Mod(rest)^2) / (2 * length(rest) - numbers) / length(signal)),
    shift = p[1], widths = p[2:3], phase = Arg(best$turn),
    ppm = view$ppm, spectrum = Re(whole / best$turn)[, 1], rest = Re(rest / best$turn)
  )
}

# In ppm, for all metabolites together.
MOST_SHIFT <- 0.2

# What the window shows of signals (a column for each), and that without the baseline that fits it best. Stops when the window
# has fewer points than "needed".
view_of <- function(window, exam, needed) {
  hertz <- frequencies(exam)
  inside <- which(in_band(hertz, window, exam))
  inside <- inside[order(hertz[inside])]
  if (length(inside) < needed) {
    tv_fail(
      "A janela do ajuste tem ", tv_counted(length(inside), "ponto", "pontos"), " do espectro, pouco para esta base. Alargue a ",
      "janela, ou confira a frequência, a largura e o deslocamento da portadora."
    )
  }
  degree <- tv_param("grau_linha_base")
  baseline <- if (degree >= 0) qr.Q(qr(outer(seq(-1, 1, length.out = length(inside)), 0:degree, `^`)))
  list(
    ppm = tv_param("ppm_ref") + hertz[inside] / exam$f0,
    spectra = function(signals) stats::mvfft(as.matrix(signals))[inside, , drop = FALSE],
    without_baseline = function(spectra) {
      if (is.null(baseline)) spectra else spectra - baseline %*% (t(baseline) %*% spectra)
    }
  )
}

# The real amplitudes, and the phase that all share ("turn"), with which lines explain most of a spectrum. Among the phases
# the best one is an eigenvector.
best_amplitudes <- function(lines, seen) {
  size <- sqrt(colSums(Mod(lines)^2))
  lines <- lines / rep(size, each = nrow(lines))
  match <- Conj(t(lines)) %*% seen
  match <- cbind(Re(match), Im(match))
  answer <- tryCatch(solve(Re(Conj(t(lines)) %*% lines), match), error = function(e) {
    tv_fail(
      "Na janela do ajuste, dois metabólitos da base não se distinguem, ou um deles não tem sinal. Tire-o da base ou mude a janela."
    )
  })
  phases <- eigen(crossprod(match, answer), symmetric = TRUE)
  phase <- phases$vectors[, 1]
  # Turned by half a circle, all amplitudes change their sign.
  if (sum(answer %*% phase) < 0) phase <- -phase
  list(
    explained = phases$values[1], amplitudes = drop(answer %*% phase) / size, turn = complex(real = phase[1], imaginary = phase[2])
  )
}

# The standard deviation of the real and of the imaginary part at the signal's end.
noise_of <- function(signal) {
  last <- utils::tail(signal, ceiling(tv_param("fracao_ruido") * length(signal)))
  stats::sd(c(Re(last - mean(last)), Im(last - mean(last))))
}

# The least covariance that noise allows (Cramér-Rao), from the answers of the spectrum, a column for each number. "noise" is
# the standard deviation of its real and of its imaginary part.
bounds <- function(answers, noise) {
  size <- sqrt(colSums(Mod(answers)^2))
  scaled <- answers / rep(size, each = nrow(answers))
  inverse <- tryCatch(solve(Re(Conj(t(scaled)) %*% scaled)), error = function(e) matrix(NA_real_, length(size), length(size)))
  noise^2 * inverse / outer(size, size)
}

# --- What is told ---

compare <- function(fit, names, reference) {
  amplitude <- fit$amplitudes
  variance <- diag(fit$covariance)
  ratio <- amplitude / amplitude[reference]
  # Both errors count, and that they go together.
  spread <- variance - 2 * ratio * fit$covariance[, reference] + ratio^2 * variance[reference]
  percent <- 100 * sqrt(variance) / abs(amplitude)
  data.frame(
    Metabólito = names, Razão = ratio, `Limite da razão` = sqrt(pmax(0, spread)) / abs(amplitude[reference]),
    `Amplitude (unidades do aparelho)` = amplitude, `Limite da amplitude (%)` = percent,
    Marcado = ifelse(percent %in% NA | percent > tv_param("limiar_crlb"), "sim", "não"), check.names = FALSE
  )
}

report <- function(table, reference, found, exam) {
  fit <- found$fits[[found$chosen]]
  name <- table$Metabólito[reference]
  others <- table[-reference, ]
  said <- paste0(others$Metabólito, "/", name, " = ", tv_number(others$Razão), " ± ", tv_number(others$`Limite da razão`, 2))
  for (i in seq_len(min(5, nrow(others)))) {
    tv_metric(paste0(others$Metabólito[i], "/", name), others$Razão[i], NULL, paste("±", tv_number(others$`Limite da razão`[i], 2)))
  }
  flagged <- table$Metabólito[table$Marcado == "sim"]
  tv_metric("Parte explicada do espectro", 100 * fit$explained, "%")
  # The width of a line that is both (Olivero & Longbothum 1977).
  broadening <- 0.5346 * fit$widths[1] + sqrt(0.2166 * fit$widths[1]^2 + fit$widths[2]^2)
  tv_metric("Alargamento dos picos", broadening, "Hz")
  tv_metric("Metabólitos marcados", length(flagged), NULL, paste("de", nrow(table)))
  tv_text("Resultado", paste0(
    if (nrow(others)) paste0(tv_listed(said, 6), " (± o limite de Cramér-Rao). "), "O ajuste explica ", tv_number(100 * fit$explained),
    " % do espectro na janela, fora a linha de base. ",
    if (length(flagged)) {
      paste0("Acima do limite de ", tv_number(tv_param("limiar_crlb")), " %: ", tv_listed(flagged), ". ")
    },
    "São razões de sinal, sem correção pela relaxação, e não concentrações."
  ))

  if (table$Marcado[reference] == "sim") {
    tv_warn("O metabólito de referência, ", name, ", está acima do limite de Cramér-Rao: todas as razões são incertas.")
  }
  explained <- vapply(found$fits, `[[`, 0, "explained")
  if (length(explained) > 1 && min(explained) > 0.7 * max(explained)) {
    tv_warn("Os dois sentidos do eixo explicam quase o mesmo. Veja no protocolo qual é o certo, e escolha-o em “Sentido do eixo”.")
  }
  excess <- fit$residual / fit$noise
  if (isTRUE(excess > 1.5)) {
    tv_warn(
      "O que o ajuste deixa é ", tv_number(excess, 2), " vezes o ruído do fim do sinal: há no espectro algo que a base não tem. Os ",
      "erros são maiores que os limites."
    )
  }
  if (isTRUE(excess < 0.67)) {
    tv_warn(
      "O fim do sinal varia mais que o que o ajuste deixa: ali ainda há sinal, e os limites saíram altos demais. Baixe a “Fração do ",
      "ruído”."
    )
  }
  if (abs(fit$shift) > 0.99 * MOST_SHIFT * exam$f0) {
    tv_warn("O ajuste deslocou o espectro até o máximo de ", tv_number(MOST_SHIFT), " ppm. Confira o “Deslocamento da portadora”.")
  }
}

draw_fit <- function(fit) {
  colours <- c("grey55", tv_palette(2))
  tv_legend(c("Espectro", "Ajuste", "Resíduo"), colours, lty = 1)
  model <- fit$spectrum - fit$rest
  # The residual stands below, on the same scale.
  rest <- fit$rest - max(fit$rest) + min(fit$spectrum, model) - 0.05 * diff(range(model))
  tv_frame(
    rev(range(fit$ppm)), range(fit$spectrum, model, rest), "Deslocamento químico (ppm)", "Parte real (unidades do aparelho)"
  )
  graphics::lines(fit$ppm, fit$spectrum, col = colours[1], lwd = 2.5)
  graphics::lines(fit$ppm, model, col = colours[2])
  graphics::lines(fit$ppm, rest, col = colours[3], lwd = 1)
}

record <- function(exam, basis, found, fit) {
  row <- function(name, value, unit = "", source = "") {
    data.frame(Grandeza = name, Valor = if (is.character(value)) value else tv_number(value, 5), Unidade = unit, Origem = source)
  }
  range <- function(name) paste(tv_number(band(name)), collapse = " a ")
  count <- ncol(exam$signals)
  aligned <- count > 1 && tv_param("alinhar_transientes")
  built_in <- tv_param("base_origem") == "singletos"
  rbind(
    row("Frequência do transmissor", exam$f0, "MHz", exam$source[["f0"]]),
    row("Largura espectral", exam$width, "Hz", exam$source[["width"]]),
    row("Portadora", tv_param("ppm_ref"), "ppm", "parâmetro"),
    row("Transientes somados", as.character(count), "", if (aligned) "alinhados em frequência e fase" else "sem alinhamento"),
    row(
      "Exponenciais subtraídas como água", as.character(fit$removed), "",
      if (tv_param("remover_agua")) paste("HSVD, de", range("agua"), "ppm") else "remoção desligada"
    ),
    row("Sentido do eixo", SENSES[[found$chosen]], "", if (length(found$fits) > 1) "o que explica mais" else "parâmetro"),
    row("Base", tv_listed(basis$names), "", if (built_in) "Govindaraju et al. (2000)" else basename(tv_file(2))),
    row("Janela do ajuste", range("ajuste"), "ppm", "parâmetro"),
    row("Grau da linha de base", as.character(tv_param("grau_linha_base")), "", "parâmetro"),
    row("Deslocamento de todos os picos", fit$shift / exam$f0, "ppm", "ajuste"),
    row("Fase", fit$phase * 180 / pi, "graus", "ajuste"),
    row("Alargamento lorentziano", fit$widths[1], "Hz", "ajuste"),
    if (tv_param("alargamento_gaussiano")) row("Alargamento gaussiano", fit$widths[2], "Hz", "ajuste"),
    row("Desvio-padrão do ruído, por canal", fit$noise, "unidades do aparelho", "fim do sinal"),
    row("Desvio-padrão do resíduo, por canal", fit$residual, "unidades do aparelho", "ajuste")
  )
}

tv_run(analysis())
