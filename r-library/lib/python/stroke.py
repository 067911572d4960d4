"""Outlines strokes: a network that tells six kinds of tissue apart, the lesion among them."""
import numpy as np
import torch
from torch import nn
from volumes import read_channels, write_lesions
from weights import network_of, read_weights
from windows import fitting, slide

# Background, grey matter, white matter, both in one voxel, fluid, lesion.
LABELS = range(6)
LESION = 5


def lesions(weights, volume, size, window, overlap, out):
    """Reads a prepared head of 1 mm voxels from the file "volume"."""
    network = network_of(Network, named(read_weights(weights)), 'contorna AVCs')
    head = read_channels(volume, 1, size)
    found = slide(network, head, fitting([window] * 3, size, 32), overlap)
    write_lesions(torch.softmax(found, 0).numpy(), LABELS, LESION, out)


def named(weights):
    """Files differ in whether the names begin with what holds the network."""
    return {f'unet.{name.removeprefix("unet.")}': tensor for name, tensor in weights.items()}


class Network(nn.Module):
    """As many levels and features as its weights have."""

    def __init__(self, weights):
        super().__init__()
        self.unet = nn.Module()
        self.unet.model = level(weights, 'unet.model', top=True)
        if len(weights['unet.model.2.1.conv.unit0.conv.weight']) != len(LABELS):
            raise ValueError

    def forward(self, x):
        return self.unet.model(x)


def level(weights, name, top=False):
    """Halves the head, works on it further below, and doubles it again."""
    below = f'{name}.1.submodule'
    deepest = f'{below}.conv.unit0.conv.weight' in weights
    return nn.Sequential(
        Residual(weights, f'{name}.0', stride=2),
        Beside(Residual(weights, below) if deepest else level(weights, below)),
        nn.Sequential(Convolution(weights, f'{name}.2.0', up=True), Residual(weights, f'{name}.2.1', plain=top)),
    )


class Beside(nn.Module):
    def __init__(self, submodule):
        super().__init__()
        self.submodule = submodule

    def forward(self, x):
        return torch.cat([x, self.submodule(x)], 1)


class Residual(nn.Module):
    def __init__(self, weights, name, stride=1, plain=False):
        super().__init__()
        self.conv = nn.Sequential()
        self.conv.unit0 = Convolution(weights, f'{name}.conv.unit0', stride, plain=plain)
        outer, inner = weights[f'{name}.conv.unit0.conv.weight'].shape[:2]
        if stride > 1:
            self.residual = nn.Conv3d(inner, outer, 3, stride, padding=1)
        else:
            self.residual = nn.Identity() if inner == outer else nn.Conv3d(inner, outer, 1)

    def forward(self, x):
        return self.conv(x) + self.residual(x)


class Convolution(nn.Sequential):
    def __init__(self, weights, name, stride=1, up=False, plain=False):
        super().__init__()
        first, second = weights[f'{name}.conv.weight'].shape[:2]
        if up:
            self.conv = nn.ConvTranspose3d(first, second, 3, 2, padding=1, output_padding=1)
        else:
            self.conv = nn.Conv3d(second, first, 3, stride, padding=1)
        if not plain:
            self.adn = nn.Sequential()
            self.adn.N = nn.InstanceNorm3d(second if up else first)
            self.adn.A = nn.PReLU()
