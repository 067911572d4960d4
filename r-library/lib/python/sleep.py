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
ENCODER_HEADS = 8
HEAD_HEADS = 4


def stages(encoder, head, signal, name, rate, out):
    """Reads one derivation from the file "signal", with NaN where it has no signal, and writes into "out" the probabilities of W,
    N1, N2, N3 and R in each epoch: NaN in one that lacks more than half of its signal."""
    # The files also hold what joins several channels, what sums five minutes up in one description, and the first part of the
    # encoder once more.
    encoder = network_of(Encoder, read_weights(encoder), 'descreve o sinal', unused=('spatial_pooling.', 'temporal_pooling.'))
    head = network_of(Head, read_weights(head), 'reconhece os estágios', unused='patch_embedding.')
    tv_progress(5, 'Preparando o sinal')
    tokens, staged = prepared(np.fromfile(signal, '<f4').astype(float), name, rate)
    longest = rows(head.staging_head.positional_encoding).shape[0]
    if len(tokens) > longest:
        tv_fail(f'O modelo lê no máximo {longest * 5 // 60} min de uma vez, e o trecho é mais longo. Analise só a noite.')
    described = describe(encoder, tokens)
    tv_progress(85, 'Lendo a noite inteira')
    with torch.inference_mode():
        found = head(described)
    answer = np.full((len(staged), found.shape[1]), np.nan, '<f4')
    answer[staged] = found.reshape(-1, EPOCH, found.shape[1]).mean(1)
    answer.tofile(out)


def prepared(raw, name, rate):
    """A row for each 5 s of the epochs that have signal for at least half of their time, and which of the whole epochs these are.
    The network never saw a recorder that stands still: it reads the night without the others, and short gaps as a straight line."""
    known = np.isfinite(raw)
    count = round(len(raw) * RATE / rate)
    size = EPOCH * TOKEN
    whole = count // size
    present = known[np.arange(count) * len(raw) // count]
    staged = present[:whole * size].reshape(whole, size).mean(1) >= 0.5
    if not staged.any():
        tv_fail(f'A derivação “{name}” não tem sinal no trecho analisado. Escolha outra, ou outro trecho.')
    raw = np.interp(np.arange(len(raw)), np.flatnonzero(known), raw[known])
    values = resample(raw, count)
    spread = values[present].std()
    if not spread > 1e-9 * max(1e-30, abs(raw).max()):
        tv_fail(f'A derivação “{name}” está plana no trecho analisado. Escolha outra.')
    epochs = ((values - values[present].mean()) / spread)[:whole * size].reshape(whole, size)[staged]
    return torch.from_numpy(epochs.reshape(-1, TOKEN).astype('f4')), staged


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
        self.patch_embedding = nn.Module()
        self.patch_embedding.tokenizer = tokenizer(weights, 'patch_embedding.tokenizer')
        add_reader(self, weights, '', ENCODER_HEADS)

    def forward(self, chunks):
        x = self.patch_embedding.tokenizer(chunks.reshape(-1, 1, TOKEN))
        return read(self, x.reshape(*chunks.shape[:2], -1))


class Head(nn.Module):
    """From the descriptions of a night to the probabilities of the stages."""

    def __init__(self, weights):
        super().__init__()
        self.staging_head = part = nn.Module()
        name = 'staging_head.'
        add_reader(part, weights, name, HEAD_HEADS)
        part.spatial_pooling = nn.Module()
        part.spatial_pooling.transformer_layer = attention(weights, f'{name}spatial_pooling.transformer_layer', HEAD_HEADS)
        inner, width = weights[f'{name}lstm.weight_hh_l0'].shape[1], weights[f'{name}lstm.weight_ih_l0'].shape[1]
        layers = sum(key.startswith(f'{name}lstm.weight_hh_l') and not key.endswith('_reverse') for key in weights)
        both = f'{name}lstm.weight_hh_l0_reverse' in weights
        part.lstm = nn.LSTM(width, inner, layers, batch_first=True, bidirectional=both)
        self.final_layer = nn.Linear(weights['final_layer.weight'].shape[1], 5)

    def forward(self, x):
        part = self.staging_head
        # This layer joins four kinds of signal. To leave out the three absent ones is the same as to mask them.
        x = part.spatial_pooling.transformer_layer(x[:, None])[:, 0]
        return self.final_layer(part.lstm(read(part, x[None]))[0][0]).softmax(1)


def add_reader(module, weights, name, heads):
    """What both networks read a sequence with."""
    module.positional_encoding = nn.Module()
    module.positional_encoding.register_buffer('pe', torch.zeros_like(weights[f'{name}positional_encoding.pe']))
    module.layer_norm = nn.LayerNorm(len(weights[f'{name}layer_norm.weight']))
    layers = f'{name}transformer_encoder.layers'
    module.transformer_encoder = nn.TransformerEncoder(
        attention(weights, f'{layers}.0', heads, norm_first=True), count_of(weights, layers), enable_nested_tensor=False
    )


def read(module, x):
    return module.transformer_encoder(module.layer_norm(x + rows(module.positional_encoding)[:x.shape[1]]))


def attention(weights, name, heads, **order):
    inner, width = weights[f'{name}.linear1.weight'].shape
    return nn.TransformerEncoderLayer(width, heads, inner, batch_first=True, **order)


def tokenizer(weights, name):
    """Each step halves the signal, from one channel to as many as the weights have."""
    steps = []
    while f'{name}.{len(steps)}.weight' in weights:
        outer, inner, size = weights[f'{name}.{len(steps)}.weight'].shape
        normed = weights[f'{name}.{len(steps) + 3}.weight'].shape
        steps += [nn.Conv1d(inner, outer, size, 2, size // 2), nn.BatchNorm1d(outer), nn.ELU(), nn.LayerNorm(normed)]
    width, inner = weights[f'{name}.{len(steps) + 2}.weight'].shape
    return nn.Sequential(*steps, nn.AdaptiveAvgPool1d(1), nn.Flatten(), nn.Linear(inner, width))


def rows(places):
    return places.pe.reshape(-1, places.pe.shape[-1])
