source("support/run.R")

# Three sites with people who came once to three times.
set.seed(5)
person <- rep(1:16, c(1, 3, 2, 3, 2, 2, 3, 2, 3, 2, 3, 2, 2, 3, 1, 2))
site <- factor(c("a", "b", "c")[c(rep(1, 5), rep(2, 5), rep(3, 6))][person])
n <- length(person)
age <- round(rnorm(n, 60, 8))
patient <- person %% 2
measures <- matrix(rnorm(n * 5), n) * rep(c(1, 1.5, 1, 2, 1), each = n) + 10 + 0.05 * outer(age, 1:5) +
  matrix(rnorm(16 * 5), 16)[person, ] + matrix(rnorm(15, 0, 2), 3)[site, ]
preserved <- cbind(age, patient)
harmonised <- function(values, ...) {
  fit <- tv_fit_site_effects(values, site, preserved, ..., person = person)
  tv_remove_site_effects(fit, values, site, preserved, person)
}

# A sum for each measure in which every row has its own weight. The values come from the R packages sva 3.46 (ComBat
# with parametric priors), the same with prcomp() and each score brought to the common variance, and lme4 1.1 with the
# residuals of each site held against what they vary by where no site differs.
sums <- function(values) colSums(values * seq_len(n))
expect_near(
  sums(harmonised(measures)), c(9357.34173936, 11874.3437995, 12887.23620193, 15201.36789594, 17298.34533593), 1e-11
)
expect_near(
  sums(harmonised(measures, "covbat", variance = 0.8)),
  c(9358.15882425, 11869.97602125, 12912.1637469, 15180.57822170, 17274.25151838), 1e-11
)
expect_near(
  sums(harmonised(measures, "longcombat", shrink = FALSE)),
  c(9317.7972786, 11845.0861142, 12974.7281951, 15109.754695, 17284.7101176), 1e-7
)

# Where no site does anything, people change as much as before, however often they came.
set.seed(2)
came <- rep(c(2, 3, 5), each = 30)
people <- rep(seq_along(came), came)
places <- factor(rep(c("a", "b", "c"), each = 30))[people]
visits <- matrix(rnorm(4 * length(people)), ncol = 4) + matrix(rnorm(4 * 90, 0, 2), 90)[people, ]
fit <- tv_fit_site_effects(visits, places, method = "longcombat", person = people)
changes <- function(values) sd(values - apply(values, 2, ave, people))
expect_near(changes(tv_remove_site_effects(fit, visits, places, person = people)) / changes(visits), 1, 0.03)

# A missing cell leaves the other measures as they were, and stays missing.
gap <- replace(measures, cbind(4, 2), NA)
alone <- harmonised(gap, shrink = FALSE)
expect_near(alone[, -2], harmonised(measures, shrink = FALSE)[, -2], 1e-12)
stopifnot(identical(which(is.na(alone)), which(is.na(gap))))

# Each measure is tested as R's own functions do it.
tests <- tv_site_tests(gap, site, preserved)
full <- lm(gap[, 2] ~ preserved + site)
classic <- anova(lm(gap[, 2] ~ preserved, subset = -4), full)
expect_near(tests[2, c("f", "p")], c(classic$F[2], classic$`Pr(>F)`[2]), 1e-9)
expect_near(tv_site_tests(measures, site)$p[1], oneway.test(measures[, 1] ~ site, var.equal = TRUE)$p.value, 1e-9)
distances <- abs(residuals(full) - ave(residuals(full), site[-4], FUN = median))
expect_near(tests$p_spread[2], oneway.test(distances ~ site[-4], var.equal = TRUE)$p.value, 1e-9)

# What a site tells of numbers, of categories (worked out by hand), and of everything.
expect_near(tv_confounding(site, age)$share, summary(lm(age ~ site))$r.squared, 1e-9)
expect_near(tv_confounding(rep(1:2, each = 40), rep(c("x", "y", "x", "y"), c(30, 10, 10, 30)))$share, 0.240384615, 1e-8)
expect_near(tv_confounding(site, site == "a")$share, 1, 0.05)

# However small the sites, noise passes for another dispersion no more often than it should.
for (n in c(4, 6, 8, 20)) {
  noise <- tv_site_tests(matrix(exp(rnorm(3 * n * 2000, sd = 0.5)), 3 * n), factor(rep(1:3, n)))
  stopifnot(length(which(noise$p_spread < 0.05)) < 0.06 * 2000)
}
