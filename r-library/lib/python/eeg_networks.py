"""Large networks that learned from thousands of recordings what EEG looks like. Each turns windows of signal (window ×
channel × sample) into a row of features for each window. They are as wide as their weights; what else the published
configuration says comes as "settings"."""
import re

import torch
from torch import nn
from torch.nn import functional
from weights import count_of, network_of

# Samples in a second.
SECOND = 200

# Each publisher names the same parts in another way.
NAMES = [
    (r'^(patch_embedding|patch_embed)\.', ''),
    (r'^(transformer\.layers\.layers|encoder\.layers|encoder_layers)\.', 'blocks.'),
    (r'^(spectral_proj|positional_encoding|time_encoding|channel_embedding|proj_out)\.0\.', r'\1.'),
    (r'^fc_norm\.', 'norm.'),
    # Within a layer.
    (r'\.self_attn_([st])\.', r'.attn.\1.'),
    (r'\.(self_attn|0\.fn)\.', '.attn.'),
    (r'^(blocks\.\d+)\.(qkv|q_bias|v_bias|proj)\b', r'\1.attn.\2'),
    (r'\.([01])\.norm\.', lambda found: f'.norm{int(found[1]) + 1}.'),
    (r'\.(mlp\.0|mlp\.fc1|1\.fn\.fn\.w1)\.', '.linear1.'),
    (r'\.(mlp\.[23]|mlp\.fc2|1\.fn\.fn\.w2)\.', '.linear2.'),
]
# What only served the training, or numbers the channels from 0.
UNUSED = re.compile(r'(^|\.)(mask_encoding|mask_token|head|final_layer|classifier|index|chans_id)\b')


def build(name, weights, settings, electrodes):
    """The network of this name, filled with its weights. “electrodes” are the channels' names, in their order."""
    kind = NETWORKS[name]
    if any(key.startswith(kind.part) for key in weights):
        weights = {key[len(kind.part):]: tensor for key, tensor in weights.items() if key.startswith(kind.part)}
    weights = {renamed(key): tensor for key, tensor in weights.items() if not UNUSED.search(key)}
    return network_of(lambda weights: kind(weights, settings, electrodes), weights, 'descreve o EEG')


def renamed(key):
    for pattern, name in NAMES:
        key = re.sub(pattern, name, key)
    return key


def setting(settings, names, usual):
    """An argument with which the published network was built, under the first of its names."""
    return next((settings[name] for name in names if isinstance(settings.get(name), int)), usual)


def heads_of(settings, usual):
    return setting(settings, ('num_heads', 'n_heads', 'nhead', 'att_num_heads', 'heads'), usual)


# --- Parts that they share ---

class Block(nn.Module):
    """Attention and a feed-forward layer, each behind a norm and added to what came in."""

    def __init__(self, weights, name, attention, heads):
        super().__init__()
        self.norm1, self.norm2 = norm(weights, f'{name}.norm1'), norm(weights, f'{name}.norm2')
        self.attn = attention(weights, f'{name}.attn', heads)
        self.linear1, self.linear2 = linear(weights, f'{name}.linear1'), linear(weights, f'{name}.linear2')
        self.gamma_1, self.gamma_2 = parameter(weights, f'{name}.gamma_1'), parameter(weights, f'{name}.gamma_2')

    def forward(self, x):
        x = x + scaled(self.attn(self.norm1(x)), self.gamma_1)
        return x + scaled(self.linear2(functional.gelu(self.linear1(self.norm2(x)))), self.gamma_2)


def blocks(weights, attention, heads):
    return nn.Sequential(*(Block(weights, f'blocks.{i}', attention, heads) for i in range(count_of(weights, 'blocks'))))


class Attention(nn.Module):
    """Each token looks at all others."""

    def __init__(self, weights, name, heads):
        super().__init__()
        self.heads = heads
        self.qkv, self.proj = linear(weights, f'{name}.qkv'), linear(weights, f'{name}.proj')
        self.q_bias, self.v_bias = parameter(weights, f'{name}.q_bias'), parameter(weights, f'{name}.v_bias')
        normed = f'{name}.q_norm.weight' in weights
        self.q_norm = norm(weights, f'{name}.q_norm') if normed else nn.Identity()
        self.k_norm = norm(weights, f'{name}.k_norm') if normed else nn.Identity()

    def forward(self, x):
        bias = self.qkv.bias
        if self.q_bias is not None:
            bias = torch.cat([self.q_bias, torch.zeros_like(self.q_bias), self.v_bias])
        query, key, value = (
            heads_apart(part, self.heads) for part in functional.linear(x, self.qkv.weight, bias).chunk(3, -1)
        )
        query, key = self.q_norm(query), self.k_norm(key)
        match = torch.softmax(query / query.shape[-1] ** 0.5 @ key.transpose(-1, -2), -1)
        return self.proj(heads_together(match @ value))


def heads_apart(x, heads):
    """From sequence × token × feature to sequence × head × token × feature of the head."""
    return x.unflatten(-1, (heads, x.shape[-1] // heads)).transpose(1, 2)


def heads_together(x):
    return x.transpose(1, 2).flatten(2)


def linear(weights, name):
    outer, inner = weights[f'{name}.weight'].shape
    return nn.Linear(inner, outer, bias=f'{name}.bias' in weights)


def norm(weights, name):
    return nn.LayerNorm(len(weights[f'{name}.weight']), eps=1e-6)


def convolution(weights, name, **options):
    outer, inner, *size = weights[f'{name}.weight'].shape
    return nn.Conv2d(inner * options.get('groups', 1), outer, size, **options)


def parameter(weights, name):
    return nn.Parameter(torch.zeros_like(weights[name])) if name in weights else None


def scaled(x, factors):
    return x if factors is None else x * factors


# --- CBraMod and EEG-DINO ---

class Seconds(nn.Module):
    """Knows each second of a channel as a token: what three convolutions see in it, and its spectrum."""
    part = ''

    def __init__(self, weights):
        super().__init__()
        layers = []
        for i, options in ((0, {'stride': (1, 25), 'padding': (0, 24)}), (3, {'padding': (0, 1)}), (6, {'padding': (0, 1)})):
            layer = convolution(weights, f'proj_in.{i}', **options)
            layers += [layer, nn.GroupNorm(5, layer.out_channels), nn.GELU()]
        self.proj_in = nn.Sequential(*layers)
        self.spectral_proj = linear(weights, 'spectral_proj')

    def tokens(self, x):
        """Window × channel × second × feature."""
        x = x.unflatten(-1, (-1, SECOND))
        seen = self.proj_in(x.flatten(1, 2)[:, None]).transpose(1, 2).flatten(2)
        return seen.reshape(*x.shape[:3], -1) + self.spectral_proj(torch.fft.rfft(x, norm='forward').abs())


class CBraMod(Seconds):
    def __init__(self, weights, settings, electrodes):
        super().__init__(weights)
        self.positional_encoding = depthwise(weights, 'positional_encoding')
        self.blocks = blocks(weights, CrissCross, heads_of(settings, 8) // 2)
        self.proj_out = linear(weights, 'proj_out')

    def forward(self, x):
        x = self.tokens(x)
        return self.proj_out(self.blocks(x + over_tokens(self.positional_encoding, x))).mean((1, 2))


class CrissCross(nn.Module):
    """Half of the features looks at the other channels of the same second, half at the other seconds of the channel."""

    def __init__(self, weights, name, heads):
        super().__init__()
        self.s, self.t = (
            nn.MultiheadAttention(len(weights[f'{name}.{way}.out_proj.weight']), heads, batch_first=True) for way in 'st'
        )

    def forward(self, x):
        across, along = x.chunk(2, -1)
        across = attended(self.s, across.transpose(1, 2)).transpose(1, 2)
        return torch.cat([across, attended(self.t, along)], -1)


def attended(attention, x):
    rows = x.flatten(0, 1)
    return attention(rows, rows, rows, need_weights=False)[0].reshape(x.shape)


class Dino(Seconds):
    def __init__(self, weights, settings, electrodes):
        super().__init__(weights)
        self.channel_embedding = linear(weights, 'channel_embedding')
        self.time_encoding = depthwise(weights, 'time_encoding')
        self.global_tokens = parameter(weights, 'global_tokens')
        self.blocks = blocks(weights, Attention, heads_of(settings, 8))

    def forward(self, x):
        x = self.tokens(x)
        channels = self.channel_embedding(torch.eye(x.shape[1]))
        x = x + channels[:, None]
        x = x + over_tokens(self.time_encoding, x)
        tokens = self.global_tokens.reshape(-1, x.shape[-1])
        x = torch.cat([tokens.expand(len(x), -1, -1), self.blocks[0](x.flatten(1, 2))], 1)
        return self.blocks[1:](x)[:, :len(tokens)].mean(1)


def depthwise(weights, name):
    features, _, *size = weights[f'{name}.weight'].shape
    return convolution(weights, name, groups=features, padding=tuple(side // 2 for side in size))


def over_tokens(layer, x):
    """What a convolution over channels and seconds gives."""
    return layer(x.permute(0, 3, 1, 2)).permute(0, 2, 3, 1)


# --- LaBraM ---

class Labram(nn.Module):
    part = ''
    # Where the positions of the electrodes stand; row 0 belongs to the token that sums up.
    ROWS = {
        'Fp1': 1, 'Fp2': 3, 'F7': 16, 'F3': 18, 'Fz': 20, 'F4': 22, 'F8': 24, 'C3': 40, 'Cz': 42, 'C4': 44, 'P3': 62,
        'Pz': 64, 'P4': 66, 'O1': 81, 'O2': 83, 'T3': 89, 'T5': 90, 'T4': 91, 'T6': 92,
    }

    def __init__(self, weights, settings, electrodes):
        super().__init__()
        self.rows = [self.ROWS[electrode] for electrode in electrodes]
        self.temporal_conv = Samples(weights, 'temporal_conv')
        self.cls_token = parameter(weights, 'cls_token')
        self.position_embedding = parameter(weights, 'position_embedding')
        self.temporal_embedding = parameter(weights, 'temporal_embedding')
        self.blocks = blocks(weights, Attention, heads_of(settings, 10))
        self.norm = norm(weights, 'norm')

    def forward(self, x):
        x = self.temporal_conv(x.unflatten(-1, (-1, SECOND)))
        where, when = self.position_embedding[0], self.temporal_embedding[0]
        x = x + where[self.rows][:, None] + when[:x.shape[2]]
        token = (self.cls_token + where[0]).expand(len(x), -1, -1)
        return self.norm(self.blocks(torch.cat([token, x.flatten(1, 2)], 1))[:, 0])


class Samples(nn.Module):
    """Each second of a channel as a token, by three convolutions."""

    def __init__(self, weights, name):
        super().__init__()
        self.conv1 = convolution(weights, f'{name}.conv1', stride=(1, 8), padding=(0, 7))
        self.conv2, self.conv3 = (convolution(weights, f'{name}.conv{i}', padding=(0, 1)) for i in (2, 3))
        self.norm1, self.norm2, self.norm3 = (nn.GroupNorm(4, self.conv1.out_channels) for _ in range(3))

    def forward(self, x):
        seen = x.flatten(1, 2)[:, None]
        for convolved, normed in ((self.conv1, self.norm1), (self.conv2, self.norm2), (self.conv3, self.norm3)):
            seen = functional.gelu(normed(convolved(seen)))
        return seen.permute(0, 2, 3, 1).reshape(*x.shape[:3], -1)


# --- BIOT ---

class Biot(nn.Module):
    part = 'encoder.'

    def __init__(self, weights, settings, electrodes):
        super().__init__()
        self.step = setting(settings, ('hop_length',), 100)
        self.projection = linear(weights, 'projection')
        self.channel_tokens = nn.Embedding(*weights['channel_tokens.weight'].shape)
        self.positional_encoding = nn.Module()
        self.positional_encoding.pe = parameter(weights, 'positional_encoding.pe')
        self.blocks = blocks(weights, LinearAttention, heads_of(settings, 8))

    def forward(self, x):
        points = 2 * (self.projection.in_features - 1)
        x = self.projection(torch.fft.rfft(x.unfold(-1, points, self.step)).abs())
        moments = self.positional_encoding.pe.reshape(-1, x.shape[-1])[:x.shape[2]]
        return self.blocks((x + self.channel_tokens.weight[:, None] + moments).flatten(1, 2)).mean(1)


class LinearAttention(nn.Module):
    """What the tokens hold is summed up once, and each takes its part: the effort grows with their number, not its square."""

    def __init__(self, weights, name, heads):
        super().__init__()
        self.heads = heads
        self.to_q, self.to_k, self.to_v, self.to_out = (linear(weights, f'{name}.to_{part}') for part in ('q', 'k', 'v', 'out'))

    def forward(self, x):
        query, key, value = (heads_apart(to(x), self.heads) for to in (self.to_q, self.to_k, self.to_v))
        query = torch.softmax(query, -1) / query.shape[-1] ** 0.5
        return self.to_out(heads_together(query @ (torch.softmax(key, -2).transpose(-1, -2) @ value)))


# --- EEGPT ---

class Eegpt(nn.Module):
    part = 'target_encoder.'

    def __init__(self, weights, settings, electrodes):
        super().__init__()
        self.proj = convolution(weights, 'proj', stride=(1, setting(settings, ('patch_stride',), 32)))
        self.chan_embed = nn.Embedding(*weights['chan_embed.weight'].shape)
        self.summary_token = parameter(weights, 'summary_token')
        self.blocks = blocks(weights, Attention, heads_of(settings, 8))
        self.norm = norm(weights, 'norm')

    def forward(self, x):
        windows = len(x)
        # Each moment by itself: its channels, and the tokens that sum them up.
        x = (self.proj(x[:, None]).permute(0, 3, 2, 1) + self.chan_embed.weight).flatten(0, 1)
        x = self.blocks(torch.cat([x, self.summary_token.expand(len(x), -1, -1)], 1))
        summaries = self.norm(x[:, -self.summary_token.shape[1]:])
        return summaries.flatten(1).unflatten(0, (windows, -1)).mean(1)


NETWORKS = {'labram': Labram, 'cbramod': CBraMod, 'eegdino': Dino, 'biot': Biot, 'eegpt': Eegpt}
