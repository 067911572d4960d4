"""Weights for the network that outlines strokes, in the published layout but small: what is brighter than the mean is a lesion,
the rest grey matter. Two of its layers beside plain numpy."""
import itertools
import sys

import numpy as np
import torch

sys.path.insert(0, sys.argv[2])
import stroke
from support.safetensors import write_safetensors
from weights import fill

OFFSETS = list(itertools.product((0, 1), repeat=3))


def weights():
    tensors = {}

    def conv(name, *shape):
        tensors[f'{name}.weight'] = torch.zeros(*shape, 3, 3, 3)
        tensors[f'{name}.bias'] = torch.zeros(shape[0])
        return tensors[f'{name}.weight'], tensors[f'{name}.bias']

    def unit(name, *shape):
        tensors[f'{name}.adn.A.weight'] = torch.ones(1)
        return conv(f'{name}.conv', *shape)

    below = 'unet.model.1.submodule'
    for name, inner in (('unet.model.0', 1), (f'{below}.0', 8)):
        unit(f'{name}.conv.unit0', 8, inner)
        conv(f'{name}.residual', 8, inner)
    unit(f'{below}.1.submodule.conv.unit0', 8, 8)
    unit(f'{below}.2.0', 16, 8)
    tensors[f'{below}.2.0.conv.bias'] = torch.zeros(8)
    unit(f'{below}.2.1.conv.unit0', 8, 8)
    up, _ = unit('unet.model.2.0', 16, 6)
    tensors['unet.model.2.0.conv.bias'] = torch.zeros(6)
    last, bias = conv('unet.model.2.1.conv.unit0.conv', 6, 6)
    # Eight voxels become the features of one, and pass beside all deeper levels.
    for feature, (i, j, k) in enumerate(OFFSETS):
        tensors['unet.model.0.residual.weight'][feature, 0, 1 + i, 1 + j, 1 + k] = 1
        up[feature, stroke.LESION, 1 + i, 1 + j, 1 + k] = 1
        up[feature, 1, 1 + i, 1 + j, 1 + k] = -1
    for label in range(6):
        last[label, label, 1, 1, 1] = 100
        bias[label] = 0 if label in (1, stroke.LESION) else -1000
    return tensors


def convolved(x, weight, bias, stride=1):
    padded = np.pad(x, [(0, 0), (1, 1), (1, 1), (1, 1)])
    size = [(length + stride - 1) // stride for length in x.shape[1:]]
    parts = [
        np.einsum('oc,cxyz->oxyz', weight[:, :, i, j, k], padded[:, i:, j:, k:][:, ::stride, ::stride, ::stride][:, :size[0], :size[1], :size[2]])
        for i, j, k in itertools.product(range(3), repeat=3)
    ]
    return sum(parts) + bias[:, None, None, None]


def widened(x, weight, bias):
    size = [2 * length for length in x.shape[1:]]
    found = np.zeros((weight.shape[1], *(length + 2 for length in size)))
    for i, j, k in itertools.product(range(3), repeat=3):
        found[:, i:i + size[0]:2, j:j + size[1]:2, k:k + size[2]:2] += np.einsum('co,cxyz->oxyz', weight[:, :, i, j, k], x)
    return found[:, 1:-1, 1:-1, 1:-1] + bias[:, None, None, None]


def normed(x, slope):
    x = (x - x.mean((1, 2, 3), keepdims=True)) / np.sqrt(x.var((1, 2, 3), keepdims=True) + 1e-5)
    return np.where(x > 0, x, slope * x)


torch.manual_seed(1)
tensors = weights()
write_safetensors(sys.argv[1], tensors)
random = {name: torch.randn(tensor.shape) for name, tensor in tensors.items()}
network = fill(stroke.Network(random), random)
values = {name: tensor.numpy().astype(float) for name, tensor in random.items()}
x = torch.randn(1, 1, 6, 8, 4)
with torch.inference_mode():
    down = network.unet.model[0](x)
    up = network.unet.model[2][0](torch.cat([down, down], 1))
name = 'unet.model.0'
expected = normed(
    convolved(x[0].numpy(), values[f'{name}.conv.unit0.conv.weight'], values[f'{name}.conv.unit0.conv.bias'], 2),
    values[f'{name}.conv.unit0.adn.A.weight'],
) + convolved(x[0].numpy(), values[f'{name}.residual.weight'], values[f'{name}.residual.bias'], 2)
assert abs(down[0].numpy() - expected).max() < 1e-4
name = 'unet.model.2.0'
expected = normed(
    widened(np.concatenate([expected, expected]), values[f'{name}.conv.weight'], values[f'{name}.conv.bias']),
    values[f'{name}.adn.A.weight'],
)
assert abs(up[0].numpy() - expected).max() < 1e-4
