source("../lib/trevalion.R", encoding = "UTF-8")

# Both ends of an interval have the decimals that tell them apart.
intervals <- list(
  "IC 95% de 0,008 a 0,149" = c(0.00818, 0.1492), "IC 95% de \u22120,717 a 0,000" = c(-0.7168, -0.0001),
  "IC 95% de 100,006 a 100,052" = c(100.0061, 100.0524), "IC 95% de 1204 a 1350" = c(1204.2, 1350.4),
  "IC 95% de 1,00 a 1,00" = c(1, 1)
)
for (text in names(intervals)) {
  found <- tv_interval(list(low = intervals[[text]][1], high = intervals[[text]][2]))
  if (found != text) stop("expected ", text, ", found ", found)
}
stopifnot(is.null(tv_interval(c(low = NA, high = 1))))

# People see five digits of broken numbers, and all digits of whole ones.
shown <- tv_df_to_table(data.frame(a = c(1 / 3, 1234567.8, NA), b = c(1234567L, 1L, NA), c = "x"))$rows
stopifnot(identical(shown[[1]], c(0.33333, 1234568, NA)), shown[[2]][1] == 1234567L)

# A title names one output of its kind.
tv_init(list(script = "", params = list()))
invisible(utils::capture.output({
  for (n in 1:2) tv_metric("Linhas", n)
  tv_metric("Linhas (2)", 3)
  tv_text("Linhas", "texto")
}))
stopifnot(identical(tv_results()$metrics, list(Linhas = 1L, `Linhas (2)` = 2L, `Linhas (2) (2)` = 3)))
