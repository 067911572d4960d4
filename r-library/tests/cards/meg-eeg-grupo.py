"""Prints the clusters that MNE finds in a stacked table of two conditions, given a file with the pairs of neighbours: a line
each with its p, the sum of its t and its number of points."""
import csv, sys, warnings
import mne
import numpy as np
from scipy.sparse import coo_matrix

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
with open(sys.argv[1]) as file:
    rows = list(csv.DictReader(file))
names = {key: list(dict.fromkeys(row[key] for row in rows)) for key in ('participante', 'condicao', 'tempo', 'canal')}
data = np.zeros([len(some) for some in names.values()])
for row in rows:
    data[tuple(some.index(row[key]) for key, some in names.items())] = float(row['valor'])
pairs = np.atleast_2d(np.loadtxt(sys.argv[2], int)) - 1
size = len(names['canal'])
touching = coo_matrix((np.ones(2 * len(pairs)), (np.r_[pairs[:, 0], pairs[:, 1]], np.r_[pairs[:, 1], pairs[:, 0]])), (size, size))
t, clusters, p, _ = mne.stats.spatio_temporal_cluster_1samp_test(
    data[:, 0] - data[:, 1], threshold=float(sys.argv[3]), n_permutations='all', adjacency=touching, out_type='indices',
)
for cluster, value in zip(clusters, p):
    print(repr(float(value)), repr(float(t[cluster].sum())), len(cluster[0]))
