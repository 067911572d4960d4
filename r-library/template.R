#' title: Minha análise
#' summary: Lê uma tabela e mostra como os valores de uma coluna se distribuem.
#' category: preparacao
#' inputs: table | 1 | 1 | Tabela CSV ou TSV
#' param: coluna | Coluna | column |  | help=Coluna numérica a mostrar. Vazio usa a primeira da tabela.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_run({
  # 1. A tabela escolhida no formulário. Depois daqui, "dados" é um data.frame comum do R.
  dados <- tv_read_measures(tv_file())

  # 2. O parâmetro que o cabeçalho declara. Cada linha "param:" lá em cima vira um campo do formulário.
  coluna <- tv_columns(dados, "coluna", numeric = TRUE)
  if (is.null(coluna)) coluna <- tv_numeric_cols(dados)[1]
  if (is.na(coluna)) tv_fail("A tabela não tem nenhuma coluna numérica. Escolha outra e execute de novo.")

  # 3. A análise: troque estas linhas pelas suas.
  valores <- dados[[coluna]][!is.na(dados[[coluna]])]
  resumo <- data.frame(n = length(valores), Média = mean(valores), `Desvio-padrão` = sd(valores), check.names = FALSE)

  # 4. Os resultados: números, gráficos, tabelas e textos aparecem no Laboratório e ficam guardados.
  tv_metric("Média", mean(valores))
  tv_plot(paste("Distribuição de", coluna), hist(valores, main = "", xlab = coluna, ylab = "Linhas da tabela"))
  tv_table("Resumo", resumo)
})
