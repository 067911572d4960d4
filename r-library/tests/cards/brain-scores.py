"""What the small network gives volumes, by plain numpy, with nibabel and skimage for the preparation."""
import json
import sys

import nibabel
import numpy as np
from scipy.special import erf
from skimage.transform import resize

with open(sys.argv[1], 'rb') as file:
    data = file.read()
start = 8 + int.from_bytes(data[:8], 'little')
w = {
    name: np.frombuffer(data[start:][slice(*told['data_offsets'])], '<f4').reshape(told['shape']).astype(float)
    for name, told in json.loads(data[8:start]).items()
}


def norm(x, name):
    x = (x - x.mean(-1, keepdims=True)) / np.sqrt(x.var(-1, keepdims=True) + 1e-5)
    return x * w[f'{name}.weight'] + w[f'{name}.bias']


def linear(x, name):
    return x @ w[f'{name}.weight'].T + w.get(f'{name}.bias', 0)


def attention(x, name):
    queries, keys, values = np.split(linear(x, f'{name}.qkv'), 3, -1)
    heads = []
    for part in np.split(np.arange(x.shape[-1]), 12):
        near = np.exp(queries[:, part] @ keys[:, part].T / np.sqrt(len(part)))
        heads.append(near / near.sum(1, keepdims=True) @ values[:, part])
    return linear(np.concatenate(heads, 1), f'{name}.out_proj')


def score(volume):
    kernel = w['patch_embedding.patch_embeddings.weight']
    x = np.stack([
        np.tensordot(kernel[:, 0], volume[i:i + 16, j:j + 16, k:k + 16], 3)
        for i in range(0, 96, 16) for j in range(0, 96, 16) for k in range(0, 96, 16)
    ])
    x = x + w['patch_embedding.patch_embeddings.bias'] + w['patch_embedding.position_embeddings'][0]
    for block in ('blocks.0', 'blocks.1'):
        x = x + attention(norm(x, f'{block}.norm1'), f'{block}.attn')
        inner = linear(norm(x, f'{block}.norm2'), f'{block}.mlp.linear1')
        x = x + linear(inner * (1 + erf(inner / np.sqrt(2))) / 2, f'{block}.mlp.linear2')
    return linear(norm(x[0], 'norm'), 'head')[0]


for path in sys.argv[2:]:
    image = nibabel.as_closest_canonical(nibabel.load(path)).get_fdata()
    brain = resize(image, (96, 96, 96), order=1, mode='edge', anti_aliasing=False)
    inside = brain != 0
    brain[inside] = (brain[inside] - brain[inside].mean()) / brain[inside].std()
    print(score(brain))
