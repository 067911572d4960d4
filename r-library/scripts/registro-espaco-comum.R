#' id: registro-espaco-comum
#' title: Normalização para o espaço comum
#' summary: Faz a normalização espacial de um exame: leva-o ao espaço de um molde, como o MNI,
#'   primeiro com uma transformação afim e depois com um campo não linear que o deforma até que as
#'   estruturas coincidam, e grava os campos de ida e de volta.
#' description: Use para comparar pessoas voxel a voxel, levar lesões e mapas a um espaço comum ou trazer um atlas ao exame de alguém. Os campos gravados servem ao cartão “Aplicar campo de deformação a um volume”.
#' O exame e o molde devem mostrar o mesmo, com o mesmo contraste (uma T1 com um molde T1), os dois com crânio ou os dois sem. As escalas de intensidade podem ser diferentes, porque o que se compara é a correlação em torno de cada voxel. Para uma T2 ou um PET, normalize a T1 da mesma pessoa e aplique os campos dela. O mesmo par dá sempre os mesmos números.
#' Uma lesão grande deforma o que está em volta dela: confira o mosaico antes de usar o resultado.
#' category: preparacao
#' inputs: nifti | 1 | 2 | O exame e depois o molde; sem molde, vale o que a máquina já tem para a
#'   idade cerebral
#' param: preencher | Valor fora do campo de visão | number | 0 | help=O que recebem os voxels do
#'   molde que o exame não cobre: 0 em ressonância, cerca de −1000 (ar) em CT.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram nos mosaicos em xadrez que mostram o alinhamento.
#' tags: registro, normalização, deformação, molde, volume
#' estimatedTime: 1 a 2 minutos
#' references: Vercauteren T, Pennec X, Perchant A, Ayache N. Diffeomorphic demons: efficient non-parametric image registration. NeuroImage 2009;45(1 Suppl):S61-S72.
#' references: Lorenzi M, Ayache N, Frisoni GB, Pennec X. LCC-Demons: a robust and accurate symmetric diffeomorphic registration algorithm. NeuroImage 2013;81:470-483.
#' references: Lucas BD, Kanade T. An iterative image registration technique with an application to stereo vision. Proceedings of the 7th International Joint Conference on Artificial Intelligence 1981:674-679.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(2, "Lendo os volumes")
  scan <- tv_read_volume(tv_file(1))
  reference <- tv_read_volume(template_path())
  tv_progress(8, "Procurando a transformação afim")
  found <- tv_register(reference, scan, "afim", function(share) tv_progress(8 + 17 * share))
  tv_progress(25, "Deformando o exame")
  bent <- tv_deform(reference, scan, found$matrix, function(share) tv_progress(25 + 50 * share))
  tv_progress(75, "Conferindo")

  folded <- 100 * mean(tv_jacobian(bent$forward) <= 0)
  away <- sqrt(rowSums(matrix(bent$forward$data, ncol = 3)^2))[reference$data > tv_otsu(tv_finite(reference))]
  tv_metric(
    "Contraste local explicado", 100 * bent$agreement, "%",
    "Quanto da variação em torno de cada voxel do molde o exame explica depois da deformação; 100% é tudo."
  )
  tv_metric("Contraste local explicado só com a parte afim", 100 * bent$before, "%")
  tv_metric(
    "Voxels dobrados", folded, "%", "Onde o campo dobra, duas partes do exame caem no mesmo lugar. O certo é 0."
  )
  tv_metric("Deslocamento médio além da parte afim", mean(away, na.rm = TRUE), "mm")
  tv_metric("Deslocamento máximo além da parte afim", max(away, na.rm = TRUE), "mm")
  # First, for what it warns of stands above the text.
  told <- verdict(bent, folded, scan, reference)
  tv_text("Resultado", told)

  tv_progress(78, "Gravando")
  names <- c("campo-direto.nii.gz", "campo-inverso.nii.gz")
  tv_save_nifti(
    "Campo direto", bent$forward$data, names[1], reference, type = "float32", over = NULL,
    description = "Leva o exame ao espaço comum. Três componentes por voxel, em mm."
  )
  tv_save_nifti(
    "Campo inverso", bent$inverse$data, names[2], reference, type = "float32", over = NULL,
    description = "Traz do espaço comum ao exame. Três componentes por voxel, em mm."
  )
  save_record(found$matrix, names, scan, reference)
  moved <- tv_warp(scan, reference, bent$forward, after = solve(found$matrix), fill = tv_param("preencher"))
  tv_save_moved(
    "Exame no espaço comum", moved$data, tv_derived_name(scan$path, "normalizado", reference$path), reference, scan,
    type = "float32"
  )

  tv_progress(94, "Desenhando")
  slices <- tv_param("n_cortes")
  tv_plot("Molde e exame normalizado em xadrez", tv_draw_checkerboard(reference, moved, n = slices), height = 6)
  tv_plot("Só com a parte afim", height = 6, {
    tv_draw_checkerboard(reference, scan, found$matrix, slices)
  })
}

template_path <- function() {
  if (length(tv_files()) > 1) return(tv_file(2))
  path <- tv_template()
  if (is.null(path)) {
    tv_fail(
      "Falta o molde: escolha, depois do exame, o volume que define o espaço comum (por exemplo, uma T1 do ",
      "MNI152). Para não precisar escolhê-lo a cada vez, ponha o caminho dele na variável de ambiente ",
      "TV_TEMPLATE_MNI."
    )
  }
  tv_log("Molde: ", path)
  path
}

verdict <- function(bent, folded, scan, reference) {
  # Of the example head in T1 and T2 a seventh lies the wrong way round; of two T1, next to nothing.
  doubt <- if (bent$opposite > 0.1) {
    "onde o molde é claro o exame é escuro, como entre uma T1 e uma T2. Use um exame com o contraste do molde."
  } else if (folded > 0) {
    "o campo dobra em alguns lugares."
  } else if (bent$agreement < 0.4) {
    "mesmo deformado, o exame concorda pouco com o molde. Confira se os dois mostram o mesmo, com ou sem crânio."
  } else if (bent$agreement < bent$before - 0.002) {
    "o exame explica menos do contraste do molde depois dela do que só com a parte afim, que então serve melhor."
  }
  if (!is.null(doubt)) tv_warn_first("Não confie nesta deformação sem conferir o mosaico: ", doubt)
  paste0(
    "“", basename(scan$path), "” foi levado ao espaço de “", basename(reference$path), "”. Em torno de cada voxel ",
    "ele explica agora ", tv_number(100 * bent$agreement, 2), "% do contraste do molde; só com a parte afim ",
    "explicava ", tv_number(100 * bent$before, 2), "%. ",
    if (folded == 0) {
      "O campo não dobra em nenhum lugar."
    } else {
      paste0("O campo dobra em ", tv_number(folded), "% dos voxels.")
    },
    if (is.null(doubt)) " Confira no mosaico se as bordas continuam de um quadrado ao outro."
  )
}

# What others need to use the fields.
save_record <- function(matrix, names, scan, reference) {
  path <- file.path(tv_out_dir(), "campo-deformacao.json")
  tv_write_file(path, tv_to_json(list(
    tipo = "deformacao",
    movel = tv_name_with_person(scan$path),
    referencia = tv_name_with_person(reference$path),
    campo_direto = names[1],
    campo_inverso = names[2],
    matriz_4x4 = lapply(1:4, function(row) matrix[row, ]),
    convencao = list(
      matriz = "A leva do mundo do exame ao mundo da referência, em mm (RAS).",
      campos = "Três componentes em mm do mundo da referência (direita, frente, cima), na grade da referência.",
      direto = paste(
        "O exame na grade da referência: no lugar x da referência, lê-se o exame em A⁻¹(x + u(x)),",
        "com u do campo direto."
      ),
      inverso = paste(
        "A referência na grade do exame: no lugar s do exame, lê-se a referência em p + v(p), com p = A·s",
        "e v do campo inverso."
      )
    )
  )))
  tv_save_file("Ficha do campo de deformação", path)
}

tv_run(analysis())
