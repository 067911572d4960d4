source("support/run.R")

a <- c(5.1, 4.9, 6.2, 5.8, 6.0, 5.5)
b <- c(4.1, 5.0, 4.4, 4.9, 3.9, 4.6, 5.2)
near <- function(found, ...) stopifnot(all(abs(found - c(...)) < 1e-6))

# Values from scipy 1.10: noncentral t and F distributions inverted with brentq.
near(tv_hedges_g(a, b), 1.8736671826, 0.5719401279, 3.1224270417)
near(tv_hedges_g(a, b, equal = FALSE), 1.8736671826, 0.5549695343, 3.1375841099)
found <- stats::oneway.test(c(a, b, b + 1) ~ rep(1:3, c(6, 7, 7)), var.equal = TRUE)
near(tv_eta_squared(found$statistic[[1]], 2, 17), 0.5263490591, 0.1204263471, 0.6890468687)

# Counted pair by pair.
pairs <- outer(a, b, "-")
near(tv_rank_biserial(a, b)[["estimate"]], mean(sign(pairs)))

# Which labels are one: how often each is written, and how often it then stands.
cases <- list(
  list(c(M = 60, m = 5, F = 40), c(F = 40, M = 65)), list(c(n = 20, N = 15), c(n = 20, N = 15)),
  list(c(F = 9, f = 8, M = 8, m = 12), c(F = 17, m = 20)), list(c(T = 10, t = 9, n = 5), c(T = 10, n = 5, t = 9)),
  list(c(x = 6, X = 5), c(x = 11)), list(c(AA = 20, aa = 3), c(AA = 20, aa = 3)),
  list(c(AaBb = 4, aabb = 1, AABB = 1), c(AABB = 1, AaBb = 4, aabb = 1)), list(c(CcDee = 9, ccdee = 1), c(CcDee = 9, ccdee = 1)),
  list(c(Alta = 9, alta = 8, Baixa = 4), c(Alta = 17, Baixa = 4)), list(c(Lleno = 9, lleno = 8), c(Lleno = 17)),
  list(c(`sem dor` = 9, `sem  dor` = 3, stats::setNames(2, "sem\u00a0dor")), c(`sem dor` = 14)),
  list(c(Não = 9, nao = 8, avô = 3, avó = 4), c(Não = 17, avô = 3, avó = 4)),
  list(c(Intervenção = 9, Intervençao = 2, Intervencão = 1, Placebo = 9), c(Intervenção = 12, Placebo = 9)), list(c(Sí = 9, Si = 8, si = 2, No = 9), c(Sí = 19, No = 9)),
  list(c(`A/a` = 9, `a/a` = 2, `A/A` = 9), c(`A/a` = 9, `a/a` = 2, `A/A` = 9)), list(c(`CDe/cde` = 9, `cDE/cde` = 2), c(`CDe/cde` = 9, `cDE/cde` = 2)),
  list(c(Sim = 9, sim = 8, SIm = 2), c(Sim = 19)),
  list(c(`Healthy Control` = 9, `Healthy control` = 8, aMCI = 5, amci = 4), c(`Healthy Control` = 17, aMCI = 9)),
  list(c(aMCI = 9, amci = 8, naMCI = 7, namci = 5), c(aMCI = 17, naMCI = 12)),
  list(c(M = 20, m = 12, F = 18, f = 10, Outro = 2), c(M = 32, F = 28, Outro = 2)), list(c(n = 50, N = 45, T = 5), c(n = 50, N = 45, T = 5)),
  list(c(`Aa Bb` = 9, `AA BB` = 8), c(`Aa Bb` = 9, `AA BB` = 8)), list(c(`Tipo AA` = 9, `Tipo Aa` = 8), c(`Tipo AA` = 9, `Tipo Aa` = 8)),
  list(c(D = 85, d = 15), c(D = 85, d = 15)), list(c(II = 9, ii = 2, III = 5), c(II = 11, III = 5)), list(c(IgG = 9, igg = 2), c(IgG = 11))
)
for (case in cases) {
  found <- table(tv_labels(rep(names(case[[1]]), case[[1]])))
  stopifnot(setequal(names(found), names(case[[2]])), found[names(case[[2]])] == case[[2]])
}

# Groups that are two in the whole column stay so where few rows of one are left.
tumours <- tv_read_measures(as_csv(data.frame(id = 1:60, tumor = rep(c("n", "N", "T"), 20), genotipo = rep(c("AABB", "aabb", "AaBb"), 20))))
stopifnot(setequal(tv_labels(tumours$tumor[c(1, 2, 5, 8, 11)]), c("n", "N")), setequal(tv_labels(tumours$genotipo[1:2]), c("AABB", "aabb")))
