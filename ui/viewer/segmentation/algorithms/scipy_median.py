import numpy as np
from scipy import ndimage as nd


def most(mask, radius, sizes):
    """What most of a cube is, as wide in millimetres along each axis."""
    share = mask.astype(float)
    for axis, size in enumerate(sizes):
        edges = (np.arange(-radius - 1, radius + 2)[:, None] + [-0.5, 0.5]) * size
        weights = np.diff(np.clip(edges, *(np.array([-1, 1]) * (radius + 0.5) * min(sizes))))[:, 0]
        share = nd.convolve1d(share, weights / weights.sum(), axis, mode="nearest")
    return share >= 0.5 - 1e-6


def kept(mask, smooth):
    """With the pieces that would lose more than half of themselves."""
    numbers, count = nd.label(mask, np.ones((3, 3, 3)))
    sizes, left = (np.bincount(numbers[m], minlength=count + 1) for m in (mask, mask & smooth))
    return smooth | mask & (2 * left < sizes)[numbers]
