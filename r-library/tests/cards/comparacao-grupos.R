source("support/run.R")
compare <- function(table, ...) run_card("comparacao-grupos", table, ...)
memory <- function(...) compare("clinica.tsv", variavel = "memoria (pontos)", grupo = "diagnostico", ...)
hippocampus <- function(...) compare("clinica.tsv", variavel = "hipocampo (mL)", grupo = "sexo", ...)

# Values from scipy 1.10 and statsmodels 0.13.
expect_near(memory(teste = "anova")$metrics$`Valor de p`, 7.196755086e-21)
expect_near(memory(teste = "welch")$metrics$`Valor de p`, 1.0690469267e-18)
expect_near(
  memory(teste = "kruskal")$metrics[c("Valor de p", "Épsilon ao quadrado")], c(1.2088581687e-15, 0.587164105)
)
expect_near(hippocampus(teste = "t_student")$metrics$`Valor de p`, 0.697641919)
expect_near(hippocampus(teste = "welch")$metrics$`Valor de p`, 0.698659313)
expect_near(
  hippocampus(teste = "mann_whitney")$metrics[c("Valor de p", "Correlação rank-bisserial")],
  c(0.748689538, 0.034204672)
)
# The pairs share the error of an analysis of variance; with Welch each has its own.
pairs_after <- function(test) table_named(memory(teste = test), "Comparações entre pares")
expect_near(pairs_after("anova")$`p corrigido`, c(5.457930613e-08, 2.142945712e-21, 5.457930613e-08))
expect_near(pairs_after("welch")$`Graus de liberdade`[1], 76.8, 0.01)
expect_near(unlist(table_named(memory(teste = "anova"), "Teste")[c(3:5, 8)]), c(71.3185808, 2, 115, 0.553635822))

# Without ties the p value is exact for up to 49 in a group, as R has it. Long names are drawn below one another.
set.seed(2)
skewed <- data.frame(x = exp(stats::rnorm(80)), g = rep(c("a", strrep("nome", 20)), c(45, 35)))
table <- paste(c("x,g", paste0(format(skewed$x, digits = 15), ",", skewed$g)), collapse = "\n")
expect_near(
  compare(table, variavel = "x", grupo = "g", teste = "mann_whitney")$metrics$`Valor de p`,
  stats::wilcox.test(x ~ g, skewed)$p.value
)

# Where the small group varies more, the tests for equal variances would find too much; where the large one does, too little. Of skewed
# measures ranks are compared; p from scipy's ttest_ind() on values and on ranks.
few <- stats::qnorm(stats::ppoints(12))
many <- stats::qnorm(stats::ppoints(40))
by_group <- function(groups, ...) {
  compare(as_csv(data.frame(x = unlist(groups), g = rep(names(groups), lengths(groups)))), variavel = "x", grupo = "g", ...)
}
cases <- list(
  list(few + 0.8, many, "t de Student", 0.01819414904), list(2 * few + 1.5, many, "t de Welch", 0.025523525),
  list(few + 0.8, 1.5 * many, "t de Welch", 0.03993587612), list(1:2, 3:4, "t de Student", 0.105572809),
  list(exp(2 * few + 1.5), exp(many), "t de Welch dos postos", 0.02998457251), list(exp(few + 1), exp(many), "Mann-Whitney", 0.004923864921)
)
for (case in cases) {
  found <- table_named(by_group(list(a = case[[1]], b = case[[2]])), "Teste")
  stopifnot(found$Teste == case[[3]])
  expect_near(found$p, case[[4]])
}

# The typical difference is the median of all differences, in small units too.
diffusivity <- list(a = round(8e-4 * exp(few / 5), 6), b = round(7e-4 * exp(many / 2), 6))
found <- by_group(diffusivity, teste = "mann_whitney")$metrics[[1]]
expect_near(found, stats::median(outer(diffusivity$a, diffusivity$b, "-")), 1e-3)

# A finding of ranks begins with what they compare: groups with one mean may still differ in them, and then say in which direction.
skewed <- stats::qexp(stats::ppoints(100))[c(51:100, 1:50)]
cases <- list(
  list(list(a = skewed, b = 2 - skewed), "^Os valores de “b” costumam ser maiores que os de “a”\\. O teste compara isso, e não as médias nem as medianas"),
  list(list(a = skewed, b = 2 * skewed, c = 4 * skewed), "^Pelo menos um dos grupos costuma ter valores maiores ou menores que os outros"),
  list(list(a = 3 * skewed, b = skewed), "\nNos pares, as diferenças em que “a” supera “b”.*e não a média nem a mediana das diferenças", pareado = TRUE),
  # Chance finds more in the smallest groups, and among many small ones.
  list(list(a = 1:6, b = 1:12, c = 1:12, d = 1:12, e = 11:30), "\nCom 5 grupos, o menor com 6 valores, o acaso"),
  list(list(a = 1:3, b = 11:20), "\nCom 2 grupos, o menor com 3 valores, o acaso"),
  list(list(a = skewed, b = rev(skewed)), "^Medianas"), list(list(a = 1:8, b = 1:20), "^Médias")
)
for (case in cases) {
  found <- text_named(do.call(by_group, c(case[1], case[-(1:2)])))
  if (!grepl(case[[2]], found)) stop("expected ", case[[2]], ", found ", found)
}

# Groups whose values are all one and the same still have a row among the pairs.
found <- table_named(by_group(list(a = numeric(9), b = c(0, 0, 1, 2, 5, 9, 3), c = numeric(8), d = rep(1, 5))), "Comparações entre pares")
stopifnot(is.na(found$p) == (found$Par == "a \u2212 c"), found[found$Par == "a \u2212 d", 2] == -1)

# Paired measures belong together by their order; a pair without one of them falls out whole.
before <- c("5.1,antes", "4.9,antes", "6.2,antes", "5.8,antes", ",antes")
after <- c("4.1,depois", "5.0,depois", "4.4,depois", "4.9,depois", "9,depois")
table <- paste(c("medida,momento", before, after), collapse = "\n")
paired <- compare(table, variavel = "medida", grupo = "momento", pareado = TRUE, teste = "t_student")
expect_near(paired$metrics[c("Valor de p", "Diferença de médias", "Participantes")], c(0.1039371134, 0.9, 4))

# Five pairs, or three values beside four, can't reach a p of 0.05 by their ranks, and so have no interval of 95 % either.
for (case in list(list(list(a = c(1, 2, 4), b = 11:14)), list(list(a = 1:6, b = 11:16 + (1:6)^2)), list(list(a = 1:5, b = 11:15 + (1:5)^2), pareado = TRUE))) {
  found <- do.call(by_group, c(case, teste = "mann_whitney"))
  stopifnot(grepl("IC 95%", found$artifacts[[1]]$description) == (found$metrics$`Valor de p` < 0.05))
}

# Mere numbers are named with their column; a column of names joins the pairs, whatever the order of the rows.
swapped <- "id;x;fase\nana;1;1\nbia;3;1\ncid;2;1\nana;2;2\ncid;4;2\nbia;7;2\n"
paired <- compare(swapped, variavel = "x", grupo = "fase", pareado = TRUE, teste = "t_student")
stopifnot(table_named(paired, "Resumo por grupo")$Grupo == c("fase = 1", "fase = 2"))
expect_near(paired$metrics$`Valor de p`, stats::t.test(c(1, 3, 2) - c(2, 7, 4))$p.value)

# The numbers of any column join the pairs where people have missed a visit; the rows' order only does with a warning.
before <- data.frame(ficha = 101:112, fase = "pré", x = c(5, 9, 1, 7, 3, 8, 2, 6, 4, 10, 12, 11))
after <- transform(before, fase = "pós", x = x + c(1, 1.5))
found <- compare(as_csv(rbind(before[-2, ], after[-9, ])), variavel = "x", grupo = "fase", pareado = TRUE, teste = "t_student")
expect_near(found$metrics$`Diferença de médias`, 1.25)
found <- compare(as_csv(rbind(before, after)[-1]), variavel = "x", grupo = "fase", pareado = TRUE, teste = "t_student")
stopifnot(grepl("^Os pares foram formados pela ordem das linhas, porque nenhuma coluna diz", text_named(found)))

# Several rows of a person are no more people; whoever stands in both groups asks for the paired test.
cases <- list(
  list("id,x,g\nsub-01,5,a\n1,6,a\n2,4,a\nSUB_3,7,b\n3,8,b\n4,9,b\n", "^6 linhas são de 4 pessoas.*Deixe uma linha por pessoa"),
  list("id,x,g\n1,5,a\n2,6,a\n3,4,a\n3,7,b\n1,8,b\n2,9,b\n", "^6 linhas são de 3 pessoas.*Ligue “Amostras pareadas”"),
  # A table sorted by the measure would join the lowest to the lowest.
  list("x,g\n1,a\n2,b\n3,a\n4,a\n5,b\n6,b\n7,a\n8,b\n9,a\n10,b\n", "^Os pares estão trocados", pareado = TRUE)
)
for (case in cases) {
  found <- text_named(do.call(compare, c(case[[1]], variavel = "x", grupo = "g", case[-(1:2)])))
  if (!grepl(case[[2]], found)) stop("expected ", case[[2]], ", found ", found)
}

refuses <- function(pattern, table, ...) expect_refusal(pattern, "comparacao-grupos", table, ...)
refuses("não tem a coluna “idade”.*idade \\(anos\\)", "clinica.tsv", variavel = "idade", grupo = "sexo")
refuses("precisa ter só números, mas tem “[FM]”", "clinica.tsv", variavel = "sexo", grupo = "diagnostico")
refuses("Preencha o parâmetro “Medida”", "clinica.tsv", variavel = "", grupo = "diagnostico")
refuses("não parece separar grupos", "clinica.tsv", variavel = "idade (anos)", grupo = "participant_id")
refuses(
  "compara dois grupos, e há 3", "clinica.tsv", variavel = "idade (anos)", grupo = "diagnostico",
  teste = "t_student"
)
refuses(
  "mesmo número de linhas.*F \\(58\\), M \\(62\\)\\. Deixe uma linha por participante e momento",
  "clinica.tsv", variavel = "idade (anos)", grupo = "sexo", pareado = TRUE
)
refuses("pelo menos dois grupos", "x,g\n1,a\n2,a\n3,a\n", variavel = "x", grupo = "g")
refuses("pelo menos dois grupos", "x,g\n1,\n2,\n,a\n,b\n", variavel = "x", grupo = "g")
refuses("não tem nenhum valor", "x,g\n,a\nNA,b\n", variavel = "x", grupo = "g")
refuses("onde falta um dado", "x,g\n1,a\n2,a\n-1.797e308,b\n2,b\n", variavel = "x", grupo = "g")
refuses("não varia dentro de nenhum grupo", "x,g\n1,a\n1,a\n2,b\n2,b\n", variavel = "x", grupo = "g")
refuses("é a mesma em todos os pares", "x,g\n1.1,a\n2.2,a\n4.3,a\n2.1,b\n3.2,b\n5.3,b\n", variavel = "x", grupo = "g", pareado = TRUE)
refuses("não é uma tabela de texto", "cabeca-t1.nii.gz", variavel = "x", grupo = "g")
