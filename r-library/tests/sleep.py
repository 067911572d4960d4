"""Weights of our own for the networks that give sleep stages, in the published layout. Named with a signal, it gives
the stages that torch's own layers find in it, with the absent channels and kinds of signal masked."""
import os
import sys

import numpy as np
import torch
from scipy.signal import resample
from torch import nn

sys.path.insert(0, sys.argv[2])
from support.safetensors import write_safetensors
from weights import read_weights

WIDTH = 128
pooling = lambda heads: Part(transformer_layer=nn.TransformerEncoderLayer(WIDTH, heads, batch_first=True))


class Part(nn.Module):
    def __init__(self, **parts):
        super().__init__()
        for name, part in parts.items():
            self.add_module(name, part)


def reader(heads, layers, count):
    parts = {'positional_encoding': Part(), 'layer_norm': nn.LayerNorm(WIDTH)}
    parts['positional_encoding'].register_buffer('pe', torch.randn(1, count, WIDTH) / 10)
    layer = nn.TransformerEncoderLayer(WIDTH, heads, batch_first=True, norm_first=True)
    return {**parts, 'transformer_encoder': nn.TransformerEncoder(layer, layers, enable_nested_tensor=False)}


def tokenizer():
    steps, widths = [], [1, 4, 8, 16, 32, 64, WIDTH]
    for i in range(6):
        steps += [nn.Conv1d(widths[i], widths[i + 1], 5, 2, 2), nn.BatchNorm1d(widths[i + 1]), nn.ELU()]
        steps += [nn.LayerNorm([widths[i + 1], 320 >> i])]
    return Part(tokenizer=nn.Sequential(*steps, nn.AdaptiveAvgPool1d(1), nn.Flatten(), nn.Linear(WIDTH, WIDTH)))


def networks():
    encoder = Part(patch_embedding=tokenizer(), spatial_pooling=pooling(8), temporal_pooling=pooling(8), **reader(8, 6, 128))
    lstm = nn.LSTM(WIDTH, 64, batch_first=True, bidirectional=True)
    stager = Part(
        patch_embedding=tokenizer(), staging_head=Part(spatial_pooling=pooling(4), lstm=lstm, **reader(4, 1, 8196)),
        final_layer=nn.Linear(WIDTH, 5),
    )
    return encoder.eval(), stager.eval()


def pooled(layer, x, kinds):
    """x is the first of so many kinds, the others of which are masked."""
    every = torch.cat([x[:, None], torch.randn(len(x), kinds - 1, x.shape[1])], 1)
    absent = torch.arange(kinds).expand(len(x), -1) > 0
    return layer.transformer_layer(every, src_key_padding_mask=absent)[:, 0]


def through(part, x):
    return part.transformer_encoder(part.layer_norm(x + part.positional_encoding.pe[0, :len(x)])[None])


def scores(tokens):
    """Of whole chunks, and of the last ones as the end of one more."""
    x = encoder.patch_embedding.tokenizer(tokens[:, None])
    chunks = [through(encoder, x[start:start + 60])[0] for start in range(0, len(x) - 59, 60)]
    x = torch.cat([*chunks, through(encoder, x[-60:])[0][60 * len(chunks) - len(x):][:len(x) % 60]])
    head = stager.staging_head
    return stager.final_layer(head.lstm(through(head, pooled(head.spatial_pooling, x, 4)))[0][0])


torch.manual_seed(3)
encoder, stager = networks()
files = [os.path.join(os.path.dirname(sys.argv[1]), name) for name in ('base.safetensors', 'model.safetensors')]
with torch.no_grad():
    if len(sys.argv) == 3:
        # So that the made-up stages follow the signal, and each has its turn.
        for weight in stager.staging_head.lstm.parameters():
            weight *= 4
        stager.final_layer.weight *= 20
        rhythms = torch.sin(torch.linspace(1, 30, 60)[:, None] * torch.arange(640) * 2 * torch.pi / 128)
        stager.final_layer.bias -= scores(rhythms).mean(0)
        for network, file in zip((encoder, stager), files):
            write_safetensors(file, network.state_dict())
        assert [os.path.getsize(file) for file in files] == [19410992, 9702172]
    else:
        for network, file in zip((encoder, stager), files):
            network.load_state_dict(read_weights(file))
        values = np.loadtxt(sys.argv[3])
        values = resample(values, round(len(values) * 128 / float(sys.argv[4])))
        tokens = torch.from_numpy((values - values.mean()) / values.std()).float()[:len(values) // 3840 * 3840].reshape(-1, 640)
        np.savetxt(sys.stdout, scores(tokens).softmax(1).reshape(-1, 6, 5).mean(1))
