#' id: eeg-tempo-frequencia
#' title: Plano tempo-frequência por tentativa (Morlet, multitaper, Hilbert)
#' summary: Faz a análise tempo-frequência por wavelets, multitaper ou Hilbert: mostra como a
#'   potência de cada ritmo muda em torno de um evento (ERSP, ERD/ERS), separa a parte evocada da
#'   induzida e mede se a fase se repete entre tentativas (ITC). Também testa o acoplamento
#'   fase-amplitude (PAC).
#' description: Use depois da higiene e da correção dos olhos: uma piscada que acompanha o estímulo aparece aqui como um ritmo lento.
#' A potência evocada é a da resposta média de cada condição; a induzida é o que sobra nas tentativas quando se tira essa resposta. A consistência da fase vai sem o viés de ter poucas tentativas: fica em torno de 0 quando a fase é aleatória e chega a 1 quando é sempre a mesma.
#' Os mapas descrevem um registro. Para saber se uma mudança vale para um grupo, compare os participantes entre si.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Registro com eventos, já limpo: sinal convertido
#'   (sinal.json), registro de M/EEG ou tabela com um canal por coluna
#' param: condicao | Condição | string |  | help=Rótulo exato dos eventos analisados. Vazio junta
#'   todas as condições em uma análise; o resultado diz que marcas não contaram como condição, e a
#'   ficha do plano, quantas tentativas há de cada uma.
#' param: janela_pre | Tempo antes do evento (s) | number | 1 | min=0.1, max=20, step=0.1,
#'   help=Precisa cobrir com folga a linha de base.
#' param: janela_pos | Tempo depois do evento (s) | number | 1.5 | min=0.1, max=60, step=0.1,
#'   help=Até onde vai cada época.
#' param: normalizacao | Comparação com a linha de base | select | db | options=db:Decibéis, percentual:Mudança
#'   em % (ERD/ERS), z:Escore z, pela variação da linha de base entre tentativas, nenhuma:Nenhuma:
#'   potência bruta, help=Feita depois da média das tentativas. Cada tabela e cada figura diz qual
#'   foi, e com que linha de base.
#' param: base_ini | Início da linha de base (s) | number | -0.5 | step=0.05, help=Em relação ao
#'   evento, dentro do tempo antes dele.
#' param: base_fim | Fim da linha de base (s) | number | -0.1 | step=0.05, help=Antes de zero.
#'   Terminar em −0,1 s mantém a resposta fora da própria referência.
#' param: erd_ini | Início da janela de ERD/ERS (s) | number | 0.3 | step=0.05, help=Onde a mudança
#'   de cada banda é medida, depois do evento.
#' param: erd_fim | Fim da janela de ERD/ERS (s) | number | 1 | step=0.05, help=Dentro da época.
#' param: canais | Canais | columns |  | help=Canais analisados, separados por vírgula, como “C3,
#'   C4”. Vazio analisa todos os de sinal cerebral; marcadores e canais auxiliares ficam de fora.
#' param: canal_destaque | Canal das figuras | column |  | help=Canal dos planos e do
#'   comodulograma. Vazio usa o de fase mais consistente entre as tentativas.
#' param: metodo | Método | select | morlet | options=morlet:Ondaleta complexa de Morlet, multitaper:Multitaper
#'   de Slepian em janela deslizante, hilbert:Hilbert por banda (sinal analítico), help=Morlet e
#'   Hilbert dão a amplitude na mesma escala. O multitaper estima a potência com menos variância, o
#'   que ajuda acima de 30 Hz; a consistência da fase usa só o seu primeiro taper.
#' param: freq_min | Primeira frequência (Hz) | number | 4 | min=0.1, step=0.5, help=Frequências
#'   muito baixas pedem épocas longas e muito preenchimento.
#' param: freq_max | Última frequência (Hz) | number | 45 | min=0.1, step=0.5, help=É reduzida, com
#'   aviso, quando a taxa de amostragem não a alcança.
#' param: n_frequencias | Número de frequências | integer | 30 | min=2, max=500, help=Entre a
#'   primeira e a última. Multiplica o tamanho dos planos e o tempo da análise.
#' param: escala_frequencia | Espaço entre as frequências | select | log | options=log:Logarítmico, linear:Linear,
#'   help=A logarítmica é a convenção da eletrofisiologia e põe mais frequências na parte baixa;
#'   por isso as médias por banda pesam de outra forma do que na linear.
#' param: ciclos_baixa | Ciclos na primeira frequência | number | 3 | min=1, max=50, step=0.5,
#'   help=Duração da ondaleta, ou da janela do multitaper. Poucos ciclos separam bem no tempo e mal
#'   na frequência.
#' param: ciclos_alta | Ciclos na última frequência | number | 8 | min=1, max=50, step=0.5,
#'   help=Entre as duas, o número de ciclos muda em passos iguais.
#' param: suavizacao_multitaper | Suavização do multitaper (Hz) | number | 0 | min=0, step=0.5,
#'   help=Quantos Hz para cada lado são juntados. 0 usa um quarto da frequência, no mínimo 1 Hz.
#'   Mais suavização permite mais tapers.
#' param: largura_hilbert | Largura da banda no método Hilbert | number | 0.5 | min=0.05, max=1.5,
#'   step=0.05, help=Parte da frequência central: com 0,5 a banda de 10 Hz vai de 7,5 a 12,5 Hz.
#' param: calcular_pac | Medir o acoplamento fase-amplitude | boolean | true | help=Testa se a
#'   amplitude de uma banda rápida segue a fase de uma lenta, contra deslocamentos circulares.
#'   Desligado, a análise é mais curta.
#' param: pac_fase_lo | Banda da fase: início (Hz) | number | 4 | min=0.5, step=0.5, help=Do ritmo
#'   lento, que modula.
#' param: pac_fase_hi | Banda da fase: fim (Hz) | number | 8 | min=0.5, step=0.5, help=Uma banda
#'   estreita define melhor a fase.
#' param: pac_amp_lo | Banda da amplitude: início (Hz) | number | 30 | min=1, step=1, help=Do ritmo
#'   rápido, que é modulado.
#' param: pac_amp_hi | Banda da amplitude: fim (Hz) | number | 80 | min=1, step=1, help=A banda
#'   precisa ter pelo menos o dobro da maior frequência da fase, para caber a modulação. É reduzida
#'   quando a taxa de amostragem não a alcança.
#' param: pac_surrogatos | Deslocamentos ao acaso | integer | 200 | min=20, max=10000, help=Quantas
#'   vezes a amplitude é deslocada em círculo dentro de cada tentativa. Com 200, o menor p possível
#'   é 0,005.
#' param: comodulograma | Desenhar o comodulograma | boolean | false | help=O acoplamento de muitos
#'   pares de bandas, em um canal. É uma figura para explorar, sem teste: não escolha nela as
#'   bandas que vai testar nos mesmos dados.
#' param: limiar_rejeicao | Rejeitar épocas acima de | number | 0 | min=0, help=No EEG em
#'   microvolts, no MEG em teslas, a partir da linha de base, para cima ou para baixo e em qualquer
#'   canal. 0 não descarta nada.
#' param: preenchimento | Preenchimento (s) | number | 0 | min=0, max=60, step=0.1, help=Sinal real
#'   cortado a mais de cada lado da época, usado só no cálculo, para que as bordas não pareçam uma
#'   resposta. 0 usa quatro desvios-padrão da ondaleta mais longa.
#' param: passo_saida_ms | Passo do tempo (ms) | number | 10 | min=0, max=1000, step=1, help=Depois
#'   do cálculo, o plano guarda um ponto a cada tantos ms; 0 guarda todas as amostras. É a forma
#'   mais barata de diminuir o plano, porque a resolução real é a da ondaleta.
#' param: memoria_max_mb | Memória para os planos (MB) | number | 1024 | min=1, help=Acima disso a
#'   análise nem começa, e diz o que diminui os planos. O número de tentativas não os aumenta.
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de um CSV ou TSV como o
#'   events.tsv do BIDS (onset em segundos, duration, trial_type). Vazio usa os eventos do próprio
#'   registro, ou os códigos do canal de marcadores.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. Necessária para uma tabela sem coluna do tempo.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa os deslocamentos ao acaso do acoplamento:
#'   os mesmos dados dão o mesmo p em toda execução.
#' tags: eeg, meg, ieeg, sinais, tempo-frequência, ritmos, eventos
#' estimatedTime: cerca de um minuto
#' tempoLimiteMin: 60
#' references: Tallon-Baudry C, Bertrand O, Delpuech C, Pernier J. Oscillatory gamma-band (30-70 Hz) activity induced by a visual search task in humans. J Neurosci. 1997;17(2):722-734.
#' references: Pfurtscheller G, Lopes da Silva FH. Event-related EEG/MEG synchronization and desynchronization: basic principles. Clin Neurophysiol. 1999;110(11):1842-1857.
#' references: Tort ABL, Komorowski R, Eichenbaum H, Kopell N. Measuring phase-amplitude coupling between neuronal oscillations of different frequencies. J Neurophysiol. 2010;104(2):1195-1210.
#' references: Vinck M, van Wingerden M, Womelsdorf T, Fries P, Pennartz CMA. The pairwise phase consistency: a bias-free measure of rhythmic neuronal synchronization. Neuroimage. 2010;51(1):112-122.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_in_microvolts(tv_brain_channels(tv_chosen_signal()))
  if (is.null(tv_param("condicao"))) recording <- tv_only_conditions(recording)
  plan <- planned(recording)
  check_room(recording, plan)
  trials <- choose_trials(recording, plan)
  recording$channels <- recording$channels[trials$alive, ]
  channels <- recording$channels$label
  highlight <- chosen_channel(channels)
  found <- measure(recording, plan, trials)
  found$changes <- lapply(c(total = "total", evoked = "evoked", induced = "induced"), function(which) {
    tv_over_baseline(found$planes, which, plan$how, plan$base)
  })
  found$bands <- band_changes(found, plan, channels, trials$count)
  found$coupled <- judge_coupling(found$coupling, channels)
  found$peak <- locked_peak(found$planes, channels)
  found$highlight <- if (is.null(highlight)) most_locked(found$planes) else highlight

  tell_numbers(found, plan, trials)
  tv_text("Resultado", report(found, plan, trials))
  tv_progress(85, "Desenhando")
  unit <- unit_of(plan, recording$channels$unit[found$highlight])
  draw_planes(found, plan, trials, channels[found$highlight], unit)
  if (plan$how != "nenhuma") draw_bands(found$bands, channels, plan)
  if (!is.null(found$coupled)) draw_profile(found, channels, plan)
  if (tv_param("comodulograma")) explore_coupling(recording, plan, trials, found$highlight)
  list_numbers(found, plan, trials, recording, unit)
}

tell_numbers <- function(found, plan, trials) {
  if (plan$how != "nenhuma") {
    strongest <- found$bands[which.max(abs(found$bands$total)), ]
    tv_metric("Maior mudança de potência", strongest$total, plan$unit, paste0(
      strongest$band, " em ", strongest$channel, ", de ", span(plan$erd), " s depois do evento"
    ))
  }
  peak <- found$peak
  tv_metric("Maior consistência da fase", peak$value, description = paste0(
    tv_number(plan$frequencies[peak$frequency]), " Hz em ", peak$channel, ", ", tv_number(peak$time), " s depois do evento"
  ))
  if (!is.null(found$coupled)) {
    first <- found$coupled[which.max(found$coupled$z), ]
    tv_metric("Acoplamento fase-amplitude", first$index, description = paste0(
      "Índice de modulação em ", first$channel, "; ao acaso, ", tv_number(first$chance), "; ", tv_p(first$corrected)
    ))
  }
  tv_metric("Tentativas", trials$count)
}

draw_planes <- function(found, plan, trials, name, unit) {
  time <- found$planes$time
  plane <- function(values) values[, , found$highlight]
  least <- if (plan$how == "nenhuma") 0 else max(found$bands$chance[found$bands$channel == name], na.rm = TRUE)
  tv_plot("Potência induzida", draw_plane(time, plan, plane(found$changes$induced), unit, least), paste0(
    name, "; ", plan$compared, ". O que muda nas tentativas, sem a resposta média. Tracejado: o evento",
    if (plan$how != "nenhuma") "; barra preta: a linha de base; pontilhado: o que mais desce, sem teste", "."
  ))
  # An average of so many trials has some power left even when nothing is evoked.
  left <- 2 * log(1000) / trials$count
  least <- switch(plan$how, db = 10 * log10(1 + left), percentual = 100 * left, z = left, 0)
  tv_plot("Potência evocada", draw_plane(time, plan, plane(found$changes$evoked), unit, least), paste0(
    name, "; ", plan$compared, if (plan$how != "nenhuma") ": o que a resposta média acrescenta à potência total", "."
  ))
  chance <- by_chance(trials$count, 0.001)
  tv_plot("Consistência da fase", draw_plane(time, plan, plane(found$planes$consistency), "", min(1, 2 * chance)), paste0(
    name, "; sem o viés de ter poucas tentativas. 0: fase aleatória; 1: sempre a mesma. Ao acaso, um ponto em mil passa de ",
    tv_number(chance, 2), "."
  ))
}

list_numbers <- function(found, plan, trials, recording, unit) {
  name <- recording$channels$label[found$highlight]
  tv_table("Mudança por banda", band_table(found$bands, plan, recording), paste0("De ", span(plan$erd), " s; ", plan$compared, "."))
  if (!is.null(found$coupled)) {
    tv_table("Acoplamento por canal", coupling_table(found$coupled), paste0(
      "Fase de ", span(plan$slow), " Hz, amplitude de ", span(plan$fast), " Hz. 0° é o pico do ritmo lento. O p corrigido vale para todos os ",
      "canais juntos."
    ))
  }
  tv_table("Plano do canal das figuras", plane_table(found, plan, unit), paste0(name, "; ", plan$compared, "."))
  tv_table("Ficha do plano", sheet(plan, trials, recording))
  tv_table("Frequências", data.frame(
    `Frequência (Hz)` = plan$frequencies, Ciclos = plan$cycles, `Alcance para cada lado (s)` = plan$reach,
    Tapers = vapply(plan$kernels, function(kernel) ncol(kernel$waves), 0L), check.names = FALSE
  ))
  tv_save_model("Planos de todos os canais", c(found$planes, list(frequency = plan$frequencies)), paste(
    "Para o R: potências brutas e consistência da fase, por tempo, frequência e canal."
  ))
}

# Above this part of the sampling rate, a rhythm can't be told from its mirror image beyond half the rate.
HIGHEST <- 0.4

# What the parameters ask for, checked against the recording.
planned <- function(recording) {
  rate <- recording$rate
  plan <- c(asked_windows(), frequency_grid(rate))
  check_size(recording, plan)
  how <- tv_param("normalizacao")
  lowest <- plan$frequencies[1]
  if (how != "nenhuma" && diff(plan$base) < 1 / lowest) {
    tv_warn(
      "A linha de base é mais curta que um ciclo de ", tv_number(lowest), " Hz: nas frequências mais baixas ela é pouco segura. Use uma ",
      "linha de base mais longa ou uma primeira frequência mais alta."
    )
  }
  padding <- tv_param("preenchimento")
  if (padding == 0) padding <- (ceiling(max(plan$reach) * rate) + 1) / rate
  # Both windows must be seen whole by some kernel.
  if (padding + min(plan$base[1] - plan$window[1], plan$window[2] - plan$erd[2]) < min(plan$reach)) {
    tv_fail("O preenchimento é curto demais para estas frequências. Deixe-o em 0, ou comece em uma frequência mais alta.")
  }
  compared <- c(
    db = "decibéis", percentual = "mudança em %", z = "escore z", nenhuma = "potência bruta"
  )[[how]]
  if (how != "nenhuma") compared <- paste0(compared, " em relação à linha de base de ", span(plan$base), " s")
  unit <- c(db = "dB", percentual = "%", z = "desvios", nenhuma = "")[[how]]
  c(plan, list(padding = padding, how = how, unit = unit, compared = compared), coupled_bands(rate))
}

# The epoch, its baseline and the window of the ERD/ERS, from and to in seconds, and the step of the time.
asked_windows <- function() {
  window <- c(-tv_param("janela_pre"), tv_param("janela_pos"))
  base <- c(tv_param("base_ini"), tv_param("base_fim"))
  erd <- c(tv_param("erd_ini"), tv_param("erd_fim"))
  step <- tv_param("passo_saida_ms") / 1000
  if (base[1] >= base[2] || base[1] < window[1] || base[2] >= 0) {
    tv_fail(
      "A linha de base precisa começar antes de terminar, caber nos ", tv_number(-window[1]), " s antes do evento e terminar antes ",
      "de zero; veio de ", span(base), " s. Corrija-a, ou aumente o tempo antes do evento."
    )
  }
  if (erd[1] >= erd[2] || erd[1] < 0 || erd[2] > window[2]) {
    tv_fail(
      "A janela de ERD/ERS precisa ficar entre 0 e ", tv_number(window[2]), " s, o fim da época; veio de ", span(erd), " s. Corrija-a, ",
      "ou aumente o tempo depois do evento."
    )
  }
  if (step > min(diff(base), diff(erd)) / 2) {
    tv_fail("O passo do tempo é longo demais para a linha de base ou a janela de ERD/ERS. Escolha um mais curto, como 10 ms.")
  }
  list(window = window, base = base, erd = erd, step = step)
}

# The frequencies with their kernels.
frequency_grid <- function(rate) {
  ends <- c(tv_param("freq_min"), tv_param("freq_max"))
  if (ends[2] > HIGHEST * rate) {
    ends[2] <- HIGHEST * rate
    tv_warn("Com ", tv_number(rate, 6), " amostras por segundo, a última frequência passou a ser ", tv_number(ends[2]), " Hz.")
  }
  if (ends[1] >= ends[2]) {
    tv_fail(
      "A primeira frequência, ", tv_number(ends[1]), " Hz, precisa ficar abaixo da última, ", tv_number(ends[2]), " Hz. Corrija as duas."
    )
  }
  method <- tv_param("metodo")
  smoothing <- tv_param("suavizacao_multitaper")
  least <- if (smoothing > 0) smoothing else max(1, ends[1] / 4)
  if (method == "multitaper" && least >= ends[1]) {
    tv_fail(
      "O multitaper juntaria ", tv_number(least), " Hz para cada lado, e a primeira frequência é de ", tv_number(ends[1]), " Hz. Comece mais ",
      "acima ou suavize menos."
    )
  }
  even <- seq(0, 1, length.out = tv_param("n_frequencias"))
  frequencies <- if (tv_param("escala_frequencia") == "log") ends[1] * (ends[2] / ends[1])^even else ends[1] + diff(ends) * even
  # Rounding must not move one into the band below.
  frequencies <- signif(frequencies, 10)
  cycles <- tv_param("ciclos_baixa") + (tv_param("ciclos_alta") - tv_param("ciclos_baixa")) * even
  kernels <- tv_frequency_kernels(rate, frequencies, method, cycles, smoothing, tv_param("largura_hilbert"))
  list(
    method = method, frequencies = frequencies, cycles = if (method == "hilbert") NA else cycles, kernels = kernels,
    reach = vapply(kernels, `[[`, 0, "reach")
  )
}

# The bands of the phase-amplitude coupling, or nothing when it isn't wanted or can't be measured.
coupled_bands <- function(rate) {
  if (!tv_param("calcular_pac")) return(NULL)
  slow <- c(tv_param("pac_fase_lo"), tv_param("pac_fase_hi"))
  fast <- c(tv_param("pac_amp_lo"), tv_param("pac_amp_hi"))
  if (slow[1] >= slow[2] || fast[1] >= fast[2] || slow[2] >= fast[1]) {
    tv_fail(
      "No acoplamento, cada banda precisa começar antes de terminar, e a da fase (", span(slow), " Hz) ficar abaixo da banda da ",
      "amplitude (", span(fast), " Hz). Corrija-as."
    )
  }
  fast[2] <- min(fast[2], HIGHEST * rate)
  if (diff(fast) < 2 * slow[2]) {
    tv_warn(
      "O acoplamento não foi medido: a banda da amplitude precisa ter pelo menos ", tv_number(2 * slow[2]), " Hz de largura, o dobro da ",
      "maior frequência da fase", if (fast[2] < tv_param("pac_amp_hi")) {
        paste0(", e este registro só alcança ", tv_number(HIGHEST * rate), " Hz")
      }, ". Escolha outras bandas."
    )
    return(NULL)
  }
  list(slow = slow, fast = fast)
}

# Four planes for each channel, of 8 bytes a number.
check_size <- function(recording, plan) {
  times <- diff(plan$window) / max(plan$step, 1 / recording$rate) + 1
  size <- 4 * 8 * times * length(plan$frequencies) * nrow(recording$channels) / 1e6
  if (size > tv_param("memoria_max_mb")) {
    tv_fail(
      "Os planos teriam ", tv_number(size), " MB, e o limite é de ", tv_number(tv_param("memoria_max_mb"), 6), " MB. Aumente o passo do tempo, ",
      "diminua o número de frequências ou escolha menos canais."
    )
  }
}

chosen_channel <- function(channels) {
  name <- tv_param("canal_destaque")
  if (!is.null(name)) tv_listed_channels(name, channels)[1]
}

# The epochs of some channels, with their padding.
cut_epochs <- function(recording, plan, channels) {
  recording$channels <- recording$channels[channels, ]
  tv_epochs(recording, tv_param("condicao"), plan$window[1] - plan$padding, plan$window[2] + plan$padding)
}

channel_groups <- function(recording, plan) {
  samples <- (diff(plan$window) + 2 * plan$padding) * recording$rate * max(1, nrow(recording$events))
  tv_channel_groups(nrow(recording$channels), samples)
}

# Stops where the recording is cut into epochs that end before the kernels have seen enough, and says what would fit.
check_room <- function(recording, plan) {
  needed <- abs(plan$window) + plan$padding
  room <- tv_room(recording, tv_param("condicao"), needed[1], needed[2])
  if (length(recording$breaks) == 0 || all(room + 1.5 / recording$rate >= needed)) return(invisible())
  seen <- plan$frequencies[plan$reach <= min(room - abs(plan$window))]
  shorter <- floor(100 * (room - plan$padding)) / 100
  outside <- any(shorter < c(-plan$base[1], plan$erd[2]))
  tv_fail(
    "Sem interrupção, o registro tem ", tv_number(room[1]), " s antes do evento e ", tv_number(room[2]), " s depois, e esta análise pede ",
    tv_number(needed[1]), " e ", tv_number(needed[2]), " s. Corte épocas desse tamanho",
    if (length(seen) > 1) paste0(", comece em ", tv_number(ceiling(10 * min(seen)) / 10), " Hz"),
    if (all(shorter >= 0.2)) {
      paste0(
        ", ou analise no máximo ", tv_number(shorter[1]), " s antes e ", tv_number(shorter[2]), " s depois",
        if (outside) ", com a linha de base e a janela de ERD/ERS dentro disso"
      )
    }, "."
  )
}

# Which channels have a signal, and which epochs are whole, quiet enough and not the only one of their condition.
choose_trials <- function(recording, plan) {
  away <- NULL
  for (group in channel_groups(recording, plan)) {
    tv_progress(10 * group[1] / nrow(recording$channels), "Procurando épocas com artefatos")
    epochs <- cut_epochs(recording, plan, group)
    broken <- !is.finite(colSums(epochs$data))
    shown <- tv_baseline(epochs, plan$base[1], plan$base[2])
    shown$data <- shown$data[shown$time >= plan$window[1] & shown$time <= plan$window[2], , , drop = FALSE]
    away <- rbind(away, replace(tv_epoch_heights(shown), broken, Inf))
  }
  still <- rowSums(away > 0 & away < Inf) == 0
  if (all(still)) tv_fail("Nenhum canal tem sinal em torno dos eventos. Confira o registro e os canais escolhidos.")
  if (any(still)) tv_warn("Ficaram de fora os canais sem sinal: ", tv_enumeration(recording$channels$label[still]), ".")
  limit <- tv_param("limiar_rejeicao")
  highest <- apply(away[!still, , drop = FALSE], 2, max)
  broken <- highest == Inf
  loud <- !broken & limit > 0 & highest > limit
  if (limit == 0) {
    tv_warn("Nenhuma época foi rejeitada por amplitude. Limpe antes o registro com os cartões de higiene e de ICA, ou dê um limite.")
  }
  if (any(broken)) tv_warn("Épocas deixadas de fora porque faltam valores: ", sum(broken), ".")
  kept <- !broken & !loud
  # A trial alone is its own average: nothing would be left of it.
  single <- !epochs$condition %in% names(which(table(epochs$condition[kept]) > 1))
  if (any(kept & single)) {
    tv_warn("Ficaram de fora as condições com uma só tentativa: ", tv_enumeration(unique(epochs$condition[kept & single])), ".")
  }
  kept <- kept & !single
  if (!any(kept) && !any(broken | loud)) {
    tv_fail(
      "Cada condição tem uma só tentativa, e esta análise compara tentativas entre si. Escolha outros eventos, ou um registro ",
      "com mais deles."
    )
  }
  if (!any(kept)) {
    tv_fail(
      "Não sobram pelo menos duas tentativas de uma condição: de ", length(kept), " épocas, ", sum(loud), " passam do limite de amplitude e ",
      sum(broken), " têm valores que faltam. Aumente o limite ou limpe antes o registro."
    )
  }
  if (sum(kept) < 10) {
    tv_warn("Há só ", sum(kept), " tentativas. Com tão poucas, as mudanças e a consistência da fase podem ser obra do acaso.")
  }
  list(
    alive = which(!still), kept = kept, count = sum(kept), condition = epochs$condition[kept], apart = apart(epochs$onset[kept], diff(plan$window)),
    lost = epochs$lost, rejected = sum(loud), limit = limit
  )
}

# The epochs that don't overlap an earlier one of them. In the coupling's test the same stretch, twice there, would be shifted
# in two ways, and chance look smaller than it is.
apart <- function(onsets, length) {
  chosen <- 1
  for (i in seq_along(onsets)) if (onsets[i] >= onsets[utils::tail(chosen, 1)] + length) chosen <- c(chosen, i)
  chosen
}

# The planes and the coupling of all channels.
measure <- function(recording, plan, trials) {
  set.seed(tv_param("seed"))
  surrogates <- tv_param("pac_surrogatos")
  # The same shifts for all channels, so that the highest coupling by chance is known too.
  shifts <- matrix(sample.int(1e9, surrogates * length(trials$apart), TRUE), surrogates)
  count <- nrow(recording$channels)
  parts <- list()
  coupling <- list()
  for (group in channel_groups(recording, plan)) {
    tv_progress(10 + 75 * (group[1] - 1) / count, "Calculando os planos")
    epochs <- tv_some_epochs(cut_epochs(recording, plan, group), trials$kept)
    parts <- c(parts, list(tv_time_frequency(epochs, plan$kernels, plan$window[1], plan$window[2], plan$step, plan$base)))
    if (is.null(plan$slow)) next
    inside <- which(epochs$time >= plan$window[1] & epochs$time <= plan$window[2])
    coupling <- c(coupling, lapply(seq_along(group), function(i) {
      tv_band_coupling(matrix(epochs$data[, i, trials$apart], length(epochs$time)), recording$rate, inside, plan$slow, plan$fast, shifts)
    }))
  }
  joined <- function(name) {
    values <- unlist(lapply(parts, `[[`, name))
    size <- dim(parts[[1]][[name]])
    array(values, c(size[-length(size)], count), c(rep(list(NULL), length(size) - 1), list(recording$channels$label)))
  }
  names <- c("total", "evoked", "induced", "consistency", "spread")
  planes <- c(list(time = parts[[1]]$time), stats::setNames(lapply(names, joined), names))
  unseen <- colSums(is.na(planes$total[, , 1, drop = FALSE])) > 0
  if (any(unseen)) {
    tv_warn(
      "Perto das bordas, até ", tv_number(max(plan$frequencies[unseen])), " Hz, o plano fica sem valores: o preenchimento é curto demais. ",
      "Deixe-o em 0 ou aumente-o."
    )
  }
  if (!is.null(plan$slow) && is.null(coupling[[1]])) {
    tv_warn("O acoplamento não foi medido: as épocas são curtas demais para a banda da fase. Aumente-as ou o preenchimento.")
    coupling <- list()
  }
  list(planes = planes, coupling = coupling)
}

# The mean change of each band in each channel: a data frame. "chance" is what one of all these changes passes in one
# recording of twenty in which the event changes nothing, by how much the trials differ at rest.
band_changes <- function(found, plan, channels, trials) {
  planes <- found$planes
  changes <- found$changes
  bands <- tv_eeg_bands()
  names <- c(bands$name, "Gama alta")
  band <- findInterval(plan$frequencies, c(0, bands$low[-1], max(bands$high) + 1e-6))
  between <- function(ends) planes$time >= ends[1] - 1e-9 & planes$time <= ends[2] + 1e-9
  level <- colMeans(planes$total[between(plan$base), , , drop = FALSE])
  late <- between(plan$erd)
  known <- colSums(!is.na(changes$total[late, , 1, drop = FALSE])) > 0
  rows <- lapply(unique(band[known]), function(i) {
    inside <- band == i & known
    mean_of <- function(plane) apply(plane[late, inside, , drop = FALSE], 3, mean, na.rm = TRUE)
    data.frame(
      channel = channels, band = names[i], low = min(plan$frequencies[inside]), high = max(plan$frequencies[inside]),
      total = mean_of(changes$total), induced = mean_of(changes$induced), consistency = mean_of(planes$consistency),
      spread = colMeans((planes$spread / level)[inside, , drop = FALSE], na.rm = TRUE)
    )
  })
  bands <- do.call(rbind, rows)
  reach <- stats::qt(1 - 0.025 / nrow(bands), trials - 1) * sqrt(2 / trials)
  bands$chance <- switch(plan$how,
    db = 10 * log10(1 + reach * bands$spread), percentual = 100 * reach * bands$spread, z = reach, nenhuma = NA
  )
  bands
}

# What each channel's coupling is worth against chance: a data frame, or NULL without a coupling.
judge_coupling <- function(found, channels) {
  if (length(found) == 0) return(NULL)
  index <- vapply(found, `[[`, 0, "index")
  by_chance <- vapply(found, `[[`, found[[1]]$surrogates, "surrogates")
  centre <- colMeans(by_chance)
  spread <- apply(by_chance, 2, stats::sd)
  z <- (index - centre) / spread
  highest <- apply((t(by_chance) - centre) / spread, 2, max)
  share <- function(reached) (1 + sum(reached)) / (1 + nrow(by_chance))
  middle <- (seq_along(found[[1]]$profile) - 0.5) / length(found[[1]]$profile) * 2 * pi - pi
  data.frame(
    channel = channels, index = index, chance = centre, z = z,
    p = vapply(seq_along(index), function(i) share(by_chance[, i] >= index[i]), 0),
    corrected = vapply(z, function(value) share(highest >= value), 0),
    phase = vapply(found, function(one) Arg(sum(one$profile * exp(1i * middle))) * 180 / pi, 0)
  )
}

most_locked <- function(planes) {
  which.max(apply(planes$consistency[planes$time >= 0, , , drop = FALSE], 3, mean, na.rm = TRUE))
}

locked_peak <- function(planes, channels) {
  after <- which(planes$time >= 0)
  values <- planes$consistency[after, , , drop = FALSE]
  place <- arrayInd(which.max(values), dim(values))
  list(value = max(values, na.rm = TRUE), time = planes$time[after[place[1]]], frequency = place[2], channel = channels[place[3]])
}

# The consistency that a point of the plane passes with some probability when phases are random (Rayleigh).
by_chance <- function(trials, probability) (-log(probability) - 1) / (trials - 1)

report <- function(found, plan, trials) {
  planes <- found$planes
  peak <- found$peak
  coupling <- found$coupled
  window <- paste0("de ", span(plan$erd), " s")
  changes <- if (plan$how != "nenhuma") {
    told <- lapply(unique(found$bands$band), function(band) {
      own <- found$bands[found$bands$band == band, ]
      own <- own[which.max(abs(own$total)), ]
      paste0("• ", band, ": ", signed(own$total), " ", plan$unit, " em ", own$channel, if (abs(own$total) < own$chance) ", como pode dar o acaso")
    })
    c(paste0("Maior mudança de cada banda ", window, " depois do evento (", plan$compared, "):"), unlist(told))
  } else {
    "Sem comparação com a linha de base, os números são potências brutas: não dizem se o evento mudou alguma coisa."
  }
  # So high that none of all these points passes it by chance.
  limit <- by_chance(trials$count, 0.05 / length(planes$consistency))
  phases <- if (peak$value > limit) {
    paste0(
      "A fase se repete de uma tentativa para outra: o mais forte é ", peak$channel, ", a ", tv_number(plan$frequencies[peak$frequency]),
      " Hz e ", tv_number(peak$time), " s, com ", tv_number(peak$value, 2), " de 1."
    )
  } else {
    paste0(
      "A fase não se repete de uma tentativa para outra mais do que ao acaso.",
      if (length(unique(trials$condition)) > 1) {
        " As condições estão juntas, e respostas opostas se anulam: escolha uma condição para ver a sua."
      }
    )
  }
  coupled <- if (!is.null(coupling)) {
    first <- coupling[which.max(coupling$z), ]
    bands <- paste0("a amplitude de ", span(plan$fast), " Hz ", if (first$corrected < 0.05) "segue" else "siga", " a fase de ", span(plan$slow), " Hz")
    if (first$corrected < 0.05) {
      own <- coupling$channel[coupling$corrected < 0.05]
      c(
        paste0("Acoplamento: ", bands, " em ", tv_enumeration(own), " (", tv_p(first$corrected), if (nrow(coupling) > 1) paste0(", corrigido para ", nrow(coupling), " canais"), ")."),
        if (locked(plan, planes, own, limit)) paste(
          "Ali a fase do ritmo lento também segue o evento: parte do acoplamento pode ser a própria resposta evocada. Compare com um trecho",
          "sem eventos."
        )
      )
    } else {
      paste0("Acoplamento: não se mostrou que ", bands, " (", tv_p(first$corrected), " no canal mais forte).")
    }
  }
  c(
    changes, phases, if (is.null(tv_param("canal_destaque"))) better_channel(found, plan, limit), coupled,
    paste0(
      "Tentativas: ", trials$count, if (trials$rejected) paste0("; rejeitadas por amplitude: ", trials$rejected),
      if (trials$lost) paste0("; eventos perto demais do começo, do fim ou de uma pausa do registro: ", trials$lost), "."
    ),
    "Tudo isto descreve este registro. Para saber se vale para um grupo, compare os participantes entre si."
  )
}

# The figures show the channel that is most consistent in phase. Where chance explains that, another may have more to show.
better_channel <- function(found, plan, limit) {
  planes <- found$planes
  shown <- dimnames(planes$total)[[3]][found$highlight]
  if (plan$how == "nenhuma" || max(planes$consistency[planes$time >= 0, , found$highlight], na.rm = TRUE) > limit) return(NULL)
  proven <- found$bands[abs(found$bands$total) >= found$bands$chance, ]
  first <- proven[which.max(abs(proven$total)), ]
  paste0(
    "As figuras mostram ", shown, ", onde a fase é a mais consistente, mas não mais do que ao acaso.",
    if (nrow(first) && first$channel != shown) {
      paste0(
        " A mudança mais forte que o acaso não explica está em ", first$channel, " (", tolower(first$band), ", ", signed(first$total), " ",
        plan$unit, "): para vê-la, escolha ", first$channel, " em “Canal das figuras”."
      )
    }
  )
}

# Whether the slow rhythm of some channels is tied to the event.
locked <- function(plan, planes, channels, limit) {
  slow <- plan$frequencies >= plan$slow[1] & plan$frequencies <= plan$slow[2]
  any(slow) && any(planes$consistency[planes$time >= 0, slow, channels] > limit, na.rm = TRUE)
}

signed <- function(values) paste0(ifelse(values > 0, "+", ""), tv_number(values, 2))

span <- function(ends) paste(tv_number(ends), collapse = " a ")

unit_of <- function(plan, unit) {
  if (plan$how != "nenhuma") return(plan$unit)
  paste0(if (nzchar(unit)) unit else "unidade", "²", if (plan$method == "multitaper") "/Hz")
}

band_table <- function(bands, plan, recording) {
  units <- vapply(recording$channels$unit, function(unit) unit_of(plan, unit), "")
  same <- length(unique(units)) == 1
  title <- function(name) paste0(name, if (same) paste0(" (", units[1], ")"))
  table <- bands[c("channel", "band", "low", "high", "total", "induced", "consistency")]
  names(table) <- c("Canal", "Banda", "De (Hz)", "Até (Hz)", title("Potência total"), title("Potência induzida"), "Consistência da fase")
  if (plan$how != "nenhuma") table[[title("Ao acaso, até ±")]] <- bands$chance
  if (!same) table$Unidade <- units[match(bands$channel, recording$channels$label)]
  table
}

coupling_table <- function(coupling) {
  stats::setNames(coupling, c(
    "Canal", "Índice de modulação", "Índice ao acaso", "z", "p", "p corrigido", "Fase de maior amplitude (°)"
  ))
}

plane_table <- function(found, plan, unit) {
  column <- function(values) as.vector(values[, , found$highlight])
  table <- data.frame(
    expand.grid(found$planes$time, plan$frequencies), lapply(found$changes[c("total", "evoked", "induced")], column),
    column(found$planes$consistency)
  )
  names(table) <- c(
    "Tempo (s)", "Frequência (Hz)", paste0(c("Potência total (", "Potência evocada (", "Potência induzida ("), unit, ")"),
    "Consistência da fase"
  )
  table
}

# All that it takes to make the planes again.
sheet <- function(plan, trials, recording) {
  counts <- table(trials$condition)
  items <- c(
    Método = c(
      morlet = "ondaleta complexa de Morlet", hilbert = "Hilbert por banda",
      multitaper = "multitaper de Slepian; a consistência da fase usa só o primeiro taper"
    )[[plan$method]],
    stats::setNames(paste(counts, "tentativas"), paste("Condição", names(counts))),
    `Eventos sem época inteira` = trials$lost,
    `Épocas rejeitadas` = paste0(trials$rejected, if (trials$limit > 0) paste0(", acima de ", tv_number(trials$limit, 6))),
    Época = paste(span(plan$window), "s"), Preenchimento = paste(tv_number(plan$padding), "s de cada lado"),
    `Linha de base` = paste(span(plan$base), "s"), Comparação = plan$compared,
    `Taxa de amostragem` = paste(tv_number(recording$rate, 6), "Hz"),
    Canais = paste(recording$channels$label, collapse = ", "),
    if (!is.null(plan$slow)) c(
      Acoplamento = paste0(
        "fase de ", span(plan$slow), " Hz, amplitude de ", span(plan$fast), " Hz, em ", length(trials$apart), " tentativas que não se sobrepõem"
      ),
      `Deslocamentos ao acaso` = paste0(tv_param("pac_surrogatos"), ", semente ", tv_param("seed"))
    )
  )
  data.frame(Item = names(items), Valor = unname(items))
}

# A plane in colours. The strongest colour stands for "least" or more, so that noise looks pale.
draw_plane <- function(time, plan, values, unit, least = 0) {
  limit <- signif(max(abs(values), least, na.rm = TRUE), 2)
  draw_cells(time, plan$frequencies, values, limit, unit, "Tempo em relação ao evento (s)", "Frequência (Hz)")
  graphics::abline(v = 0, lty = 2, lwd = 1.5, col = graphics::par("fg"))
  if (plan$how != "nenhuma") {
    graphics::segments(plan$base[1], 0.5, plan$base[2], 0.5, lwd = 5, lend = 1, col = graphics::par("fg"), xpd = NA)
  }
}

# Values in colours, y upwards and evenly spaced as they were chosen, with a bar that tells the values.
draw_cells <- function(x, y, values, limit, unit, xlab, ylab) {
  colours <- tv_two_sided_colours(values / limit)
  colours[is.na(values)] <- "#D9E0E9"
  # Squares of teslas have some thirty zeros.
  thousands <- if (limit < 0.01) 3 * floor(log10(limit) / 3) else 0
  limit <- limit / 10^thousands
  values <- values / 10^thousands
  if (thousands < 0) unit <- paste0("× 10", chartr("-0123456789", "⁻⁰¹²³⁴⁵⁶⁷⁸⁹", thousands), " ", unit)
  graphics::par(mar = replace(graphics::par("mar"), 4, 5))
  graphics::plot.new()
  step <- diff(x)[1] / 2
  ends <- range(x) + c(-step, step)
  graphics::plot.window(ends, c(0.5, length(y) + 0.5), xaxs = "i", yaxs = "i")
  graphics::rasterImage(t(colours)[rev(seq_along(y)), , drop = FALSE], ends[1], 0.5, ends[2], length(y) + 0.5, interpolate = FALSE)
  marks <- pretty(x)
  marks <- marks[marks >= ends[1] & marks <= ends[2]]
  graphics::axis(1, marks, tv_number(marks), lwd = 0, lwd.ticks = 1)
  heights <- c(1, 2, 4, 6, 8, 10, 13, 20, 30, 45, 60, 80, 100, 150, 200, 300)
  if (sum(heights >= min(y) & heights <= max(y)) < 2) heights <- pretty(y, 3)
  heights <- heights[heights >= min(y) & heights <= max(y)]
  graphics::axis(2, stats::approx(y, seq_along(y), heights)$y, heights, lwd = 0, lwd.ticks = 1)
  tv_axis_titles(xlab, ylab)

  low <- if (min(values, na.rm = TRUE) < -0.2 * limit) -limit else 0
  # Printed in grey, a fall looks like a rise.
  if (low < 0) {
    graphics::contour(x, seq_along(y), values, levels = low / 2, drawlabels = FALSE, add = TRUE, lty = 3, lwd = 1.5)
  }
  tv_draw_colour_bar(tv_two_sided_colours(cbind(seq(low, limit, length.out = 100)) / limit), c(low, limit), unit)
}

draw_bands <- function(bands, channels, plan) {
  names <- unique(bands$band)
  changes <- matrix(bands$total, length(channels), dimnames = list(channels, names))
  limit <- max(abs(changes), na.rm = TRUE)
  tv_plot_rows("Mudança por banda e canal", apply(abs(changes), 1, max), "os que mais mudam", function(shown) {
    part <- changes[shown, , drop = FALSE]
    tv_draw_cells(tv_two_sided_colours(part / limit), signed(part), paste0(plan$unit, "; azul: sobe, laranja: desce"))
  }, width = 6, description = paste0("Potência total, de ", span(plan$erd), " s; ", plan$compared, "."))
}

# The amplitude over two turns of the slow rhythm, which is drawn above it.
draw_profile <- function(found, channels, plan) {
  strongest <- which.max(found$coupled$z)
  profile <- found$coupling[[strongest]]$profile
  share <- 100 * (profile / mean(profile) - 1)
  width <- 360 / length(share)
  degrees <- -180 + width * (seq_len(2 * length(share)) - 0.5)
  tv_plot("Amplitude ao longo do ciclo lento", {
    limits <- range(share, 0)
    tv_frame(c(-180, 540), limits + c(0, 0.25) * diff(limits), paste0("Fase de ", span(plan$slow), " Hz (graus)"), paste0(
      "Amplitude de ", span(plan$fast), " Hz (% da média)"
    ), c(-180, 0, 180, 360, 540), c("−180", "0", "180", "360", "540"))
    graphics::rect(degrees - width / 2, 0, degrees + width / 2, rep(share, 2), col = tv_palette(1), border = "white")
    turn <- seq(-180, 540, by = 5)
    graphics::lines(turn, limits[2] + diff(limits) * (0.14 + 0.08 * cos(turn * pi / 180)), col = tv_palette(2)[2], lwd = 2)
  }, paste0(channels[strongest], ", o canal de acoplamento mais forte; dois ciclos. A linha é o ritmo lento: 0° é o seu pico."))
}

# The modulation index of many pairs of bands in one channel, each fast band as wide as its slow one needs.
explore_coupling <- function(recording, plan, trials, channel) {
  epochs <- tv_some_epochs(cut_epochs(recording, plan, channel), trials$kept)
  signals <- matrix(epochs$data[, 1, trials$apart], length(epochs$time))
  inside <- which(epochs$time >= plan$window[1] & epochs$time <= plan$window[2])
  slow <- seq(3, 15, by = 2)
  fast <- seq(20, min(150, HIGHEST * recording$rate), length.out = 12)
  index <- matrix(NA_real_, length(slow), length(fast))
  for (i in seq_along(slow)) {
    tv_progress(85 + 10 * i / length(slow), "Explorando o acoplamento")
    for (j in seq_along(fast)) {
      band <- fast[j] + c(-1, 1) * (slow[i] + 1)
      if (band[1] <= slow[i] + 1 || band[2] >= recording$rate / 2) next
      found <- tv_band_coupling(signals, recording$rate, inside, slow[i] + c(-1, 1), band)
      if (!is.null(found)) index[i, j] <- found$index
    }
  }
  if (all(is.na(index))) {
    return(tv_warn("O comodulograma não foi desenhado: as épocas são curtas demais, ou a taxa de amostragem é baixa demais."))
  }
  tv_plot("Comodulograma", {
    draw_cells(slow, fast, index, signif(max(index, 0.002, na.rm = TRUE), 2), "", "Fase (Hz)", "Amplitude (Hz)")
  }, paste0(recording$channels$label[channel], ": índice de modulação de cada par de bandas, para explorar. Não é um teste. Cinza: sem valor."))
}

tv_run(analysis())
