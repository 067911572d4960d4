/*
 * Compares a card that cuts the brain out of a head with a plain script doing the same work.
 * `makeModel` writes random weights once, and both sides read that one file, so the network is
 * equally large for both. The masks mean nothing with such weights; only the time counts.
 */
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Benchmark } from './frame'
import { makeModel, python } from './own-model'

const { folder, weights, run } = makeModel('synthstrip', 'strip.py')
const head = resolve('examples/cabeca-t1.nii.gz')

/** The same way there and back: voxels of 1 mm, the network, its border, the largest piece without holes. */
const PLAIN = `
import json
import nibabel, numpy as np, torch
from nibabel.processing import resample_from_to
from scipy import ndimage
from torch.nn import functional

with open("${weights}", "rb") as file:
    told = json.loads(file.read(int.from_bytes(file.read(8), "little")))
    data = bytearray(file.read())
weights = {
    name: torch.frombuffer(data, dtype=torch.float32, offset=each["data_offsets"][0], count=int(np.prod(each["shape"]))).reshape(each["shape"])
    for name, each in told.items()
}

def block(x, name, slope=0.2):
    return functional.leaky_relu(functional.conv3d(x, weights[name + ".conv.weight"], weights[name + ".conv.bias"], padding=1), slope)

image = nibabel.load("${head}")
size = np.array([192, 256, 192])
axes = np.array([[-1, 0, 0], [0, 0, 1], [0, -1, 0]])
size = np.abs(axes) @ size
middle = nibabel.affines.apply_affine(image.affine, (np.array(image.shape) - 1) / 2)
affine = nibabel.affines.from_matvec(axes, middle - axes @ ((size - 1) / 2))
seen = resample_from_to(image, (size, affine), order=1).get_fdata(dtype=np.float32)
seen -= seen.min()
x = torch.from_numpy((seen / np.percentile(seen, 99)).clip(0, 1))[None, None]
with torch.inference_mode():
    skips = []
    for level in range(6):
        for i in range(2):
            x = block(x, f"encoder.{level}.{i}")
        skips.append(x)
        x = functional.max_pool3d(x, 2)
    for level in range(6):
        for i in range(2):
            x = block(x, f"decoder.{level}.{i}")
        x = torch.cat([functional.interpolate(x, scale_factor=2), skips.pop()], 1)
    for i in range(3):
        x = block(x, f"remaining.{i}", 0.2 if i < 2 else 1)
distance = nibabel.Nifti1Image(x[0, 0].numpy(), affine)
inside = resample_from_to(distance, image, order=1, cval=1000).get_fdata() < 1
parts, count = ndimage.label(inside)
mask = ndimage.binary_fill_holes(parts == 1 + np.argmax(np.bincount(parts.ravel())[1:]))
nibabel.save(nibabel.Nifti1Image(mask.astype(np.uint8), image.affine), "${folder}/mask.nii.gz")
`

const benchmarks: Benchmark[] = [
  {
    name: 'The card "extrair-encefalo-synthstrip" on a head',
    // `run` points the card at the folder of these weights, throws if the card fails, and answers
    // the milliseconds the card took.
    ours: () => run('extrair-encefalo-synthstrip', head),
    beside: 'nibabel and plain torch, with the same weights',
    // The script reads the weights by hand: eight bytes give the header's length, and the header
    // tells where each tensor lies. Its grid has 192 × 192 × 256 voxels around the middle of the
    // head, and six halvings bring that to 3 × 3 × 4, so each side must be divisible by 64. The
    // last block has a slope of 1, which leaves its values as they are. On the way back, voxels
    // outside the grid get 1000 and so never pass for inside, which is below 1.
    theirs: () => void python(['-c', PLAIN]),
    runs: 1,
    // The weights and the script's mask lie here, so the folder must last until both sides have
    // run.
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
