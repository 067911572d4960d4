"""Weights for the network that finds the brain, in the published layout but small: one feature that passes the head on. With
"full" they are random and as many as the published ones."""
import sys

import torch

sys.path.insert(0, sys.argv[2])
from support.safetensors import write_safetensors

tensors = {}


def conv(name, inner, outer, weights=(), bias=0.0):
    kernel = torch.zeros(outer, inner, 3, 3, 3)
    for channel, value in enumerate(weights):
        kernel[0, channel, 1, 1, 1] = value
    tensors[f'{name}.conv.weight'] = kernel
    tensors[f'{name}.conv.bias'] = torch.full((outer,), bias)


if sys.argv[3:] == ['full']:
    torch.manual_seed(1)
    widths, inner, skips = [16, 32, 64, 64, 64, 64], 1, []
    blocks = [('encoder', widths), ('decoder', [64, 64, 64, 64, 64, 32])]
    for part, outers in blocks:
        for level, outer in enumerate(outers):
            for number in range(2):
                conv(f'{part}.{level}.{number}', inner, outer)
                inner = outer
            if part == 'encoder':
                skips.append(inner)
            else:
                inner += skips.pop()
    for number, outer in enumerate((16, 16, 1)):
        conv(f'remaining.{number}', inner, outer)
        inner = outer
    write_safetensors(sys.argv[1], {name: torch.randn(tensor.shape) / 20 for name, tensor in tensors.items()})
    sys.exit()
for level in range(2):
    conv(f'encoder.{level}.0', 1, 1, [1])
    conv(f'decoder.{level}.0', 1 if level == 0 else 2, 1, [0])
# Bright is brain: the last skip brings the head itself.
conv('remaining.0', 2, 1, [0, 1])
conv('remaining.1', 1, 1, [-10], 6.0)
write_safetensors(sys.argv[1], tensors)
