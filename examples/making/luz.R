# Light through the head.
# fNIRS over both motor areas while one hand or the other moves: the opposite side gets more blood. The pulse, breathing and
# slow waves of the vessels lie over it, and the cap moves twice on the left.
set.seed(32)
rate <- 5
onsets <- 12 + cumsum(c(0, 21, 23, 20, 22, 24, 21, 23, 22, 20, 24, 21))
moves <- data.frame(onset = onsets, duration = 8, label = rep(c("mao_direita", "mao_esquerda"), 6)[sample(12)])
time <- seq_len(275 * rate) / rate
answer <- function(hand) {
  slow <- function(t) stats::pgamma(pmax(t, 0), 6, 1)
  rowSums(vapply(onsets[moves$label == hand], function(onset) slow(time - onset) - slow(time - onset - 8), time))
}
answers <- sapply(c(left = "mao_direita", right = "mao_esquerda"), answer)
pairs <- data.frame(
  name = c("S1_D1", "S1_D2", "S2_D2", "S3_D3", "S3_D4", "S4_D4"), side = rep(c("left", "right"), each = 3),
  size = c(1.2, 0.6, 0.3, 1, 0.5, 0.3)
)
vessels <- 0.25 * sin(2 * pi * 1.1 * time) + 0.2 * sin(2 * pi * 0.27 * time) + 0.15 * sin(2 * pi * 0.104 * time + 1)
jerk <- 0.4 * exp(-abs(time - 95) / 0.4) + 0.15 * (time > 181)
light <- lapply(seq_len(nrow(pairs)), function(i) {
  response <- pairs$size[i] * answers[, pairs$side[i]]
  own <- as.numeric(stats::filter(rnorm(length(time), 0, 0.03), 0.95, "recursive"))
  blood <- cbind(response + vessels + own, -0.35 * response + 0.1 * vessels + 0.3 * own) / 1e6
  colours <- c(760, 850)
  density <- log(10) * blood %*% t(tv_extinction(colours) * 3 * tv_light_path(colours, 25))
  if (pairs$side[i] == "left") density <- density + jerk
  found <- exp(-density) * rep(runif(2, 0.4, 1.6), each = length(time)) * (1 + rnorm(2 * length(time), 0, 5e-4))
  colnames(found) <- paste0(pairs$name[i], " ", colours, "nm")
  found
})
light <- do.call(cbind, light)
every <- function(text) stats::setNames(rep(text, ncol(light)), colnames(light))
tv_write_signal(list(
  data = light, rate = rate, start = 0, units = every("u.a."), types = every("NIRS_OD"), events = moves,
  channels = data.frame(label = colnames(light), x = NA_real_, y = NA_real_, z = NA_real_)
), dirname(path("luz", "sinal.json")))
