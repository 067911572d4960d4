/*
 * Times one source estimate in R and in MNE-Python, each in a process of its own. Both programs
 * run their own clock and print nothing but the milliseconds, which `measured` turns into a
 * number, so starting the interpreter and loading libraries doesn't count. The paths to the R
 * library are relative, so the working directory has to be the one that holds `r-library`.
 */
import { execFileSync } from 'node:child_process'
import { resolve } from 'node:path'
import type { Benchmark } from './frame'

/** Some 5,000 positions in a head of three layers, 64 electrodes, and 100 samples of white noise. */
const OURS = `
source("r-library/lib/trevalion.R", encoding = "UTF-8")
set.seed(1)
electrodes <- matrix(rnorm(192), 64)
electrodes <- 95 * electrodes / sqrt(rowSums(electrodes^2))
data <- matrix(rnorm(6400), 100)
start <- proc.time()[[3]]
model <- tv_sphere_model(electrodes, c(0, 0, 0), 95 * c(0.87, 0.92, 1), c(0.33, 0.0042, 0.33))
white <- tv_whitener(data)$whitener
problem <- tv_inverse_problem(white %*% tv_sphere_gain(model, tv_ball_grid(c(0, 0, 0), 79, 7.5)))
map <- tv_source_strength(tv_inverse_kernel(problem, 1 / 9, "sloreta"), tcrossprod(data, white))
cat(1000 * (proc.time()[[3]] - start))
`

/**
 * MNE counts in metres: 0.095, 0.0075 and 0.079 are the 95, 7.5 and 79 of the R program and have
 * to change with them. The cube has 21 steps on each axis, 9,261 places, and the ball keeps about
 * half.
 */
const THEIRS = `
import time, warnings
import mne, numpy as np
warnings.simplefilter("ignore")
mne.set_log_level("ERROR")
random = np.random.default_rng(1)
places = random.normal(size=(64, 3))
places *= 0.095 / np.linalg.norm(places, axis=1, keepdims=True)
names = [f"E{i}" for i in range(64)]
info = mne.create_info(names, 250, "eeg")
info.set_montage(mne.channels.make_dig_montage(dict(zip(names, places)), coord_frame="head"))
evoked = mne.EvokedArray(random.normal(0, 1e-6, (64, 100)), info).set_eeg_reference(projection=True)
noise = mne.make_ad_hoc_cov(evoked.info)
steps = np.arange(-10, 11) * 0.0075
grid = np.stack(np.meshgrid(steps, steps, steps), -1).reshape(-1, 3)
far = np.linalg.norm(grid, axis=1)
# There is no gain for the centre itself.
grid = grid[(far > 1e-6) & (far <= 0.079)]
start = time.perf_counter()
sphere = mne.make_sphere_model((0, 0, 0), 0.095, relative_radii=(0.87, 0.92, 1), sigmas=(0.33, 0.0042, 0.33))
grid = dict(rr=grid, nn=np.tile([0, 0, 1.0], (len(grid), 1)))
sources = mne.setup_volume_source_space(pos=grid, sphere=sphere, sphere_units="m")
forward = mne.make_forward_solution(evoked.info, None, sources, sphere, meg=False, mindist=0)
operator = mne.minimum_norm.make_inverse_operator(evoked.info, forward, noise, loose=1.0, depth=None)
mne.minimum_norm.apply_inverse(evoked, operator, 1 / 9, "sLORETA")
print(1000 * (time.perf_counter() - start))
`

/**
 * Number ignores the newline at the end, but any other printed word would give NaN. A program that
 * exits with an error makes execFileSync throw. What `environment` names wins over the inherited
 * variables.
 */
const measured = (program: string, options: string[], environment = {}) =>
  Number(execFileSync(program, options, { env: { ...process.env, ...environment }, encoding: 'utf8' }))

export default [
  {
    name: 'Sources at 5,000 positions from 64 electrodes',
    ours: () => measured('Rscript', ['-e', OURS], { TV_LIB_DIR: resolve('r-library/lib') }),
    beside: 'MNE, gain, inverse and map',
    theirs: () => measured('/usr/bin/python3', ['-c', THEIRS]),
  },
] satisfies Benchmark[]
