"""Gives each brain one number: a vision transformer that sees all of it at once."""
import torch
from torch import nn
from torch.nn import functional
from trevalion import tv_progress
from volumes import read_channels
from weights import count_of, network_of, read_weights

# Voxels along each side of what the network sees.
SIDE = 96
HEADS = 12


def scores(weights, brains):
    """Reads each brain from a file of its own."""
    network = network_of(Network, read_weights(weights), 'lê o encéfalo inteiro')
    found = []
    for brain in brains:
        tv_progress(100 * len(found) / len(brains), f'Aplicando o modelo: {len(found) + 1} de {len(brains)}')
        volume = read_channels(brain, 1, [SIDE] * 3).copy()
        with torch.inference_mode():
            found.append(network(torch.from_numpy(volume)[None]).item())
    return {'scores': found}


class Network(nn.Module):
    """As wide and as deep as its weights."""

    def __init__(self, weights):
        super().__init__()
        width, _, patch = weights['patch_embedding.patch_embeddings.weight'].shape[:3]
        inner = weights['blocks.0.mlp.linear1.weight'].shape[0]
        self.patch_embedding = nn.Module()
        self.patch_embedding.patch_embeddings = nn.Conv3d(1, width, patch, patch)
        self.patch_embedding.position_embeddings = nn.Parameter(torch.empty(1, (SIDE // patch) ** 3, width))
        self.blocks = nn.ModuleList(Block(width, inner) for _ in range(count_of(weights, 'blocks')))
        self.norm = nn.LayerNorm(width)
        self.head = nn.Linear(width, 1)

    def forward(self, x):
        x = self.patch_embedding.patch_embeddings(x).flatten(2).transpose(1, 2) + self.patch_embedding.position_embeddings
        for block in self.blocks:
            x = x + block.attention(block.norm1(x))
            x = x + block.mlp.linear2(functional.gelu(block.mlp.linear1(block.norm2(x))))
        # There is no token of the whole: in training the head read the first patch.
        return self.head(self.norm(x[:, 0]))


class Block(nn.Module):
    def __init__(self, width, inner):
        super().__init__()
        self.norm1, self.norm2 = nn.LayerNorm(width), nn.LayerNorm(width)
        self.attn = nn.Module()
        self.attn.qkv = nn.Linear(width, 3 * width, bias=False)
        self.attn.out_proj = nn.Linear(width, width)
        self.mlp = nn.Module()
        self.mlp.linear1, self.mlp.linear2 = nn.Linear(width, inner), nn.Linear(inner, width)

    def attention(self, x):
        # Queries, keys and values, each head by head.
        queries, keys, values = self.attn.qkv(x).unflatten(2, (3, HEADS, -1)).permute(2, 0, 3, 1, 4)
        near = torch.softmax(queries @ keys.transpose(2, 3) / keys.shape[3] ** 0.5, 3)
        return self.attn.out_proj((near @ values).transpose(1, 2).flatten(2))
