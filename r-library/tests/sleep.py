"""Weights of our own for the networks that give sleep stages, in the published layout but narrow. Named with a signal, it gives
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

WIDTH = 16
attention = lambda: nn.TransformerEncoderLayer(WIDTH, 8, 32, batch_first=True)


class Part(nn.Module):
    def __init__(self, **parts):
        super().__init__()
        for name, part in parts.items():
            self.add_module(name, part)


def networks():
    steps, widths = [], [1, 2, 2, 4, 4, 8, 8]
    for i in range(6):
        steps += [nn.Conv1d(widths[i], widths[i + 1], 5, 2, 2), nn.BatchNorm1d(widths[i + 1]), nn.ELU()]
        steps += [nn.LayerNorm([widths[i + 1], 320 >> i])]
    steps += [nn.AdaptiveAvgPool1d(1), nn.Flatten(), nn.Linear(8, WIDTH)]
    encoder = Part(
        patch_embedding=Part(tokenizer=nn.Sequential(*steps)), spatial_pooling=Part(transformer_layer=attention()),
        temporal_pooling=Part(transformer_layer=attention()), positional_encoding=Part(), layer_norm=nn.LayerNorm(WIDTH),
        transformer_encoder=nn.TransformerEncoder(attention(), 2, enable_nested_tensor=False),
    )
    head = Part(
        spatial_pooling=Part(transformer_layer=attention()), positional_encoding=Part(), layer_norm=nn.LayerNorm(WIDTH),
        lstm=nn.LSTM(WIDTH, 8, 2, batch_first=True, bidirectional=True), fc=nn.Linear(WIDTH, 5),
    )
    for network, count in ((encoder, 128), (head, 400)):
        network.positional_encoding.register_buffer('pe', torch.randn(1, count, WIDTH) / 10)
    return encoder.eval(), head.eval()


def pooled(layer, x, kinds):
    """x is the first of so many kinds, the others of which are masked."""
    every = torch.cat([x[:, None], torch.randn(len(x), kinds - 1, x.shape[1])], 1)
    absent = torch.arange(kinds).expand(len(x), -1) > 0
    return layer.transformer_layer(every, src_key_padding_mask=absent)[:, 0]


def scores(tokens):
    """Of whole chunks, and of the last ones as the end of one more."""
    x = pooled(encoder.spatial_pooling, encoder.patch_embedding.tokenizer(tokens[:, None]), 10)
    through = lambda part: encoder.transformer_encoder(encoder.layer_norm(part + encoder.positional_encoding.pe[0, :60])[None])[0]
    chunks = [through(x[start:start + 60]) for start in range(0, len(x) - 59, 60)]
    x = torch.cat([*chunks, through(x[-60:])[60 * len(chunks) - len(x):][:len(x) % 60]])
    x = pooled(head.spatial_pooling, x, 4)
    return head.fc(head.lstm(head.layer_norm(x + head.positional_encoding.pe[0, :len(x)])[None])[0][0])


torch.manual_seed(3)
encoder, head = networks()
files = [os.path.join(os.path.dirname(sys.argv[1]), name) for name in ('base.safetensors', 'model.safetensors')]
with torch.no_grad():
    if len(sys.argv) == 3:
        # So that the made-up stages follow the signal, and each has its turn.
        for weight in head.lstm.parameters():
            weight *= 4
        head.fc.weight *= 20
        rhythms = torch.sin(torch.linspace(1, 30, 60)[:, None] * torch.arange(640) * 2 * torch.pi / 128)
        head.fc.bias -= scores(rhythms).mean(0)
        for network, file in zip((encoder, head), files):
            write_safetensors(file, network.state_dict())
    else:
        for network, file in zip((encoder, head), files):
            network.load_state_dict(read_weights(file))
        values = np.loadtxt(sys.argv[3])
        values = resample(values, round(len(values) * 128 / float(sys.argv[4])))
        tokens = torch.from_numpy((values - values.mean()) / values.std()).float()[:len(values) // 3840 * 3840].reshape(-1, 640)
        np.savetxt(sys.stdout, scores(tokens).softmax(1).reshape(-1, 6, 5).mean(1))
