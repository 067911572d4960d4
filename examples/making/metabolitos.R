# A spectrum of one voxel.
# Eight transients at 3 T. For each molecule of creatine there are 1.4 of NAA and 0.3 of choline; their lines are 5 Hz wide.
# Between transients the frequency drifts by 1 Hz and the phase turns by 6°. What is left of the water is 40 times as strong.
set.seed(63)
f0 <- 123.2
seconds <- (0:1023) / 2000
line <- function(ppm, width = 5) exp((2i * pi * (ppm - 4.7) * f0 - pi * width) * seconds)
signal <- 1.4 * 3 * line(2.008) + 3 * line(3.027) + 2 * line(3.913) + 0.3 * 9 * line(3.21) + 120 * line(4.68, 8)
transients <- vapply(0:7, function(i) {
  drifted <- signal * exp(1i * (2 * pi * i * seconds + i * pi / 30 + 0.5))
  noisy <- 200 * (drifted + complex(real = rnorm(1024, 0, 1), imaginary = rnorm(1024, 0, 1)))
  # Stored as its mirror image.
  round(c(rbind(Re(noisy), -Im(noisy))))
}, numeric(2048))
columns <- aperm(array(transients, c(2, 1024, 8)), c(2, 1, 3))
utils::write.table(
  matrix(columns, 1024), path("metabolitos_svs.txt"), sep = "\t", row.names = FALSE, col.names = FALSE
)
write_json(list(ResonantNucleus = "1H", SpectrometerFrequency = f0, SpectralWidth = 2000), "metabolitos_svs.json")
