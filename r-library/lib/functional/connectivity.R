# How alike the courses of brain regions are, and networks of regions or electrodes.

# The correlations between columns: "pearson", or "parcial", what two have in common beyond all others. The partial ones
# come from a covariance drawn towards independence (see tv_shrunk_covariance()), since the inverse of a plain one breaks
# down when there are few time points for many regions. "effective" is how many independent time points the rows are worth.
tv_connectivity <- function(courses, kind = "pearson", effective = nrow(courses)) {
  if (kind == "pearson") return(stats::cor(courses))
  shrunk <- tv_shrunk_covariance(scale(courses), effective)
  inverse <- solve(shrunk$covariance)
  partial <- -stats::cov2cor(inverse)
  diag(partial) <- 1
  structure(partial, shrinkage = shrunk$shrinkage)
}

# The covariance of columns, drawn towards equal variances without correlation as far as the noise asks for it (Ledoit and
# Wolf 2004). Gives the covariance and "shrinkage", from 0 (as measured) to 1.
tv_shrunk_covariance <- function(data, effective = nrow(data)) {
  count <- nrow(data)
  data <- sweep(data, 2, colMeans(data))
  covariance <- crossprod(data) / count
  middle <- mean(diag(covariance))
  # How far the covariance is from its target, and how much of that the noise of so few rows explains.
  away <- sum(covariance^2) - ncol(data) * middle^2
  noise <- (sum(crossprod(data^2)) / count - sum(covariance^2)) / effective
  shrinkage <- if (away > 0) max(0, min(1, noise / away)) else 1
  list(covariance = (1 - shrinkage) * covariance + shrinkage * middle * diag(ncol(data)), shrinkage = shrinkage)
}

# Measures of a network given by its edges, a symmetric matrix of TRUE and FALSE with FALSE along the diagonal. For each
# node: grau (how many edges), agrupamento (which share of its neighbours' pairs are joined too) and eficiencia (the mean of
# 1 / steps to each other node). For all: density, clustering, efficiency, path (mean steps between joined nodes) and parts
# that don't touch.
tv_network <- function(edges) {
  edges <- edges + 0
  count <- nrow(edges)
  degree <- rowSums(edges)
  triangles <- rowSums((edges %*% edges) * edges)
  steps <- matrix(Inf, count, count)
  diag(steps) <- 0
  reached <- diag(count) > 0
  frontier <- reached
  step <- 0
  while (any(frontier)) {
    step <- step + 1
    frontier <- (frontier %*% edges > 0) & !reached
    steps[frontier] <- step
    reached <- reached | frontier
  }
  joined <- steps[is.finite(steps) & steps > 0]
  nodes <- data.frame(
    grau = degree, agrupamento = ifelse(degree > 1, triangles / (degree * (degree - 1)), 0),
    eficiencia = (rowSums(1 / (steps + diag(count))) - 1) / (count - 1)
  )
  list(
    nodes = nodes, density = mean(degree) / (count - 1), clustering = mean(nodes$agrupamento),
    efficiency = mean(nodes$eficiencia), path = if (length(joined)) mean(joined) else NA,
    parts = nrow(unique(reached))
  )
}

# A matrix of correlations as a picture, with the names of the rows where they fit.
tv_draw_connectivity <- function(matrix, names = rownames(matrix)) {
  count <- nrow(matrix)
  few <- count <= 40
  graphics::plot.new()
  size <- if (few) min(0.8, 28 / count) else 0.8
  room <- if (few) max(graphics::strwidth(names, "inches", cex = size)) + 0.2 else 0.5
  graphics::par(mai = c(if (few) room else 0.5, room, 0.15, 0.8), new = TRUE)
  graphics::plot.new()
  graphics::plot.window(c(0.5, count + 0.5), c(count + 0.5, 0.5), xaxs = "i", yaxs = "i")
  diag(matrix) <- 0
  reach <- max(0.1, ceiling(10 * max(abs(matrix))) / 10)
  graphics::rasterImage(tv_two_sided_colours(matrix / reach), 0.5, count + 0.5, count + 0.5, 0.5, interpolate = FALSE)
  at <- if (few) seq_len(count) else pretty(c(1, count))
  at <- at[at >= 1 & at <= count]
  for (side in 1:2) graphics::axis(side, at, if (few) names[at] else at, lwd = 0, line = -0.5, las = 2, cex.axis = size)
  # Measures that can't be negative need only half of the colours, which also holds in grey.
  lowest <- if (min(matrix) < 0) -1 else 0
  tv_draw_colour_bar(tv_two_sided_colours(cbind(seq(lowest, 1, length.out = 100))), reach * c(lowest, 1), "")
}

# The strongest connections between places of the world (mm, a row for each), seen from above and from the right:
# blue above 0, orange below. "edges" has the columns from, to (rows of "places") and value.
tv_draw_network <- function(places, edges, degree) {
  graphics::par(mfrow = c(1, 2), mar = c(1, 1, 2, 1), pty = "s")
  reach <- max(abs(edges$value), 1e-9)
  colours <- tv_palette(2)[ifelse(edges$value > 0, 1, 2)]
  for (view in c("de cima", "da direita")) {
    axes <- tv_frame_body(view, places)
    x <- places[, axes[1]]
    y <- places[, axes[2]]
    if (nrow(edges)) {
      graphics::segments(
        x[edges$from], y[edges$from], x[edges$to], y[edges$to], lwd = 0.5 + 2.5 * abs(edges$value) / reach,
        col = grDevices::adjustcolor(colours, 0.5)
      )
    }
    graphics::points(x, y, pch = 21, bg = "white", cex = 0.6 + 1.4 * degree / max(degree, 1))
  }
}
