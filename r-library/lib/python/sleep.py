"""Stages of sleep from one EEG derivation: a first network describes each 5 s, a second one reads the whole night so."""
import numpy as np
import torch
from resampling import resample
from torch import nn
from trevalion import tv_fail, tv_progress
from weights import count_of, network_of, read_weights

RATE = 128
TOKEN = 5 * RATE
# In tokens: what the first network reads at once, and what gets a stage.
CHUNK = 60
EPOCH = 6
CHUNKS_AT_ONCE = 16
# Into how many parts the networks divide their attention. Their weights tell everything but this.
HEADS = 8


def stages(encoder, head, signal, name, rate, out):
    """Reads one derivation from the file "signal" and writes into "out" the probabilities of W, N1, N2, N3 and R in each epoch."""
    # The file also holds what sums five minutes up in one description.
    encoder = network_of(Encoder, read_weights(encoder), 'descreve o sinal', unused='temporal_pooling.')
    head = network_of(Head, read_weights(head), 'reconhece os estágios')
    tv_progress(5, 'Preparando o sinal')
    tokens = prepared(np.fromfile(signal, '<f4').astype(float), name, rate)
    longest = rows(head.positional_encoding).shape[0]
    if len(tokens) > longest:
        tv_fail(f'O modelo lê no máximo {longest * 5 // 60} min de uma vez, e o trecho é mais longo. Analise só a noite.')
    described = describe(encoder, tokens)
    tv_progress(85, 'Lendo a noite inteira')
    with torch.inference_mode():
        found = head(described)
    found.reshape(-1, EPOCH, found.shape[1]).mean(1).numpy().astype('<f4').tofile(out)
    return {'heads': HEADS}


def prepared(raw, name, rate):
    """A row for each 5 s of the whole epochs."""
    values = resample(raw, round(len(raw) * RATE / rate))
    spread = values.std()
    if not spread > 1e-9 * max(1e-30, abs(raw).max()):
        tv_fail(f'A derivação “{name}” está plana no trecho analisado. Escolha outra.')
    count = len(values) // (EPOCH * TOKEN) * EPOCH
    return torch.from_numpy(((values - values.mean()) / spread)[:count * TOKEN].reshape(count, TOKEN).astype('f4'))


def describe(encoder, tokens):
    # The last chunk ends with the night, and takes what it lacks from the one before.
    size = min(CHUNK, len(tokens))
    starts = [*range(0, len(tokens) - size, size), len(tokens) - size]
    described = []
    for first in range(0, len(starts), CHUNKS_AT_ONCE):
        with torch.inference_mode():
            described.extend(encoder(torch.stack([tokens[start:start + size] for start in starts[first:first + CHUNKS_AT_ONCE]])))
        tv_progress(10 + 75 * len(described) / len(starts), 'Descrevendo o sinal')
    known = size * (len(starts) - 1)
    return torch.cat([*described[:-1], described[-1][known - starts[-1]:]])


class Encoder(nn.Module):
    """From chunks of tokens to a description of each token."""

    def __init__(self, weights):
        super().__init__()
        width = len(weights['layer_norm.weight'])
        self.patch_embedding = nn.Module()
        self.patch_embedding.tokenizer = tokenizer(weights, 'patch_embedding.tokenizer')
        self.spatial_pooling = pooling(weights, width)
        self.positional_encoding = places(weights)
        self.layer_norm = nn.LayerNorm(width)
        layers = 'transformer_encoder.layers'
        self.transformer_encoder = nn.TransformerEncoder(
            attention(weights, f'{layers}.0', width), count_of(weights, layers), enable_nested_tensor=False
        )

    def forward(self, chunks):
        x = alone(self.spatial_pooling, self.patch_embedding.tokenizer(chunks.reshape(-1, 1, TOKEN)))
        x = x.reshape(*chunks.shape[:2], -1)
        return self.transformer_encoder(self.layer_norm(x + rows(self.positional_encoding)[:x.shape[1]]))


class Head(nn.Module):
    """From the descriptions of a night to the probabilities of the stages."""

    def __init__(self, weights):
        super().__init__()
        width = len(weights['layer_norm.weight'])
        self.spatial_pooling = pooling(weights, width)
        self.positional_encoding = places(weights)
        self.layer_norm = nn.LayerNorm(width)
        layers = sum(name.startswith('lstm.weight_hh_l') and not name.endswith('_reverse') for name in weights)
        self.lstm = nn.LSTM(
            width, weights['lstm.weight_hh_l0'].shape[1], layers, batch_first=True, bidirectional='lstm.weight_hh_l0_reverse' in weights
        )
        self.fc = nn.Linear(weights['fc.weight'].shape[1], 5)

    def forward(self, x):
        x = alone(self.spatial_pooling, x)
        x = self.lstm(self.layer_norm(x + rows(self.positional_encoding)[:len(x)])[None])[0][0]
        return self.fc(x).softmax(1)


def tokenizer(weights, name):
    """Each step halves the signal, from one channel to as many as the weights have."""
    steps = []
    while f'{name}.{len(steps)}.weight' in weights:
        outer, inner, size = weights[f'{name}.{len(steps)}.weight'].shape
        normed = weights[f'{name}.{len(steps) + 3}.weight'].shape
        steps += [nn.Conv1d(inner, outer, size, 2, size // 2), nn.BatchNorm1d(outer), nn.ELU(), nn.LayerNorm(normed)]
    width, inner = weights[f'{name}.{len(steps) + 2}.weight'].shape
    return nn.Sequential(*steps, nn.AdaptiveAvgPool1d(1), nn.Flatten(), nn.Linear(inner, width))


def pooling(weights, width):
    module = nn.Module()
    module.transformer_layer = attention(weights, 'spatial_pooling.transformer_layer', width)
    return module


def alone(pooled, x):
    """The networks join several channels, and several kinds of signal, by attention. Here there is one of each: to leave out
    all absent ones is the same as to mask them."""
    return pooled.transformer_layer(x[:, None])[:, 0]


def attention(weights, name, width):
    return nn.TransformerEncoderLayer(width, HEADS, len(weights[f'{name}.linear1.weight']), batch_first=True)


def places(weights):
    module = nn.Module()
    module.register_buffer('pe', torch.zeros_like(weights['positional_encoding.pe']))
    return module


def rows(places):
    return places.pe.reshape(-1, places.pe.shape[-1])
