"""Networks of our own in the published form, whose two outputs are the whole tumour and the metastasis."""
import sys
from pathlib import Path

import torch


def save(name, channels, weights):
    """Outputs are sums of neighbours: the output, the channel, which of the three voxels along each axis, and its weight."""
    network = torch.nn.Conv3d(channels, 2, 3, padding=1)
    with torch.no_grad():
        network.weight.zero_()
        for output, channel, voxel, weight in weights:
            network.weight[output, channel, voxel, voxel, voxel] = weight
        network.bias.fill_(-10)
    torch.jit.script(network).save(Path(sys.argv[1]).parent / name)


# What is bright in FLAIR but not in T2, and what in T1 after contrast but not before.
save('t1-t1c-t2-fla.ts', 4, [(0, 3, 1, 20), (0, 2, 1, -20), (1, 1, 1, 20), (1, 0, 1, -20)])
# Metastases lie one voxel further along all axes than where they are.
save('t1c-o.ts', 1, [(0, 0, 1, 20), (1, 0, 0, 20)])
