"""Judges with scikit-learn and networkx what connectivity.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import networkx as nx
import numpy as np
from sklearn.covariance import ledoit_wolf


def read(name):
    return np.loadtxt(f'{sys.argv[1]}/{name}.txt', ndmin=2)


def check(name, ours, theirs):
    if not np.allclose(ours, theirs, rtol=0, atol=1e-6):
        print(name, ours, theirs)


for rows in ('many', 'few'):
    covariance, shrinkage = ledoit_wolf(read(rows))
    ours = read(f'{rows}-covariance')
    check(f'{rows} covariance', ours[:-1], covariance)
    check(f'{rows} shrinkage', ours[-1, 0], shrinkage)

for edges in ('joined', 'apart'):
    graph = nx.from_numpy_array(read(edges))
    steps = [d for _, row in nx.all_pairs_shortest_path_length(graph) for d in row.values() if d > 0]
    check(f'{edges} network', read(f'{edges}-measures')[0], [
        nx.density(graph), nx.average_clustering(graph), nx.global_efficiency(graph), np.mean(steps),
        nx.number_connected_components(graph),
    ])
    check(f'{edges} clustering', read(f'{edges}-nodes')[:, 1], list(nx.clustering(graph).values()))
print('compared')
