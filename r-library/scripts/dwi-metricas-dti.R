#' id: dwi-metricas-dti
#' title: Métricas do tensor de difusão (DTI)
#' summary: Ajusta o tensor de difusão por mínimos quadrados sobre os logaritmos e produz os mapas
#'   de anisotropia fracionada (FA) e de difusividade (MD, AD e RD) e o mapa direcional de cores.
#' description: A anisotropia fracionada (FA) vai de 0, quando a água se espalha por igual, a 1, quando segue uma só direção. MD é a difusividade média; AD e RD são as difusividades ao longo da fibra e através dela.
#' Onde fibras se cruzam, a FA cai sem que haja lesão, e o tensor mostra uma direção que não é de nenhuma delas. Para cruzamentos, use o cartão da fODF.
#' category: imagem
#' inputs: nifti | 1 | 1 | Uma aquisição de difusão 4D, com os arquivos .bval e .bvec ao lado
#' param: arquivo_bval | Arquivo .bval | string |  | help=Caminho do arquivo com os valores de b. Vazio:
#'   o arquivo com o nome do volume e essa extensão, na mesma pasta.
#' param: arquivo_bvec | Arquivo .bvec | string |  | help=Caminho do arquivo com as direções dos
#'   gradientes, procurado do mesmo jeito quando vazio.
#' param: b0_max | Maior b que conta como b0 (s/mm²) | number | 50 | min=0, max=500, help=Volumes
#'   com b até este valor contam como sem difusão. Use 50 em protocolos clínicos e 0 quando o b0
#'   está gravado como exatamente zero.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do máximo robusto do b0 acima da qual um voxel entra no ajuste. Use 0,15 ou 0,2
#'   com muito ruído de fundo.
#' param: salvar_mapas | Gravar os mapas | boolean | true | help=Grava FA, MD, AD e RD como volumes
#'   NIfTI de 32 bits na pasta de saída. As difusividades ficam em mm²/s.
#' tags: difusão, dwi, dti, tensor
#' estimatedTime: alguns segundos
#' references: Basser PJ, Mattiello J, LeBihan D. Estimation of the effective self-diffusion tensor from the NMR spin echo. Journal of Magnetic Resonance, Series B. 1994;103(3):247-254.
#' references: Pajevic S, Pierpaoli C. Color schemes to represent the orientation of anisotropic tissues from diffusion tensor data. Magnetic Resonance in Medicine. 1999;42(3):526-540.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  diffusion <- tv_read_diffusion(6)
  table <- diffusion$table
  if (max(table$shells) > 1500) {
    tv_warn(
      "A aquisição tem b = ", tv_number(round(max(table$shells)), 5), " s/mm². Todos os volumes entram no ajuste, ",
      "e com b alto o tensor dá difusividades menores do que com b = 1000: compare só aquisições iguais."
    )
  }

  tv_progress(40, "Ajustando o tensor")
  fit <- tv_fit_tensor(diffusion$signals, table$b, table$directions)
  tensor <- tv_tensor_measures(fit$tensor)
  fibre <- tensor$fa > 0.2
  if (!any(fibre)) {
    tv_fail(
      "Nenhum voxel mostra fibras: a anisotropia fica abaixo de 0,2 em toda parte. Confira a tabela de gradientes ",
      "e o limiar da máscara."
    )
  }

  tv_metric("FA mediana nas fibras", stats::median(tensor$fa[fibre]), NULL, "Nos voxels com FA acima de 0,2.")
  tv_metric("MD mediana", 1000 * stats::median(tensor$md), "10⁻³ mm²/s", "Em toda a máscara.")
  tv_metric("Voxels com difusividade negativa", 100 * mean(tensor$implausible), "%")
  tv_metric("Sinais elevados ao piso", fit$floored)
  tv_metric("Voxels ajustados", length(diffusion$inside))
  tv_text("Resultado", verdict(diffusion, tensor, fibre, fit$floored))

  tv_progress(60, "Gravando")
  measures <- list(FA = tensor$fa, MD = tensor$md, AD = tensor$ad, RD = tensor$rd)
  if (tv_param("salvar_mapas")) {
    for (name in names(measures)) {
      tv_save_nifti(
        if (name == "FA") name else paste(name, "(mm²/s)"), tv_diffusion_map(diffusion, measures[[name]]),
        tv_derived_name(diffusion$volume$path, name), diffusion$volume, type = "float32"
      )
    }
  }

  tv_progress(80, "Desenhando")
  world <- tcrossprod(tensor$direction, tv_axes(diffusion$volume$affine))
  tv_plot("Mapa direcional de cores", height = 6, {
    tv_draw_fibre_colours(diffusion, tv_fibre_colours(world, tensor$fa))
  })
  tv_plot("Distribuição da FA", tv_draw_histogram(tensor$fa, "Anisotropia fracionada", ylab = "Voxels"))
  tv_table("Medidas do tensor", summary_of(measures, fibre))
}

verdict <- function(diffusion, tensor, fibre, floored) {
  noisy <- mean(tensor$implausible)
  paste0(
    "O tensor foi ajustado em ", length(diffusion$inside), " voxels, com ",
    tv_describe_shells(diffusion$table), ". ",
    tv_number(100 * mean(fibre), 2), "% deles têm FA acima de 0,2, como a substância branca. ",
    if (noisy > 0.05) {
      paste0(
        "O ruído é alto: ", tv_number(100 * noisy, 2), "% dos voxels deram uma difusividade negativa, que conta ",
        "como zero. A FA deles sai maior do que é. "
      )
    },
    if (floored > 0) {
      paste0(
        floored, " sinais iguais a zero ou menores não têm logaritmo e foram elevados ao menor sinal positivo. "
      )
    },
    "Confira no mapa de cores se o corpo caloso está vermelho no meio; se não, passe a tabela pelo cartão ",
    "“Tabela de gradientes da difusão”."
  )
}

summary_of <- function(measures, fibre) {
  scale <- c(1, 1000, 1000, 1000)
  rows <- function(where, region) {
    values <- Map(function(values, scale) {
      values <- values[where] * scale
      c(mean(values), stats::sd(values), stats::quantile(values, c(0.05, 0.5, 0.95), names = FALSE))
    }, measures, scale)
    table <- data.frame(region, c("FA", paste(names(measures)[-1], "(10⁻³ mm²/s)")), do.call(rbind, values))
    names(table) <- c("Região", "Medida", "Média", "Desvio-padrão", "Percentil 5", "Mediana", "Percentil 95")
    table
  }
  rbind(rows(fibre, "FA acima de 0,2"), rows(TRUE, "Toda a máscara"))
}

tv_run(analysis())
