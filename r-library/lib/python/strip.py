"""Finds the brain in a head: a network that gives each voxel its distance to the brain's border, in mm and negative inside."""
import torch
from torch import nn
from torch.nn import functional
from trevalion import tv_progress
from volumes import read_channels
from weights import count_of, network_of, read_weights

# Slices that the finest layers work on at a time, and neighbours beyond those that they see. The whole head at once took 7.7 GB
# where this takes 4.7.
SLAB, REACH = 64, 8


def distance(weights, volume, size, out):
    """Reads a head of 1 mm voxels, with values from 0 to 1, from the file "volume"."""
    network = network_of(Network, read_weights(weights), 'extrai o encéfalo')
    tv_progress(10, 'Procurando o encéfalo')
    head = read_channels(volume, 1, size).copy()
    with torch.inference_mode():
        found = network(torch.from_numpy(head)[None])[0, 0]
    found.numpy().transpose().astype('<f4').tofile(out)


class Network(nn.Module):
    """As many levels and features as its weights have."""

    def __init__(self, weights):
        super().__init__()
        self.encoder = nn.ModuleList(blocks(weights, f'encoder.{i}') for i in range(count_of(weights, 'encoder')))
        self.decoder = nn.ModuleList(blocks(weights, f'decoder.{i}') for i in range(count_of(weights, 'decoder')))
        self.remaining = blocks(weights, 'remaining')

    def forward(self, x):
        finest = slab_by_slab(x.shape[2], lambda part: through(self.encoder[0], x[:, :, part]))
        skips = []
        x = functional.max_pool3d(finest, 2)
        for level in self.encoder[1:]:
            x = through(level, x)
            skips.append(x)
            x = functional.max_pool3d(x, 2)
        for level in self.decoder[:-1]:
            x = functional.interpolate(through(level, x), scale_factor=2)
            x = torch.cat([x, skips.pop()], 1)
        x = through(self.decoder[-1], x)

        def last_layers(part):
            below = functional.interpolate(x[:, :, part.start // 2:part.stop // 2], scale_factor=2)
            return self.remaining[-1].conv(through(self.remaining[:-1], torch.cat([below, finest[:, :, part]], 1)))

        return slab_by_slab(finest.shape[2], last_layers)


def slab_by_slab(count, layers):
    found = []
    for first in range(0, count, SLAB):
        part = slice(max(0, first - REACH), min(count, first + SLAB + REACH))
        found.append(layers(part)[:, :, first - part.start:first - part.start + SLAB])
    return torch.cat(found, 2)


class Block(nn.Module):
    def __init__(self, weights, name):
        super().__init__()
        outer, inner = weights[f'{name}.conv.weight'].shape[:2]
        self.conv = nn.Conv3d(inner, outer, 3, padding=1)


def through(level, x):
    for block in level:
        x = functional.leaky_relu_(block.conv(x), 0.2)
    return x


def blocks(weights, name):
    return nn.ModuleList(Block(weights, f'{name}.{i}') for i in range(count_of(weights, name)))
