"""Weights for the network that gives a brain one number, in the published layout but small. Its numbers lie
around 110 for an age, and around 0 for a probability."""
import sys

import torch

sys.path.insert(0, sys.argv[2])
from support.safetensors import write_safetensors

WIDTH, INNER, PATCH = 24, 40, 16
torch.manual_seed(1)
spread, middle = (20.0, 110.0) if 'age' in sys.argv[1] else (1.0, 0.0)
some = lambda *size, spread=1.0: spread * torch.randn(*size)
tensors = {
    'patch_embedding.patch_embeddings.weight': some(WIDTH, 1, PATCH, PATCH, PATCH, spread=0.03),
    'patch_embedding.patch_embeddings.bias': some(WIDTH),
    'patch_embedding.position_embeddings': some(1, (96 // PATCH) ** 3, WIDTH),
    'norm.weight': 1 + some(WIDTH, spread=0.1), 'norm.bias': some(WIDTH, spread=0.1),
    'head.weight': some(1, WIDTH, spread=spread), 'head.bias': torch.tensor([middle]),
}
for block in range(2):
    for name, size in (('attn.qkv', (3 * WIDTH, WIDTH)), ('attn.out_proj', (WIDTH, WIDTH)), ('mlp.linear1', (INNER, WIDTH)), ('mlp.linear2', (WIDTH, INNER))):
        tensors[f'blocks.{block}.{name}.weight'] = some(*size, spread=0.4)
        if name != 'attn.qkv':
            tensors[f'blocks.{block}.{name}.bias'] = some(size[0], spread=0.1)
    for name in ('norm1', 'norm2'):
        tensors[f'blocks.{block}.{name}.weight'] = 1 + some(WIDTH, spread=0.1)
        tensors[f'blocks.{block}.{name}.bias'] = some(WIDTH, spread=0.1)
write_safetensors(sys.argv[1], tensors)
