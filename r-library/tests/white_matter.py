"""Weights for the network that marks white matter lesions, in the published layout but small: what is brighter than the mean is
a lesion, the rest fluid. One of its layers beside plain numpy, and its two sides."""
import itertools
import sys

import numpy as np
import torch

sys.path.insert(0, sys.argv[2])
import white_matter
from support.safetensors import write_safetensors
from trevalion import Failure
from weights import fill


def weights():
    tensors = {}

    def step(name, inner, outer, picture):
        tensors[f'{name}.groupnorm.weight'] = torch.ones(inner)
        tensors[f'{name}.groupnorm.bias'] = torch.zeros(inner)
        kernel = torch.zeros(outer, inner, 3, 3, 3)
        # The picture passes as a pair of features, itself and its negative: their difference outlives every layer.
        for feature, signs in enumerate(picture):
            for source, sign in enumerate(signs):
                kernel[feature, source, 1, 1, 1] = sign
        tensors[f'{name}.conv.weight'] = kernel

    pair = [(1, -1), (-1, 1)]
    step('encoders.0.basic_module.SingleConv1', 1, 2, [(1,), (-1,)])
    step('encoders.0.basic_module.SingleConv2', 2, 4, pair)
    step('encoders.1.basic_module.SingleConv1', 4, 2, [])
    step('encoders.1.basic_module.SingleConv2', 2, 2, [])
    step('decoders.0.basic_module.SingleConv1', 6, 4, pair)
    step('decoders.0.basic_module.SingleConv2', 4, 4, pair)
    final = torch.zeros(39, 4, 1, 1, 1)
    final[white_matter.LESION, :2, 0, 0, 0] = torch.tensor([5., -5])
    bias = torch.full((39,), -1000.)
    bias[[4, white_matter.LESION]] = 0
    # What follows the labels is something else.
    bias[33:] = 1000
    return {**tensors, 'final_conv.weight': final, 'final_conv.bias': bias}


write_safetensors(sys.argv[1], weights())
try:
    white_matter.lesions(sys.argv[1], None, [2000, 2000, 2000], 12, None)
    raise AssertionError
except Failure as failure:
    assert 'acima do limite' in str(failure)

torch.manual_seed(1)
random = {'a.groupnorm.weight': torch.randn(16), 'a.groupnorm.bias': torch.randn(16), 'a.conv.weight': torch.randn(3, 16, 3, 3, 3)}
step = white_matter.Step(random, 'a')
step = fill(step, {name[2:]: tensor for name, tensor in random.items()})
fine, coarser = torch.randn(1, 10, 20, 4, 6), torch.randn(1, 6, 10, 2, 3)
with torch.inference_mode():
    found = step(fine, coarser)[0].numpy()
joined = np.concatenate([fine[0].numpy(), coarser[0].numpy().repeat(2, 1).repeat(2, 2).repeat(2, 3)]).astype(float)
groups = joined.reshape(8, -1)
groups = (groups - groups.mean(1, keepdims=True)) / np.sqrt(groups.var(1, keepdims=True) + 1e-5)
scale, shift = (random[f'a.groupnorm.{name}'].numpy()[:, None, None, None] for name in ('weight', 'bias'))
padded = np.pad(groups.reshape(joined.shape) * scale + shift, [(0, 0), (1, 1), (1, 1), (1, 1)])
expected = sum(
    np.einsum('oc,cxyz->oxyz', random['a.conv.weight'][:, :, i, j, k].numpy(), padded[:, i:i + 20, j:j + 4, k:k + 6])
    for i, j, k in itertools.product(range(3), repeat=3)
)
assert abs(found - np.where(expected > 0, expected, 0.01 * expected)).max() < 1e-4


def by_side(head, told):
    """The left half is left thalamus, the right half the right one."""
    found = torch.zeros(1, 33, *head.shape[2:])
    half = head.shape[2] // 2
    found[:, white_matter.LABELS.index(10), :half] = found[:, white_matter.LABELS.index(49), half:] = 1
    return found


head = torch.zeros(1, 1, 6, 2, 2)
assert torch.equal(white_matter.both_ways(by_side, head), by_side(head, None))
