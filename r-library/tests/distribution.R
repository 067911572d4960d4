source("../lib/trevalion.R", encoding = "UTF-8")

set.seed(1)
for (values in list(c(3L, 1L, 4L, 1L, 5L), as.integer(rnorm(999, 50, 30)), rnorm(100))) {
  found <- tv_describe(values, c(0.1, 0.5, 0.975))
  expected <- c(
    length(values), mean(values), stats::sd(values), range(values),
    stats::quantile(values, c(0.1, 0.5, 0.975))
  )
  counted <- tv_count_bins(values, 20)
  stopifnot(
    max(abs(found - expected)) < 1e-9, sum(counted$n) == length(values),
    counted$n == table(cut(values, counted$edges, include.lowest = TRUE, right = FALSE))
  )
}

# Two classes far apart: the cut lies in the middle of the gap.
stopifnot(abs(tv_otsu(c(rep(10L, 50), rep(11L, 50), rep(90L, 20), 91L)) - 50) < 2)

# Hounsfield units are told by air and soft tissue, not by numbers below zero alone.
set.seed(2)
phase <- runif(1e4, -4096, 4095)
stopifnot(
  tv_in_hounsfield(as.vector(tv_read_nifti("../../examples/implante_ct.nii.gz")$data)),
  tv_in_hounsfield(c(rnorm(400, -1000, 10), rep(-3024, 600), rnorm(3000, 35, 12), runif(400, 200, 1500))),
  !tv_in_hounsfield(phase), !tv_in_hounsfield(c(phase, rnorm(5000, 0, 100))), !tv_in_hounsfield(c(phase, numeric(1e5))), !tv_in_hounsfield(rnorm(1e4, 0, 700)),
  !tv_in_hounsfield(as.vector(tv_read_nifti("../../examples/cabeca-t1.nii.gz")$data) - 1000)
)
