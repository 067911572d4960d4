/*
 * Times analysis cards, run by runCard, against scripts in Python or R that do comparable work, or
 * against a fixed limit. While the module loads, scripts with fixed seeds write the input into one
 * temporary folder, and later steps build on those files, so the order of the statements matters.
 * The templates held in constants are the other side of each comparison. Those in Python print
 * their own milliseconds, while R is timed from outside. The end of the last benchmark removes the
 * folder.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { runCard } from '../tools/card-runner'
import { readCards } from '../tools/cards.mjs'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'cards-bench-'))
const head = join(folder, 'head.nii.gz')
const turned = join(folder, 'turned.nii.gz')

/** The example head, brought to 256³ voxels with fresh noise, and the same head turned, in another contrast. */
const MAKE = `
import nibabel, numpy as np
from scipy.ndimage import rotate, zoom
small = nibabel.load("examples/cabeca-t1.nii.gz")
large = zoom(np.asarray(small.dataobj, np.float32), [256 / n for n in small.shape], order=1)
other = rotate(np.where(large < 25, large, 200 - large), 6, reshape=False, order=1)
for path, voxels in ("${head}", large), ("${turned}", other):
    voxels += np.random.default_rng(1).normal(0, 3, voxels.shape)
    nibabel.save(nibabel.Nifti1Image(np.maximum(voxels, 0).astype(np.int16), np.diag([0.7, 0.8, 0.7, 1])), path)
`
// The paths under examples are relative, so the benchmark has to start in the root of the
// repository. In the second image values from 25 up are turned round, 150 becoming 50 for example,
// so that the two heads differ in contrast as well as by six degrees.
python(MAKE)

/**
 * The clock starts before the imports, so loading the libraries counts but starting Python
 * doesn't. The figures are taken twice, over all voxels and over those above a tenth of the
 * maximum, and then a histogram and twelve slices are drawn.
 */
const INSPECT = `
import time
start = time.perf_counter()
import nibabel, numpy as np
import matplotlib
matplotlib.use("Agg")
from matplotlib import pyplot
voxels = np.asarray(nibabel.load("${head}").dataobj)
inside = voxels[voxels > 0.1 * voxels.max()]
for values in (voxels, inside):
    values.mean(), values.std(), np.percentile(values, [2, 50, 98])
pyplot.hist(inside, 80)
pyplot.savefig("${folder}/histogram.png")
_, axes = pyplot.subplots(3, 4)
for axis, place in zip(axes.flat, np.linspace(20, 236, 12, dtype=int)):
    axis.imshow(voxels[:, :, place].T, cmap="gray")
pyplot.savefig("${folder}/slices.png")
print(1000 * (time.perf_counter() - start))
`

/**
 * The product of the two matrices leads from a voxel of the target to one of the moving image.
 * Both images have the same affine, so it is the identity until 5 is added: voxel (10, 10, 10)
 * takes its value from (15, 15, 15).
 */
const TRANSFORM = `
import time
start = time.perf_counter()
import nibabel, numpy as np
from scipy.ndimage import affine_transform
moving, target = nibabel.load("${turned}"), nibabel.load("${head}")
lead = np.linalg.inv(moving.affine) @ target.affine
lead[:3, 3] += 5
voxels = affine_transform(np.asarray(moving.dataobj, np.float32), lead, output_shape=target.shape, order=1)
image = nibabel.Nifti1Image(voxels, target.affine)
nibabel.openers.Opener.default_compresslevel = 1
nibabel.save(image, "${folder}/result.nii.gz")
print(1000 * (time.perf_counter() - start))
`

/**
 * Keeps the largest connected piece above 60. The slice [1:] drops the count of the background and
 * the + 1 makes up for it: counts of 900, 20 and 500 leave 20 and 500, whose maximum is at 1,
 * which is label 2. A ball with a radius of two voxels then closes gaps before the holes are
 * filled.
 */
const MASK = `
import time
start = time.perf_counter()
import nibabel, numpy as np
from scipy import ndimage
image = nibabel.load("${head}")
labels, _ = ndimage.label(np.asarray(image.dataobj) > 60)
mask = labels == np.bincount(labels.ravel())[1:].argmax() + 1
near = np.indices((5, 5, 5)) - 2
mask = ndimage.binary_fill_holes(ndimage.binary_closing(mask, (near ** 2).sum(0) <= 4))
nibabel.openers.Opener.default_compresslevel = 1
nibabel.save(nibabel.Nifti1Image(mask.astype(np.uint8), image.affine), "${folder}/mask.nii.gz")
nibabel.save(image, "${folder}/cropped.nii.gz")
print(1000 * (time.perf_counter() - start))
`

/** Ten minutes of 64 channels at 500 Hz, as the application keeps recordings, with an event every three seconds. */
const recording = join(folder, 'sinal.json')
// 300,000 samples at 500 Hz make 600 seconds. The 199 events start at 2 s and the last is at 596
// s, so a window around any of them fits into the recording. The samples lie channel after
// channel, without a header, in the file beside the JSON.
python(`
import json, numpy as np
np.random.default_rng(1).normal(0, 10, (64, 300000)).astype(np.float32).tofile("${folder}/sinal.f32")
channels = [{"label": f"E{i}", "unit": "uV", "type": "EEG"} for i in range(64)]
events = [{"onset": 2 + 3 * i, "duration": 0, "label": "a"} for i in range(199)]
header = {"samplingRate": 500, "nChannels": 64, "nSamples": 300000, "channels": channels, "annotations": events}
json.dump(header, open("${recording}", "w"))
`)
/**
 * A shared beginning for the two scripts below, which add their own work and print the time. It
 * has started the clock already, so reading the file counts in both.
 */
const EPOCHS = `
import time
start = time.perf_counter()
import numpy as np
data = np.fromfile("${folder}/sinal.f32", np.float32).reshape(64, -1).astype(float)
`

/**
 * The range visits the same 199 events in samples: 2 s is 1000, and 3 s is a step of 1500. Each
 * window has 1,251 samples, from one second before the event to one and a half after it. Power and
 * phase consistency take a call each, so the wavelets run twice.
 */
const PLANES = `${EPOCHS}
from mne.time_frequency import tfr_array_morlet
epochs = np.stack([data[:, at - 500 : at + 751] for at in range(1000, 298500, 1500)])
frequencies = np.geomspace(4, 45, 30)
for output in "avg_power", "itc":
    tfr_array_morlet(epochs, 500, frequencies, np.linspace(3, 8, 30), output=output, decim=5, verbose=False)
print(1000 * (time.perf_counter() - start))
`

/**
 * Pieces of 1,000 samples last two seconds, so the bins are 0.5 Hz apart and 16 to 25 cover 8 to
 * 12.5 Hz. The 101 rounds stand for the data and 100 surrogates. The small term keeps the diagonal
 * from dividing zero by zero, since a channel has no imaginary part with itself.
 */
const COUPLING = `${EPOCHS}
waves = np.fft.rfft(data.reshape(64, -1, 1000) * np.hanning(1000))[:, :, 16:26]
for _ in range(101):
    cross = np.einsum("ief,jef->ijef", waves, waves.conj(), optimize=True).imag
    np.abs(cross.sum(2)) / (np.abs(cross).sum(2) + 1e-9)
print(1000 * (time.perf_counter() - start))
`

/** Ten minutes of 64 channels at 250 Hz in which as many sources mix, each with moments of its own. */
const mixture = join(folder, 'mixture')
// The loudness of each source changes every 125 samples, which is half a second. That makes the
// sources far from Gaussian, without which an independent component analysis couldn't tell them
// apart. They get a folder of their own because the file names are the same as those of the
// recording above.
python(`
import json, os, numpy as np
random = np.random.default_rng(1)
loud = np.repeat(random.gamma(0.5, 2, (64, 1200)), 125, 1)
sources = random.normal(0, 10, (64, 150000)) * loud
os.mkdir("${mixture}")
(random.normal(0, 1, (64, 64)) @ sources).astype(np.float32).tofile("${mixture}/sinal.f32")
channels = [{"label": f"E{i}", "unit": "uV", "type": "EEG"} for i in range(64)]
header = {"samplingRate": 250, "nChannels": 64, "nSamples": 150000, "channels": channels, "annotations": []}
json.dump(header, open("${mixture}/sinal.json", "w"))
`)

/**
 * The factor 1e-6 turns microvolts into volts, the unit in which MNE keeps signals. The high-pass
 * at 1 Hz comes before the fit, so the components are learned from the filtered signal.
 */
const COMPONENTS = `
import time
start = time.perf_counter()
import mne, numpy as np
data = np.fromfile("${mixture}/sinal.f32", np.float32).reshape(64, -1) * 1e-6
raw = mne.io.RawArray(data, mne.create_info(64, 250, "eeg"), verbose=False)
raw.filter(1, None, verbose=False)
mne.preprocessing.ICA(method="fastica", random_state=1, verbose=False).fit(raw, verbose=False)
print(1000 * (time.perf_counter() - start))
`

/**
 * Brings each frame to the one at index 13, first by translation alone and then by a rigid step
 * that starts from that result.
 */
const FRAMES = `
import time
start = time.perf_counter()
import nibabel
from dipy.align import register_series
image = nibabel.load("examples/dinamica_pet.nii.gz")
affine, steps = image.affine, ["translation", "rigid"]
register_series(image.get_fdata(), 13, steps, series_affine=affine, ref_affine=affine)
print(1000 * (time.perf_counter() - start))
`

/** Two hundred measures of three hundred people, some missing. */
const table = join(folder, 'measures.tsv')
// 60,000 numbers in 300 rows give 200 columns, and 500 of the cells are emptied. The doubled
// backslash survives the template as \t, which R then reads as a tab.
inR(`set.seed(1); d <- matrix(rnorm(6e4), 300); d[sample(6e4, 500)] <- NA
write.table(d, "${table}", sep = "\\t", row.names = FALSE, col.names = paste0("v", 1:200), quote = FALSE)`)

/**
 * With gaps in the table each pair of columns has its own n, the people who have both values,
 * which crossprod counts for all pairs at once. The upper triangle holds each of the 19,900 pairs
 * once and leaves out the diagonal, where r is 1 and t would be infinite.
 */
const CORRELATE = `d <- as.matrix(read.delim("${table}"))
r <- cor(d, use = "pairwise"); n <- crossprod(!is.na(d)); t <- r * sqrt((n - 2) / (1 - r^2))
p <- p.adjust((2 * pt(-abs(t), n - 2))[upper.tri(r)], "BH")
png("${folder}/matrix.png", 2240, 2240, type = "cairo"); image(r); invisible(dev.off())
write.csv(data.frame(r = r[upper.tri(r)], p), "${folder}/pairs.csv")`

/** Three hundred measures of 150 people of three sites, a few of which tell the groups. */
const learned = join(folder, 'learned.csv')
// The first nine of 300 measures are raised by one for the cases. Group repeats every two rows and
// site every three, so each site has 25 people of each group and tells nothing about it. The
// measures start at the fourth column, which is why the script below takes them from index 3.
inR(`set.seed(1); case <- rep(0:1, 75); x <- matrix(rnorm(45000), 150); x[, 1:9] <- x[, 1:9] + case
d <- data.frame(participant_id = 1:150, sitio = rep(c("A", "B", "C"), 50), grupo = c("controle", "caso")[case + 1], x)
write.csv(d, "${learned}", row.names = FALSE)`)

/**
 * The number of threads has to be set before the imports, because OpenBLAS reads it when it is
 * loaded. One true score and 500 shuffled ones over five folds make 2,505 fits, and the scaler is
 * fitted anew in each.
 */
const SHUFFLE = `
import os, time
# With a thread for each core it takes five times as long.
os.environ["OPENBLAS_NUM_THREADS"] = "1"
start = time.perf_counter()
import pandas
from sklearn.linear_model import RidgeClassifier
from sklearn.model_selection import permutation_test_score
from sklearn.pipeline import make_pipeline
from sklearn.preprocessing import StandardScaler
data = pandas.read_csv("${learned}")
model = make_pipeline(StandardScaler(), RidgeClassifier(300))
permutation_test_score(model, data.iloc[:, 3:], data.grupo, cv=5, n_permutations=500, scoring="roc_auc")
print(1000 * (time.perf_counter() - start))
`

/** The example head's brain in a hundred regions, at 2 mm, and an image of it. */
const pet = join(folder, 'pet.nii.gz')
const regions = join(folder, 'regions.nii.gz')
// A hundred labelled voxels are drawn as seeds, and each labelled voxel gets the number of its
// nearest seed plus one. The + 1 keeps 0 for the background, and 100 still fits into uint8. The
// image holds the label modulo 7, so region 100 has the value 2.
python(`
import nibabel, numpy as np
from scipy.spatial import cKDTree
image = nibabel.load("examples/cabeca-rotulos.nii.gz")
labels = np.asarray(image.dataobj).astype(np.uint8)
places = np.argwhere(labels)
seeds = np.random.default_rng(1).permutation(places)[:100]
labels[labels > 0] = cKDTree(seeds).query(places)[1] + 1
nibabel.save(nibabel.Nifti1Image(labels, image.affine), "${regions}")
nibabel.save(nibabel.Nifti1Image((labels % 7).astype(np.float32), image.affine), "${pet}")
`)

/**
 * The filter wants a standard deviation in voxels: 6 mm of full width divided by 2.3548 is 2.55
 * mm, and at 2 mm a voxel that is 1.27. Each of the hundred masks is blurred over the whole
 * volume.
 */
const BLUR = `
import time
start = time.perf_counter()
import nibabel, numpy as np
from scipy.ndimage import gaussian_filter
labels = np.asarray(nibabel.load("${regions}").dataobj)
for label in range(1, 101):
    gaussian_filter((labels == label).astype(np.float32), 6 / 2.3548 / 2)
print(1000 * (time.perf_counter() - start))
`

/** A spectrum of one voxel, and the whole decomposition that takes its water away. */
const spectrum = join(folder, 'spectrum.txt')
// Each line is a frequency in hertz and a size. The one at -2 Hz is the water, over 200 times as
// strong as the next. The real and imaginary parts become two columns, and the JSON beside them
// names the same 2,000 samples a second as the time axis.
python(`
import json, numpy as np
time = np.arange(2048) / 2000
lines = (-330, 1.4), (-206, 1), (-184, 0.9), (-97, 0.7), (-2, 300)
signal = sum(size * np.exp((2j * np.pi * hertz - 15) * time) for hertz, size in lines)
noise = np.random.default_rng(1).normal(0, 0.05, (2048, 2))
np.savetxt("${spectrum}", np.stack([signal.real, signal.imag], 1) + noise)
json.dump({"SpectralWidth": 2000, "SpectrometerFrequency": 123.2}, open("${folder}/spectrum.json", "w"))
`)

/**
 * The product with 1 and 1j joins the two columns into complex numbers again. 2,048 points fill a
 * Hankel matrix of 1,024 by 1,025. The first 25 left vectors are compared with themselves one row
 * further on, and the eigenvalues of that step hold the frequency and the decay of each component.
 */
const DECOMPOSE = `
import time
start = time.perf_counter()
import numpy as np
from scipy.linalg import hankel, svd
signal = np.loadtxt("${spectrum}") @ [1, 1j]
vectors = svd(hankel(signal[:1024], signal[1023:]))[0][:, :25]
np.linalg.eigvals(np.linalg.lstsq(vectors[:-1], vectors[1:], rcond=None)[0])
print(1000 * (time.perf_counter() - start))
`

/** Lesions of six heads in 256³ voxels, as two people draw them. */
const pairs = join(folder, 'pairs.csv')
// The limit lets 0.3 % of the voxels through, about 50,000 in 256³, as scattered blobs of smoothed
// noise. The second drawing is the first moved by one voxel, so the two overlap without being
// equal. The table names its images without a folder, and they lie beside it.
python(`
import nibabel, numpy as np
from scipy.ndimage import gaussian_filter, shift
random = np.random.default_rng(1)
with open("${pairs}", "w") as table:
    table.write("exame,referencia,predicao\\n")
    for case in range(6):
        smooth = np.zeros((256, 256, 256), np.float32)
        smooth[50:200, 40:220, 60:200] = gaussian_filter(random.normal(size=(150, 180, 140)).astype(np.float32), 4)
        limit = np.quantile(smooth, 0.997)
        for who, moved in ("a", smooth), ("b", np.roll(smooth, 1, 0)):
            image = nibabel.Nifti1Image((moved > limit).astype(np.uint8), np.eye(4))
            nibabel.save(image, f"${folder}/{who}{case}.nii.gz")
        table.write(f"{case},a{case}.nii.gz,b{case}.nii.gz\\n")
`)

/**
 * Both masks are cut to the box around their union before the costly steps. The distance transform
 * measures to the nearest zero, hence the inverted edge, and the 95th percentile is taken in both
 * directions. Pieces count as connected across corners too, and unique lists those that the other
 * mask touches.
 */
const VALIDATE = `
import time
start = time.perf_counter()
import nibabel, numpy as np
from scipy.ndimage import binary_erosion, distance_transform_edt, find_objects, label
for case in range(6):
    masks = [np.asarray(nibabel.load(f"${folder}/{who}{case}.nii.gz").dataobj) > 0 for who in "ab"]
    around = find_objects(masks[0] | masks[1])[0]
    masks = [mask[around] for mask in masks]
    edges = [mask & ~binary_erosion(mask) for mask in masks]
    for i in 0, 1:
        np.percentile(distance_transform_edt(~edges[1 - i])[edges[i]], 95)
        np.unique(label(masks[i], np.ones((3, 3, 3)))[0][masks[1 - i]])
print(1000 * (time.perf_counter() - start))
`

/** Two thousand images of one person. */
const SLICES = 2000
const headers = join(folder, 'headers')
mkdirSync(headers)
for (let i = 0; i < SLICES; i++) {
  // All copies have the same content, so only their file names tell them apart. The source is a
  // test image that comes with the pydicom package of the system.
  copyFileSync(
    '/usr/lib/python3/dist-packages/pydicom/data/test_files/CT_small.dcm',
    join(headers, `${i}.dcm`),
  )
}

/**
 * Identifiers are replaced by a keyed hash, so the same one gets the same replacement in each file
 * and references between files still hold. Those under 1.2.840.10008 belong to the standard and
 * stay. 32 hex digits give at most 39 decimal ones, which with the prefix stays below the 64
 * characters that DICOM allows.
 */
const WITHOUT_NAMES = `
import time
start = time.perf_counter()
import hmac, pydicom
from pathlib import Path
def change(dataset, element):
    if element.VR in ("PN", "DA", "TM", "DT"):
        element.value = ""
    elif element.VR == "UI" and not str(element.value).startswith("1.2.840.10008"):
        digits = hmac.new(b"s", str(element.value).encode(), "sha256").hexdigest()
        element.value = f"2.25.{int(digits[:32], 16)}"
target = Path("${folder}/copies")
target.mkdir(exist_ok=True)
for path in Path("${headers}").iterdir():
    dataset = pydicom.dcmread(path)
    dataset.remove_private_tags()
    dataset.walk(change)
    dataset.PatientName = dataset.PatientID = "P-01"
    dataset.file_meta.MediaStorageSOPInstanceUID = dataset.SOPInstanceUID
    dataset.save_as(target / path.name)
print(1000 * (time.perf_counter() - start))
`

/**
 * Times the whole process, with the start of R. Calls that only prepare input ignore the result,
 * and a script that fails throws.
 */
function inR(code: string): number {
  const start = performance.now()
  execFileSync('Rscript', ['-'], { input: code })
  return performance.now() - start
}

/**
 * Hands back all that the script printed, so a caller that wants a number needs a script that
 * prints nothing else, or has to pick the line. As a function declaration it can be used by the
 * statements above.
 */
function python(code: string): string {
  return execFileSync('/usr/bin/python3', ['-c', code], { encoding: 'utf8' })
}

/**
 * The time is the one that runCard reports, so neither reading the cards nor removing the job
 * folder counts. When a card fails, its console output becomes the error and the job folder stays
 * for a look.
 */
async function run(id: string, files: string[], params = {}): Promise<number> {
  const card = readCards('r-library').find((each) => each.id === id)!
  const { seconds, exitCode, console, folder: job } = await runCard({ card, files, params })
  if (exitCode !== 0) throw new Error(console)
  rmSync(job, { recursive: true })
  return 1000 * seconds
}

const benchmarks: Benchmark[] = [
  {
    name: 'The card "desidentificar-dicom" on 2,000 files',
    // Only the first file is named here; the other 1,999 copies lie in the same folder.
    ours: () => run('desidentificar-dicom', [join(headers, '0.dcm')], { pseudonimo: 'P-01', semente: 's' }),
    beside: 'pydicom',
    theirs: () => Number(python(WITHOUT_NAMES)),
    runs: 3,
  },
  {
    name: 'The card "inspecao-nifti" on a 256³ volume',
    ours: () => run('inspecao-nifti', [head]),
    beside: 'nibabel, numpy and matplotlib',
    theirs: () => Number(python(INSPECT)),
    runs: 3,
  },
  {
    name: 'The card "mascara-cerebral-e-recorte" on a 256³ volume',
    ours: () => run('mascara-cerebral-e-recorte', [head]),
    beside: 'nibabel and scipy, without a picture',
    theirs: () => Number(python(MASK)),
    runs: 3,
  },
  {
    name: 'The card "validar-modelo-segmentacao" on six pairs of 256³',
    ours: () =>
      run('validar-modelo-segmentacao', [pairs], {
        modelo_id: 'synthstroke',
        col_referencia: 'referencia',
        col_predicao: 'predicao',
      }),
    beside: 'nibabel and scipy, without a picture',
    theirs: () => Number(python(VALIDATE)),
    runs: 3,
  },
  {
    name: 'The card "auditar-aprendizado" with 500 shuffles',
    // The 500 shuffles match n_permutations in the script on the other side, so a change to one
    // needs the same change in the other.
    ours: () =>
      run('auditar-aprendizado', [learned], { desfecho: 'grupo', sitio: 'sitio', n_embaralhamentos: 500 }),
    beside: "scikit-learn's permutation test alone",
    theirs: () => Number(python(SHUFFLE)),
    runs: 3,
  },
  {
    name: 'The card "correlacao-multivariada" on 200 columns',
    ours: () => run('correlacao-multivariada', [table]),
    beside: 'plain R with matrices',
    theirs: () => inR(CORRELATE),
    runs: 3,
  },
  ...['registro-rigido', 'registro-afim'].map((id) => ({
    name: `The card "${id}" on 256³ volumes`,
    ours: () => run(id, [head, turned]),
    beside: 'the half minute allowed',
    // A fixed limit in milliseconds, so nothing runs on this side.
    theirs: () => 30_000,
    runs: 1,
  })),
  {
    name: 'The card "eeg-tempo-frequencia" on 64 channels',
    ours: () => run('eeg-tempo-frequencia', [recording], { calcular_pac: false }),
    beside: 'MNE, power and phase consistency',
    theirs: () => Number(python(PLANES)),
    runs: 1,
  },
  {
    name: 'The card "eeg-conectividade" on 64 channels, with 100 surrogates',
    // The measure is the one that COUPLING works out by hand, the weighted phase-lag index.
    ours: () => run('eeg-conectividade', [recording], { metrica: 'wpli' }),
    beside: 'numpy, the phase-lag index alone',
    theirs: () => Number(python(COUPLING)),
    runs: 1,
  },
  {
    name: 'The card "eeg-ica-rotulada" on ten minutes of 64 channels',
    ours: () => run('eeg-ica-rotulada', [join(mixture, 'sinal.json')]),
    beside: 'MNE, the high-pass and FastICA alone',
    // Takes the last line alone, since any message a library prints above it would turn the number
    // into NaN.
    theirs: () => Number(python(COMPONENTS).trim().split('\n').at(-1)),
    runs: 1,
  },
  {
    name: 'The card "pet-cinetica" on a head that moves',
    ours: () =>
      run(
        'pet-cinetica',
        ['dinamica_pet.nii.gz', 'dinamica_regioes.nii.gz'].map((name) => `examples/${name}`),
      ),
    beside: 'dipy, the motion of 19 frames alone',
    theirs: () => Number(python(FRAMES).trim().split('\n').at(-1)),
    runs: 1,
  },
  {
    name: 'The card "pet-correcao-volume-parcial" on 100 regions',
    // The width of 6 is also written into BLUR, and the two have to stay equal for the comparison
    // to hold.
    ours: () => run('pet-correcao-volume-parcial', [pet, regions], { fwhm_mm: 6 }),
    beside: "scipy, each region's mask blurred whole",
    theirs: () => Number(python(BLUR)),
    runs: 3,
  },
  {
    name: 'The card "espectroscopia-voxel-unico" on 2048 points',
    ours: () => run('espectroscopia-voxel-unico', [spectrum], { hsvd_pontos: 2048 }),
    beside: 'scipy, the singular values of the Hankel matrix alone',
    theirs: () => Number(python(DECOMPOSE)),
    runs: 3,
  },
  {
    name: 'The card "aplicar-transformacao" on 256³ volumes',
    // The moving image comes first and the target second, the same roles as in TRANSFORM.
    ours: () => run('aplicar-transformacao', [turned, head], { fonte: 'parametros', translacao: '4, 4, 4' }),
    beside: 'nibabel and scipy, without a picture',
    theirs: () => Number(python(TRANSFORM)),
    runs: 3,
    // Removes the input of all the benchmarks above, so one that reads from the folder has to
    // stand before this entry or take over its end.
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
