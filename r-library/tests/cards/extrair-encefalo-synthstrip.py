"""How far the network that finds the brain is from its layers one by one, with random weights and some slices more than it works
on at a time."""
import os
import sys

sys.path.insert(0, os.path.join(os.environ['TV_LIB_DIR'], 'python'))
import strip
import torch
from torch.nn import functional
from weights import fill

torch.manual_seed(1)
sizes = {
    'encoder.0': [1, 3, 3], 'encoder.1': [3, 4, 4], 'decoder.0': [4, 4, 4], 'decoder.1': [8, 3, 3], 'remaining': [6, 3, 3, 1],
}
weights = {}
for level, features in sizes.items():
    for i, (inner, outer) in enumerate(zip(features, features[1:])):
        weights[f'{level}.{i}.conv.weight'] = torch.randn(outer, inner, 3, 3, 3) / 5
        weights[f'{level}.{i}.conv.bias'] = torch.randn(outer)


def layers(x, level):
    for i in range(len(sizes[level]) - 1):
        x = functional.conv3d(x, weights[f'{level}.{i}.conv.weight'], weights[f'{level}.{i}.conv.bias'], padding=1)
        x = x if (level, i) == ('remaining', 2) else functional.leaky_relu(x, 0.2)
    return x


head = torch.rand(1, 1, 2 * strip.SLAB + 8, 8, 8)
with torch.inference_mode():
    fine = layers(head, 'encoder.0')
    coarse = layers(functional.max_pool3d(fine, 2), 'encoder.1')
    x = layers(functional.max_pool3d(coarse, 2), 'decoder.0')
    x = layers(torch.cat([functional.interpolate(x, scale_factor=2), coarse], 1), 'decoder.1')
    x = layers(torch.cat([functional.interpolate(x, scale_factor=2), fine], 1), 'remaining')
    found = fill(strip.Network(weights), weights)(head)
print(float((found - x).abs().max() / x.std()))
