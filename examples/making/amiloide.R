# Amyloid PET, measured twice in the same way: the published values are those of the line, with a small error.
set.seed(64)
n <- 48
group <- rep(c(0, 100), c(30, 18))
true <- rnorm(n, group, ifelse(group == 0, 6, 22))
suvr <- round(1.1 + true / 100, 3)
published <- round(100 * (suvr - 1.1) + rnorm(n, 1, 2), 1)
write_tsv(data.frame(
  sessao = sprintf("sub-%02d_ses-%d", rep(seq_len(n / 2), each = 2), 1:2), suvr = replace(suvr, 7, NA),
  publicado = ifelse(seq_len(n) %% 2 == 0, published, NA)
), "amiloide.tsv")
