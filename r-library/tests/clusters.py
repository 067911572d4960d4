"""Does again with SciPy what clusters.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import numpy as np
from scipy.sparse import coo_matrix
from scipy.sparse.csgraph import connected_components

folder, size = sys.argv[1], [int(n) for n in sys.argv[2].split()]


def read(name):
    return np.loadtxt(f'{folder}/{name}')


places = np.array(np.unravel_index(read('places').astype(int), size, order='F')).T
values = read('values')
apart = np.abs(places[:, None] - places[None])


def sums(touching, inside, weights):
    """For each place inside, what its cluster weighs."""
    some = np.flatnonzero(inside)
    _, label = connected_components(coo_matrix(touching[np.ix_(some, some)]), directed=False)
    result = np.zeros(len(values))
    result[some] = np.bincount(label, weights[some])[label] if len(some) else 0
    return result


def enhance(touching, e, h, steps):
    step = np.abs(values).max() / steps
    total = np.zeros(len(values))
    for sign in (1, -1):
        for height in step * np.arange(1, steps + 1):
            inside = sign * values >= height * (1 - 1e-12)
            total += sign * sums(touching, inside, np.ones(len(values))) ** e * height ** h * step
    return total


def check(name, theirs):
    if not np.allclose(read(name), theirs, rtol=1e-10, atol=1e-10):
        print(name)


for connectivity, most in ((6, 1), (18, 2), (26, 3)):
    touching = (apart.max(2) == 1) & (apart.sum(2) <= most)
    for name, weights in (('extent', np.ones(len(values))), ('mass', np.abs(values))):
        check(f'{name}-{connectivity}', sums(touching, values > 1, weights) + sums(touching, values < -1, weights))
    check(f'tfce-{connectivity}', enhance(touching, 0.5, 2, 50))
check('tfce-other', enhance(touching, 1.2, 0.7, 7))
print('compared')
