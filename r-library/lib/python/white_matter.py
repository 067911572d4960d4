"""Tells the brain's structures and the lesions of its white matter apart, in a head of any contrast."""
import math
import time

import numpy as np
import torch
from torch import nn
from torch.nn import functional
from trevalion import time_left, tv_fail, tv_progress
from volumes import read_channels, write_lesions
from weights import count_of, network_of, read_weights

# In the order of the network's outputs, of which the last ones are no labels: seven in the middle, then left and right.
LABELS = [
    0, 14, 15, 16, 24, 77, 85,
    2, 3, 4, 7, 8, 10, 11, 12, 13, 17, 18, 26, 28,
    41, 42, 43, 46, 47, 49, 50, 51, 52, 53, 54, 58, 60,
]
MIRRORED = [*range(7), *range(20, 33), *range(7, 20)]
LESION = LABELS.index(77)

# Slices of the head that are worked on at a time: only what a step gives needs memory for all of it.
SLAB = 8


def lesions(weights, volume, size, memory, out):
    """Reads a prepared head of 1 mm voxels from the file "volume". "memory" is the limit in GB."""
    padded = [-(-length // 32) * 32 for length in size]
    network = network_of(Network, read_weights(weights), 'marca lesões da substância branca')
    needed = gigabytes(network, padded)
    if needed > memory:
        tv_fail(
            f'A rede precisaria de uns {math.ceil(needed)} GB para esta cabeça, acima do limite. Diminua a margem, recorte o pescoço '
            'ou aumente o limite de memória.'
        )
    before = [(more - length) // 2 for more, length in zip(padded, size)]
    place = tuple(slice(first, first + length) for first, length in zip(before, size))
    head = np.zeros(padded, 'f4')
    head[place] = read_channels(volume, 1, size)[0]
    found = both_ways(network, torch.from_numpy(head)[None, None])
    write_lesions(found[0].numpy()[(slice(None), *place)], LABELS, LESION, out)


def both_ways(network, head):
    """The mean of what the network says of a head and of its mirror image, whose left is its right."""
    began = time.monotonic()

    def tell(share):
        # The first steps are small and say little about the rest.
        tv_progress(100 * share, f'Aplicando a rede{time_left(began, share) if share > 0.02 else ""}')

    with torch.inference_mode():
        found = network(head, lambda share: tell(share / 2))
        mirrored = network(head.flip(2), lambda share: tell(0.5 + share / 2))
        for output, other in enumerate(MIRRORED):
            found[:, output] += mirrored[:, other].flip(1)
        return found.div_(2)


def gigabytes(network, size):
    """What the finest level holds at once: its features twice, the coarser ones, a slab of both and the first pass's answer."""
    finest, coarser = (level.basic_module.SingleConv2.conv.out_channels for level in network.encoders[:2])
    slab = 4 * (finest + coarser) * (SLAB + 2) / size[0]
    return 4 * np.prod(size) * (2 * finest + coarser / 8 + slab + len(LABELS)) / 1e9


class Network(nn.Module):
    """As many levels and features as its weights have."""

    def __init__(self, weights):
        super().__init__()
        self.encoders = nn.ModuleList(Level(weights, f'encoders.{i}') for i in range(count_of(weights, 'encoders')))
        self.decoders = nn.ModuleList(Level(weights, f'decoders.{i}') for i in range(count_of(weights, 'decoders')))
        outer, inner = weights['final_conv.weight'].shape[:2]
        if outer < len(LABELS):
            raise ValueError('other labels')
        self.final_conv = nn.Conv3d(inner, outer, 1)

    def forward(self, x, told):
        """The labels' probabilities. "told" hears how far the work is, from 0 to 1."""
        levels = [*range(len(self.encoders)), *reversed(range(len(self.decoders)))]
        steps = [step for level in (*self.encoders, *self.decoders) for step in level.basic_module.children()]
        work = np.cumsum([step.conv.weight.numel() / 8 ** level for step, level in zip(steps, np.repeat(levels, 2))])
        done = iter(work / work[-1])
        skips = []
        for level in self.encoders:
            if skips:
                x = functional.max_pool3d(skips[-1], 2)
            for step in level.basic_module.children():
                x = step(x)
                told(next(done))
            skips.append(x)
        skips.pop()
        for level in self.decoders:
            first, second = level.basic_module.children()
            x = first(skips[-1], x)
            told(next(done))
            # Here and not in the call, which would keep it until it ends.
            skips.pop()
            x = second(x)
            told(next(done))
        return self.probabilities(x)

    def probabilities(self, x):
        found = torch.empty(len(x), len(LABELS), *x.shape[2:])
        for first in range(0, x.shape[2], SLAB):
            slab = self.final_conv(x[:, :, first:first + SLAB])
            found[:, :, first:first + SLAB] = torch.softmax(slab[:, :len(LABELS)], 1)
        return found


class Level(nn.Module):
    def __init__(self, weights, name):
        super().__init__()
        self.basic_module = nn.Module()
        self.basic_module.SingleConv1 = Step(weights, f'{name}.basic_module.SingleConv1')
        self.basic_module.SingleConv2 = Step(weights, f'{name}.basic_module.SingleConv2')


class Step(nn.Module):
    def __init__(self, weights, name):
        super().__init__()
        outer, inner = weights[f'{name}.conv.weight'].shape[:2]
        self.groupnorm = nn.GroupNorm(8 if inner >= 8 else 1, inner)
        self.conv = nn.Conv3d(inner, outer, 3, padding=1, bias=False)

    def forward(self, x, coarser=None):
        """The features of the level below, half as fine, count behind those of this one."""
        scale, shift = self.standard([x] if coarser is None else [x, coarser])
        count = x.shape[2]
        found = torch.empty(len(x), self.conv.out_channels, *x.shape[2:])
        for first in range(0, count, SLAB):
            last = min(first + SLAB, count)
            # With a neighbour on each side, where there is one.
            begin, end = max(first - 1, 0), min(last + 1, count)
            slab = x[:, :, begin:end]
            if coarser is not None:
                below = functional.interpolate(coarser[:, :, begin // 2:(end + 1) // 2], scale_factor=2)
                slab = torch.cat([slab, below[:, :, begin % 2:begin % 2 + end - begin]], 1)
            slab = functional.pad(torch.addcmul(shift, slab, scale), (1, 1, 1, 1, begin == first, end == last))
            found[:, :, first:last] = functional.leaky_relu_(functional.conv3d(slab, self.conv.weight))
        return found

    def standard(self, parts):
        """What GroupNorm multiplies each feature by and adds to it. Making voxels larger changes neither mean nor spread."""
        moments = [torch.var_mean(part, (0, 2, 3, 4), unbiased=False) for part in parts]
        spread, mean = (torch.cat(each).double() for each in zip(*moments))
        groups = self.groupnorm.num_groups

        def shared(values):
            return values.view(groups, -1).mean(1).repeat_interleave(len(values) // groups)

        middle = shared(mean)
        scale = self.groupnorm.weight / (shared(spread + mean ** 2) - middle ** 2 + self.groupnorm.eps).sqrt()
        shift = self.groupnorm.bias - middle * scale
        return scale.float().view(1, -1, 1, 1, 1), shift.float().view(1, -1, 1, 1, 1)
