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
