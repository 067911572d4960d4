#' id: correcao-campo-vies
#' title: Corrigir o campo de viés de intensidade
#' summary: Faz a correção do campo de viés (bias field) à maneira do N3 e do N4: retira de um
#'   volume estrutural a variação lenta de brilho que a antena do aparelho deixa, e devolve o
#'   volume corrigido e o campo estimado.
#' description: O mesmo tecido fica mais claro de um lado da cabeça que do outro. O olho quase não nota, mas limiares e segmentações erram. O cartão procura o campo suave que, retirado, deixa o histograma do tecido mais nítido.
#' O campo tem média 1 dentro da máscara, e por isso a correção não muda o brilho médio do exame. Uma máscara só do encéfalo dá um campo mais exato que a da cabeça inteira.
#' category: preparacao
#' inputs: nifti | 1 | 2 | O volume estrutural e, se houver, a máscara do tecido
#' param: mascara | Máscara do tecido | select | otsu | options=otsu:Limiar de Otsu, percentil:Percentil
#'   da imagem, arquivo:O segundo arquivo, help=Onde o campo é estimado e medido. Otsu e o
#'   percentil separam a cabeça do ar; uma máscara do encéfalo, feita antes, dá o melhor resultado.
#' param: percentil | Percentil do fundo (%) | number | 50 | min=0, max=99, step=1, help=Os voxels
#'   abaixo deste percentil do volume inteiro contam como fundo. Só para a máscara por percentil.
#' param: espacamento | Espaçamento inicial (mm) | number | 200 | min=10, max=1000, step=10,
#'   help=Distância entre os pontos de controle do campo no primeiro nível. Maior é mais rígido e
#'   mais seguro; abaixo de 50 mm o campo disputa com a anatomia.
#' param: niveis | Níveis | integer | 4 | min=1, max=8, help=A cada nível a distância entre os
#'   pontos de controle cai à metade: quatro níveis a partir de 200 mm acabam em 25 mm. Fonte:
#'   Tustison et al. (2010).
#' param: iteracoes | Iterações por nível | integer | 50 | min=1, max=500, help=O máximo de voltas
#'   em cada nível. Um nível acaba antes quando o campo para de mudar: entre duas voltas, um
#'   coeficiente de variação abaixo de 0,001, ou de 0,0002 com a máscara do segundo arquivo.
#' param: shrink | Redução | integer | 4 | min=1, max=8, help=Em quantas vezes se reduz a cópia em
#'   que o campo é estimado. Diminui sozinha para que os voxels da cópia não passem de 4 mm. O
#'   campo final é sempre calculado na grade do volume.
#' param: motor | Motor | select | automatico | options=automatico:Automático, ants:ANTs (N4), r:R,
#'   help=Com o que o campo é calculado. Esta versão traz o motor em R; pedido o ANTs, o cartão
#'   avisa e corrige com o motor em R.
#' param: gravar_campo | Salvar o campo | boolean | true | help=Grava o campo estimado como NIfTI
#'   na grade do volume, para ver se ele é suave ou para corrigir outra imagem alinhada a esta:
#'   basta dividi-la por ele.
#' tags: volume, intensidade, campo de viés, N4
#' estimatedTime: alguns segundos
#' references: Sled JG, Zijdenbos AP, Evans AC. A nonparametric method for automatic correction of intensity nonuniformity in MRI data. IEEE Transactions on Medical Imaging. 1998;17(1):87-97.
#' references: Tustison NJ, Avants BB, Cook PA, et al. N4ITK: improved N3 bias correction. IEEE Transactions on Medical Imaging. 2010;29(6):1310-1320.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  volume <- tv_read_volume(tv_file())
  volume$data[!is.finite(volume$data)] <- NA
  mask <- tissue_of(volume)
  if (tv_param("motor") == "ants") {
    tv_warn("Esta versão não traz o motor ANTs: o campo foi calculado pelo motor em R.")
  }
  if (tv_param("espacamento") < 50) {
    tv_warn(
      "Com pontos de controle a menos de 50 mm já no primeiro nível, o campo pode levar consigo diferenças ",
      "verdadeiras entre tecidos. Compare o campo com a anatomia antes de usar o resultado."
    )
  }

  tv_progress(15, "Estimando o campo")
  found <- tv_bias_field(
    volume, mask, tv_param("mascara") == "arquivo", tv_param("espacamento"), tv_param("niveis"), tv_param("iteracoes"),
    tv_param("shrink"), function(share) tv_progress(15 + 50 * share)
  )
  field <- found$field
  corrected <- volume$data / field
  report(volume$data[mask], corrected[mask], field[mask], found$levels)

  tv_progress(70, "Gravando")
  tv_save_nifti(
    "Volume corrigido", corrected, tv_derived_name(volume$path, "corrigido"), volume, type = "float32",
    over = NA
  )
  if (tv_param("gravar_campo")) tv_save_nifti(
    "Campo de viés", field, tv_derived_name(volume$path, "campo"), volume, type = "float32"
  )

  tv_progress(85, "Desenhando")
  tv_plot("Intensidade do tecido antes e depois", draw_tissue(volume$data[mask], corrected[mask]))
  window <- stats::quantile(volume$data[mask], c(0, 0.995), names = FALSE) * c(0, 1)
  shown <- function(data) replace(volume, "data", list(data))
  tv_plot("Volume antes da correção", tv_draw_slices(volume, n = 8, window = window), height = 4.5)
  tv_plot("Volume depois da correção", height = 4.5, {
    tv_draw_slices(shown(corrected), n = 8, window = window)
  })
  range <- range(field[mask])
  tv_plot("Campo dentro da máscara", height = 4.5, {
    tv_draw_slices(shown(replace(field, !mask, NA)), n = 8, window = range + c(-1e-6, 1e-6))
  }, description = paste0("De ", tv_number(range[1]), " (preto) a ", tv_number(range[2]), " (branco)."))
}

# Where there is tissue. Only there is the field known; what has no logarithm stays out.
tissue_of <- function(volume) {
  values <- tv_finite(volume)
  kind <- tv_param("mascara")
  if (kind != "arquivo" && length(tv_files()) > 1) {
    tv_warn("O segundo arquivo não foi usado. Para usá-lo como máscara, escolha “O segundo arquivo”.")
  }
  if (kind == "arquivo") {
    if (length(tv_files()) < 2) {
      tv_fail("Falta a máscara do tecido: escolha-a como segundo arquivo, ou use a máscara de Otsu.")
    }
    mask <- tv_read_mask(tv_file(2))
    tv_same_grid(list(volume, mask))
    mask <- mask$data
  } else {
    mask <- volume$data > if (kind == "otsu") {
      tv_otsu(values)
    } else {
      tv_describe(values, tv_param("percentil") / 100)[[6]]
    }
  }
  mask <- mask & !is.na(volume$data) & volume$data > 0
  if (sum(mask) < 1000) {
    tv_fail(
      "A máscara do tecido tem só ", sum(mask), " voxels com intensidade acima de zero, pouco para estimar ",
      "um campo. Confira o volume ou escolha outra máscara."
    )
  }
  mask
}

report <- function(before, after, field, levels) {
  spread <- function(values) 100 * stats::sd(values) / mean(values)
  varied <- spread(field)
  tv_metric(
    "Variação do campo", varied, "%", "Coeficiente de variação do campo dentro da máscara; 0 é um campo plano."
  )
  tv_metric("Coeficiente de variação do tecido antes", spread(before), "%")
  tv_metric("Coeficiente de variação do tecido depois", spread(after), "%")
  range <- tv_number(range(field))
  tv_text("Resultado", c(
    paste0(
      "Dentro da máscara, o campo ia de ", range[1], " a ", range[2], " vezes o brilho médio. ",
      if (varied < 2) {
        "Ele é quase plano: neste volume havia pouco a corrigir."
      } else {
        "O volume corrigido foi dividido por ele."
      }
    ),
    paste0(
      "Máscara: ", c(otsu = "limiar de Otsu", percentil = "percentil da imagem", arquivo = "segundo arquivo")[[
        tv_param("mascara")
      ]], ", com ", length(field), " voxels. Motor: R, à maneira do N3 e do N4."
    )
  ))
  going <- !levels$still
  if (any(going)) {
    tv_warn(
      "O campo ainda mudava quando acabaram as iterações do nível ", paste(which(going), collapse = ", "),
      ". Com mais iterações o resultado pode mudar um pouco."
    )
  }
  levels$still <- NULL
  names(levels) <- c("Espaçamento (mm)", "Iterações", "Última mudança (coeficiente de variação)")
  tv_table("Níveis do ajuste", data.frame(Nível = seq_len(nrow(levels)), levels, check.names = FALSE))
}

draw_tissue <- function(before, after) {
  both <- list(Antes = before, Depois = after)
  edges <- do.call(seq, c(as.list(range(lapply(both, stats::quantile, c(0.001, 0.999)))), length.out = 101))
  share <- vapply(both, function(x) 100 * tabulate(findInterval(x, edges), 101)[-101] / length(x), edges[-1])
  tv_frame(range(edges), c(0, max(share)), "Intensidade", "Voxels da máscara (%)")
  colours <- tv_palette(2)
  graphics::matlines((edges[-1] + edges[-101]) / 2, share, lty = 1, lwd = 2, col = colours)
  graphics::legend("topleft", names(both), col = colours, lwd = 2, bty = "n", cex = 0.85)
}

tv_run(analysis())
