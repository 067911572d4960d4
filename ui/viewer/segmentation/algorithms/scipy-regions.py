"""Random scans with labels on unequal voxels, and what SciPy makes of the tools that follow intensities. Label 3 is
locked. Arrays are base64."""

import base64
import json

import numpy as np
from scipy import ndimage as nd

from scipy_median import kept, most

# Always the same ones: now and then, others would have a voxel that only rounding keeps out of reach.
random = np.random.default_rng(18)


def packed(array, kind):
    return base64.b64encode(np.ascontiguousarray(array, kind).tobytes()).decode()


def structure(neighbours):
    return nd.generate_binary_structure(3, {6: 1, 18: 2, 26: 3}[neighbours])


def range_of(samples, tolerance):
    centre = np.median(samples.astype(float))
    width = tolerance * (1.4826 * np.median(abs(samples.astype(float) - centre)))
    return centre - width, centre + width


def alike(scan, samples, tolerance):
    low, high = range_of(samples[np.isfinite(samples)], tolerance)
    return (scan >= low) & (scan <= high)


def connected(candidates, seeds, joins):
    return nd.binary_propagation(seeds, joins, mask=candidates | seeds)


def noise_of(scan, axis):
    with np.errstate(invalid="ignore"):
        steps = abs(np.diff(scan, axis=axis)).astype(float).ravel()
    steps = np.sort(steps[np.isfinite(steps)])
    flat = steps[: int(np.ceil(0.75 * len(steps)))]
    return 1.374 * flat.mean() if len(flat) else 0


def tissue(samples, value, noise, tolerance):
    """Where the median of what lies around the value leads to."""
    centre, spread = value, noise
    for _ in range(10):
        away = abs(samples - centre)
        near = samples[away <= max(3 * spread, np.sort(away)[int(np.ceil(len(samples) / 4)) - 1])]
        middle = np.median(near)
        found = middle, max(noise, min(1.5 * noise, 1.4826 * np.median(abs(near - middle))))
        if found == (centre, spread):
            break
        centre, spread = found
    return centre - tolerance * spread, centre + tolerance * spread


def half_way(own, centre, others, everything, part):
    if others.size < 0.05 * everything.size:
        return own
    limit = centre + part * (np.median(others) - centre) / 2
    return own if part < 1 and abs(limit - centre) < abs(own - centre) else limit


def is_speck(scan, box, at, around, low, high, spread):
    """Whether a voxel and its neighbours lean away together from what is nearly all around."""
    alike = around[(around >= low) & (around <= high)]
    if 2 * alike.size < around.size:
        return False
    away = (scan.astype(float) - np.median(alike)) / spread
    side = np.sign(away[tuple(at)])
    if side * away[tuple(at)] <= 2.5:
        return False
    if (side * (around - np.median(alike)) / spread > 2.5).sum() >= 0.05 * around.size:
        return False
    cross = nd.binary_dilation(np.arange(scan.size).reshape(scan.shape) == np.ravel_multi_index(at, scan.shape)) & box
    cross[tuple(at)] = False
    return side * away[cross].sum() > 2.5 * np.sqrt(cross.sum())


def click(scan, labels, sizes):
    at = [int(i) for i in random.choice(np.argwhere(labels != 3))]
    radius, tolerance = random.uniform(1, 9), random.uniform(0.5, 4)
    neighbours, mode = int(random.choice([6, 18, 26])), str(random.choice(["substituir", "acrescentar", "remover"]))
    plane = random.choice([None, "axial", "coronal", "sagittal"])
    offsets = np.indices(scan.shape) - np.reshape(at, (3, 1, 1, 1))
    distance = np.sqrt(sum((offset * size) ** 2 for offset, size in zip(offsets, sizes)))
    slice_ = np.ones(scan.shape, bool)
    if plane:
        slice_ = offsets[["axial", "coronal", "sagittal"].index(plane)] == 0
    box = np.all([abs(offset) <= np.ceil(radius / size) for offset, size in zip(offsets, sizes)], 0) & slice_
    extent = np.ptp(np.argwhere(box), 0) + 1
    finest = min((axis for axis in (2, 1, 0) if extent[axis] > 1), key=lambda axis: sizes[axis], default=2)
    sample = max(sizes[finest], min(radius, 2 * sizes[finest]))
    samples = scan[box & (distance <= sample)].astype(float)
    samples, value = samples[np.isfinite(samples)], float(scan[tuple(at)])
    seed = distance == 0
    after = labels
    if np.isfinite(value):
        noise = noise_of(scan[box].reshape(extent), finest)
        low, high = tissue(samples, value, noise, tolerance)
        if 2 * low - high <= value <= 2 * high - low:
            after = labels.copy()
    if after is not labels:
        reach = slice_ & (distance <= radius)
        wider = slice_ & (distance <= 1.5 * radius) & np.isfinite(scan)
        around, centre, part = scan[wider].astype(float), (low + high) / 2, min(1, tolerance / 2.5)
        below, above = around[around < low], around[around > high]
        spread = (high - low) / 2 / tolerance
        low, high = half_way(low, centre, below, around, part), half_way(high, centre, above, around, part)
        if is_speck(scan, box, at, around, low, high, spread):
            after = labels
    if after is not labels:
        candidates = reach & (scan >= low) & (scan <= high) & (labels != 3)
        region = connected(candidates, seed, structure(neighbours))
        if mode == "remover":
            after[region & (labels == 1)] = 0
        else:
            if mode == "substituir" and labels[tuple(at)] == 1:
                pieces, _ = nd.label(labels == 1, structure(26))
                piece = pieces == pieces[tuple(at)]
                after[reach & piece & ~connected(candidates & piece, region & piece, structure(26))] = 0
            after[region] = 1
    options = dict(raioMm=radius, tolerancia=tolerance, conectividade=neighbours, modo=mode, plano=plane)
    return dict(at=at[::-1], options=options, after=packed(after, "u1"))


def propagate(scan, labels, sizes):
    axis = int(random.integers(3))
    start = int(random.integers(scan.shape[2 - axis]))
    tolerance, change = random.uniform(2, 8), random.uniform(0.3, 2)
    before = np.where(labels == 1, 0, labels)
    slices, scans = np.moveaxis(before, 2 - axis, 0), np.moveaxis(scan, 2 - axis, 0)
    middle = [size // 2 for size in slices.shape[1:]]
    disc = sum((i - m) ** 2 for i, m in zip(np.indices(slices.shape[1:]), middle)) <= 6
    pieces, _ = nd.label(disc & (slices[start] != 3), np.ones((3, 3)))
    slices[start][pieces == 1] = 1
    after = before.copy()
    written = np.moveaxis(after, 2 - axis, 0)
    for step in (1, -1):
        last, s = slices[start] == 1, start + step
        while 0 <= s < len(slices) and np.isfinite(scans[s - step][last]).any():
            candidates = alike(scans[s], scans[s - step][last], tolerance) & (slices[s] != 3)
            grown = connected(candidates, candidates & last, np.ones((3, 3)))
            if not grown.any() or abs(grown.sum() - last.sum()) / last.sum() > change:
                break
            written[s][grown] = 1
            last, s = grown, s + step
    options = dict(eixo=axis, tolerancia=tolerance, variacaoMaxima=change)
    return dict(before=packed(before, "u1"), options=options, after=packed(after, "u1"))


def split(scan, labels, sizes):
    neighbours, smallest = int(random.choice([6, 18, 26])), int(random.integers(0, 5))
    pieces, count = nd.label(labels == 1, structure(neighbours))
    voxels = np.bincount(pieces.ravel(), minlength=count + 1)
    order = [piece for piece in np.argsort(-voxels[1:], kind="stable") + 1 if voxels[piece] >= smallest]
    ids = [1, *range(10, 16)]
    after = np.where(labels == 1, 0, labels)
    kept = []
    for i, piece in enumerate(order):
        own = ids[i] if i < len(ids) else 1
        after[pieces == piece] = own
        box = nd.find_objects(pieces)[piece - 1][::-1]
        corners = [side.start for side in box] + [side.stop - 1 for side in box]
        kept.append([own, int(voxels[piece]), *corners])
    options = dict(conectividade=neighbours, minVoxels=smallest + 0.9 * (smallest > 0), idsLivres=[0, 256, 3.5, *ids[1:]])
    return dict(options=options, after=packed(after, "u1"), kept=kept)


def contour(scan, labels, sizes):
    scribble = np.zeros(scan.shape, bool)
    z, y, x = [int(random.integers(size)) for size in scan.shape]
    scribble[z, y, max(0, x - 2) : x + 3] = True
    near, margin = random.choice([0, random.uniform(1, 6)]), random.choice([0, random.uniform(-2, 3)])
    radius, tolerance, neighbours = int(random.integers(3)), random.uniform(1, 5), int(random.choice([6, 26]))
    result = np.zeros(scan.shape, bool)
    if np.isfinite(scan[scribble]).any():
        region = nd.distance_transform_edt(~scribble, sizes) <= near
        result = connected(region & alike(scan, scan[scribble], tolerance), scribble, structure(neighbours))
        result = kept(result, most(result, radius, sizes)) if radius else result
        if margin > 0 and result.any():
            result = nd.distance_transform_edt(~result, sizes) <= margin
        if margin < 0 and not result.all():
            result = nd.distance_transform_edt(result, sizes) > -margin
    options = dict(vizinhancaMm=near, margemMm=margin, suavizarVoxels=radius, tolerancia=tolerance, conectividade=neighbours)
    return dict(scribble=packed(scribble, "u1"), options=options, after=packed(result, "u1"))


def case():
    shape = random.integers(4, 16, 3)
    sizes = random.uniform(0.5, 2.5, 3)
    scan = (nd.gaussian_filter(random.normal(size=shape), 1.5) * 100).astype("f4")
    scan[random.random(shape) < 0.03] = random.choice([np.nan, np.inf, -np.inf])
    labels = random.choice([0, 0, 0, 1, 1, 2, 3], shape).astype("u1")
    tools = dict(click=click, propagate=propagate, split=split, contour=contour)
    found = {name: tool(scan, labels, sizes) for name, tool in tools.items()}
    grid = dict(dims=shape[::-1].tolist(), pixDims=sizes[::-1].tolist())
    return dict(**grid, scan=packed(scan, "f4"), labels=packed(labels, "u1"), **found)


print(json.dumps([case() for _ in range(150)], default=float))
