"""Weights for the network that finds the brain, in the published layout: what is bright is brain. They are small or, with "full"
as the last word, as many as the published ones. The first feature of each layer passes the head on, the others are noise."""
import sys

import torch

sys.path.insert(0, sys.argv[2])
from support.safetensors import write_safetensors

full = sys.argv[3:] == ['full']
features = [16, 32, 64, 64, 64, 64] if full else [1, 1]
convolutions = 2 if full else 1
tensors = {}


def conv(name, inner, outer, source=0, factor=1.0, bias=0.0):
    kernel = torch.randn(outer, inner, 3, 3, 3) / (27 * inner) ** 0.5
    kernel[0] = 0
    kernel[0, source, 1, 1, 1] = factor
    tensors[f'{name}.conv.weight'] = kernel
    tensors[f'{name}.conv.bias'] = torch.full((outer,), bias)


def level(name, inner, outer, source=0):
    for i in range(convolutions):
        conv(f'{name}.{i}', outer if i else inner, outer, 0 if i else source)


torch.manual_seed(1)
width = 1
for i, outer in enumerate(features):
    level(f'encoder.{i}', width, outer)
    width = outer
for i, beside in enumerate(reversed(features)):
    outer = features[-i] if i else features[-1]
    level(f'decoder.{i}', width, outer)
    width = outer + beside
# The last features beside those of the decoder bring the head itself.
level('remaining', width, features[0], source=width - features[0])
conv(f'remaining.{convolutions}', features[0], 1, factor=-10.0, bias=6.0)
write_safetensors(sys.argv[1], tensors)
