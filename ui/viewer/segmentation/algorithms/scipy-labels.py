"""Random labels on unequal voxels, and what SciPy makes of label 1 while label 3 is locked. Arrays are base64."""

import base64
import json

import numpy as np
from scipy import ndimage as nd

from scipy_median import kept, most

FACES, ALL = nd.generate_binary_structure(3, 1), np.ones((3, 3, 3), bool)


def packed(array):
    return base64.b64encode(np.ascontiguousarray(array).tobytes()).decode()


def written(labels, mask):
    """The labels before and after a mask becomes the extent of label 1."""
    kept = np.where(labels == 1, 0, labels)
    return [packed(labels), packed(np.where(mask & (labels != 3), 1, kept).astype(np.uint8))]


def moved(mask, distance, sizes):
    if distance > 0:
        return nd.distance_transform_edt(~mask, sizes) <= distance if mask.any() else mask
    return nd.distance_transform_edt(mask, sizes) > -distance if not mask.all() else mask


def blurred(mask, sigma, sizes):
    sigmas = sigma * min(sizes) / sizes
    reach = [max(1, int(np.ceil(3 * one))) for one in sigmas]
    return nd.gaussian_filter(mask.astype(float), sigmas, radius=reach, mode="nearest") >= 0.5


def pieces(mask, structure, smallest):
    numbers, _ = nd.label(mask, structure)
    sizes = np.bincount(numbers.ravel())
    sizes[0] = 0
    kept = np.arange(len(sizes)) == sizes.argmax() if smallest is None else sizes >= smallest
    return mask & kept[numbers]


def numbered(mask, structure):
    """The pieces, in the order of their first voxels."""
    numbers, count = nd.label(mask, structure)
    found, first = np.unique(numbers.ravel()[mask.ravel()], return_index=True)
    order = np.zeros(count + 1, np.int32)
    order[found[first.argsort()]] = np.arange(1, count + 1)
    return packed(order[numbers])


def signed(mask):
    outside, inside = (nd.distance_transform_edt(m) if not m.all() else np.full(m.shape, np.inf) for m in (~mask, mask))
    cap = np.hypot(*mask.shape)
    return np.where(mask, -np.minimum(cap, inside - 0.5), np.minimum(cap, outside - 0.5)).astype(np.float32).astype(float)


def between(labels, axis):
    """Both neighbouring drawings, moved to where their centre is on the way, mixed by how far the way is gone."""
    slices = np.moveaxis(labels.copy(), axis, 0)
    drawn = [s for s in range(len(slices)) if (slices[s] == 1).any()]
    for start, end in zip(drawn, drawn[1:]):
        masks = [slices[s] == 1 for s in (start, end)]
        centres = [np.argwhere(mask).mean(0) for mask in masks]
        move = centres[1] - centres[0]
        move = move if (abs(move) > 0.5).any() else 0 * move
        rows, columns = np.indices(masks[0].shape)
        for s in range(start + 1, end):
            way = (s - start) / (end - start)
            mixed = 0
            for mask, share, gone in zip(masks, (1 - way, way), (-way, 1 - way)):
                at = [np.floor(index + gone * step + 0.5).astype(int) for index, step in zip((rows, columns), move)]
                inside = np.all([(a >= 0) & (a < size) for a, size in zip(at, mask.shape)], 0)
                at = [np.clip(a, 0, size - 1) for a, size in zip(at, mask.shape)]
                mixed = mixed + share * np.where(inside, signed(mask)[tuple(at)], np.hypot(*mask.shape))
            slices[s][(mixed <= 0) & (slices[s] != 3)] = 1
    return [packed(labels), packed(np.moveaxis(slices, 0, axis))]


def drawn(random, labels, axis):
    """The other labels, with label 1 as a disc on every third slice or so, each overlapping the one before."""
    slices = np.moveaxis(np.where(labels == 1, 0, labels), axis, 0)
    size = np.array(slices.shape[1:])
    centre, radius = size // 2, min(size) / 4
    for s in range(0, len(slices), int(random.integers(2, 5))):
        disc = sum((i - c) ** 2 for i, c in zip(np.indices(size), centre)) <= radius**2
        slices[s][disc] = 1
        centre = np.clip(centre + random.integers(-1, 2, 2) * int(radius * 0.9), radius, size - 1 - radius).astype(int)
    return np.moveaxis(slices, 0, axis).astype(np.uint8)


def case(random, shape):
    sizes = random.uniform(0.4, 3, 3)
    noise = nd.gaussian_filter(random.normal(size=shape), random.uniform(0.5, 2))
    labels = np.digitize(noise, np.quantile(noise, [0.3, 0.45, 0.6])).astype(np.uint8)
    # Two of three in the middle of an empty grid, where a tool may look at a part only.
    if random.random() < 0.67:
        labels[nd.distance_transform_edt(np.pad(np.ones(shape), 1))[1:-1, 1:-1, 1:-1] < 5] = 0
    mask = labels == 1
    if not mask.any():
        return case(random, shape)
    distance, radius = random.uniform(0.3, 6), int(random.integers(1, 4))
    fine = sizes / min(sizes)
    holed = random.choice(4, shape, p=(0.04, 0.9, 0.03, 0.03)).astype(np.uint8)
    sparse = [drawn(random, labels, axis) for axis in range(3)]
    return {
        "dims": shape[::-1],
        "pixDims": sizes[::-1].tolist(),
        "distance": distance,
        "radius": radius,
        "labels": packed(labels),
        "distances": packed(nd.distance_transform_edt(~mask, sizes).astype(np.float32)),
        "pieces": [numbered(mask, structure) for structure in (FACES, ALL)],
        "changes": {
            "grow": written(labels, moved(mask, distance, sizes)),
            "shrink": written(labels, moved(mask, -distance, sizes)),
            "median": written(labels, kept(mask, most(mask, radius, sizes))),
            "gaussian": written(labels, kept(mask, blurred(mask, radius / 2, sizes))),
            "open": written(labels, kept(mask, moved(moved(mask, -radius, fine), radius, fine))),
            "close": written(labels, kept(mask, moved(moved(mask, radius, fine), -radius, fine))),
            "largest by faces": written(labels, pieces(mask, FACES, None)),
            "large by corners": written(labels, pieces(mask, ALL, 5)),
            "fill by faces": written(holed, nd.binary_fill_holes(holed == 1, ALL)),
            "fill by corners": written(holed, nd.binary_fill_holes(holed == 1, FACES)),
            "between z": between(sparse[0], 0),
            "between y": between(sparse[1], 1),
            "between x": between(sparse[2], 2),
        },
    }


random = np.random.default_rng(7)
shapes = [tuple(int(size) for size in random.integers(9, 26, 3)) for _ in range(40)] + [(1, 20, 30), (12, 1, 9)]
print(json.dumps([case(random, shape) for shape in shapes]))
