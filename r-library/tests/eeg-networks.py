"""Weights of our own for the networks that turn EEG into features, in their published layout but narrow. The folder of
each file names the network."""
import json
import os
import re
import sys

import numpy as np
import torch

sys.path.insert(0, sys.argv[-1])
import eeg_networks
from support.safetensors import write_safetensors


class Layout(dict):
    """The shapes of a network's tensors, by name."""

    def linear(self, name, inner, outer, bias=True):
        self[f'{name}.weight'] = (outer, inner)
        if bias:
            self[f'{name}.bias'] = (outer,)

    def norm(self, name, width):
        self[f'{name}.weight'] = self[f'{name}.bias'] = (width,)

    def convolution(self, name, *shape):
        self[f'{name}.weight'] = shape
        self[f'{name}.bias'] = shape[:1]

    def seconds(self, kept):
        """“kept” convolutions, which leave eight samples of a second, make the width."""
        self.convolution('patch_embedding.proj_in.0', kept, 1, 1, 49)
        for i in (3, 6):
            self.convolution(f'patch_embedding.proj_in.{i}', kept, kept, 1, 3)
        for i in (1, 4, 7):
            self.norm(f'patch_embedding.proj_in.{i}', kept)
        self.linear('patch_embedding.spectral_proj.0', 101, 8 * kept)
        self['patch_embedding.mask_encoding'] = (200,)


def cbramod(kept=5, layers=2, inner=16):
    layout, width = Layout(), 8 * kept
    layout.seconds(kept)
    layout.convolution('patch_embedding.positional_encoding.0', width, 1, 19, 7)
    for i in range(layers):
        layer = f'encoder.layers.{i}'
        for way in 'st':
            layout[f'{layer}.self_attn_{way}.in_proj_weight'] = (width * 3 // 2, width // 2)
            layout[f'{layer}.self_attn_{way}.in_proj_bias'] = (width * 3 // 2,)
            layout.linear(f'{layer}.self_attn_{way}.out_proj', width // 2, width // 2)
        layout.linear(f'{layer}.linear1', width, inner)
        layout.linear(f'{layer}.linear2', inner, width)
        layout.norm(f'{layer}.norm1', width)
        layout.norm(f'{layer}.norm2', width)
    layout.linear('proj_out.0', width, width)
    return layout


def eegdino(kept=5, layers=2, inner=16):
    layout, width = Layout(), 8 * kept
    layout.seconds(kept)
    layout.linear('patch_embedding.channel_embedding', 19, width)
    layout.convolution('patch_embedding.time_encoding', width, 1, 1, 5)
    layout['global_tokens'] = (1, 1, width)
    for i in range(layers):
        layer = f'encoder_layers.{i}'
        block(layout, layer, width, inner, ('linear1', 'linear2'), False, 'self_attn')
        layout[f'{layer}.self_attn.q_bias'] = layout[f'{layer}.self_attn.v_bias'] = (width,)
    layout.linear('head', width, 2)
    return layout


def labram(kept=4, layers=2, inner=16, heads=10):
    # 25 moments of a second, each with what the convolutions see.
    layout, width = Layout(), 25 * kept
    layout['cls_token'], layout['position_embedding'], layout['temporal_embedding'] = (1, 1, width), (1, 129, width), (1, 16, width)
    for i, shape in ((1, (kept, 1, 1, 15)), (2, (kept, kept, 1, 3)), (3, (kept, kept, 1, 3))):
        layout.convolution(f'patch_embed.temporal_conv.conv{i}', *shape)
        layout.norm(f'patch_embed.temporal_conv.norm{i}', kept)
    for i in range(layers):
        layer = f'blocks.{i}'
        block(layout, layer, width, inner, ('mlp.0', 'mlp.2'), False)
        layout[f'{layer}.gamma_1'] = layout[f'{layer}.gamma_2'] = (width,)
        layout.norm(f'{layer}.attn.q_norm', width // heads)
        layout.norm(f'{layer}.attn.k_norm', width // heads)
    layout.norm('fc_norm', width)
    return layout


def biot(width=16, layers=2, inner=16):
    layout = Layout()
    layout.linear('encoder.patch_embedding.projection', 101, width)
    layout['encoder.channel_tokens.weight'], layout['encoder.positional_encoding.pe'] = (18, width), (1, 1000, width)
    layout['encoder.index'] = (18,)
    for i in range(layers):
        layer = f'encoder.transformer.layers.layers.{i}'
        for part in 'qkv':
            layout.linear(f'{layer}.0.fn.to_{part}', width, width, False)
        layout.linear(f'{layer}.0.fn.to_out', width, width)
        layout.linear(f'{layer}.1.fn.fn.w1', width, inner)
        layout.linear(f'{layer}.1.fn.fn.w2', inner, width)
        layout.norm(f'{layer}.0.norm', width)
        layout.norm(f'{layer}.1.norm', width)
    layout.linear('final_layer.classification_head.1', width, 2)
    return layout


def eegpt(width=16, layers=2, inner=16):
    layout = Layout()
    layout['target_encoder.summary_token'], layout['target_encoder.chan_embed.weight'] = (1, 4, width), (62, width)
    layout['chans_id'] = (1, 62)
    layout.convolution('target_encoder.patch_embed.proj', width, 1, 1, 64)
    for i in range(layers):
        block(layout, f'target_encoder.blocks.{i}', width, inner, ('mlp.fc1', 'mlp.fc2'), True)
    layout.norm('target_encoder.norm', width)
    return layout


def block(layout, layer, width, inner, names, bias, attention='attn'):
    layout.linear(f'{layer}.{attention}.qkv', width, 3 * width, bias)
    layout.linear(f'{layer}.{attention}.proj', width, width)
    layout.linear(f'{layer}.{names[0]}', width, inner)
    layout.linear(f'{layer}.{names[1]}', inner, width)
    layout.norm(f'{layer}.norm1', width)
    layout.norm(f'{layer}.norm2', width)


def tensors(layout):
    torch.manual_seed(3)
    made = {}
    for name, shape in layout.items():
        whole = re.search(r'(^|\.)(index|chans_id)$', name)
        one = re.search(r'norm\d?\.weight$|proj_in\.[147]\.weight$', name)
        made[name] = (
            torch.arange(shape[-1]).reshape(shape) if whole else torch.ones(shape) if one
            else torch.randn(shape) / max(1, np.prod(shape[1:])) ** 0.5
        )
    return made


def bytes_of(layout):
    """Of a file of these tensors, as the format's own library writes it."""
    head, at = {}, 0
    for name in sorted(layout, key=lambda name: (name.split('.')[-1] not in ('index', 'chans_id'), name)):
        whole = name.split('.')[-1] in ('index', 'chans_id')
        end = at + int(np.prod(layout[name])) * (8 if whole else 4)
        head[name] = {'dtype': 'I64' if whole else 'F32', 'shape': layout[name], 'data_offsets': [at, end]}
        at = end
    length = len(json.dumps(head, separators=(',', ':')))
    return 8 + length + -length % 8 + at


def softmax(x, axis):
    powers = np.exp(x - x.max(axis, keepdims=True))
    return powers / powers.sum(axis, keepdims=True)


def check_attention(network):
    """Both kinds beside plain sums, head by head."""
    x = torch.randn(1, 3, 4, 40)
    if isinstance(network, eeg_networks.CBraMod):
        attention = network.blocks[0].attn
        own, expected = x[0].numpy(), np.zeros((3, 4, 40))
        for layer, half, sequences in (
            (attention.s, 0, [(slice(None), second) for second in range(4)]), (attention.t, 20, [(channel, slice(None)) for channel in range(3)]),
        ):
            weight, bias, out = (part.detach().numpy() for part in (layer.in_proj_weight, layer.in_proj_bias, layer.out_proj.weight))
            for place in sequences:
                q, k, v = np.split(own[place][:, half:half + 20] @ weight.T + bias, 3, 1)
                mixed = np.hstack([
                    softmax(q[:, head] @ k[:, head].T / 5 ** 0.5, 1) @ v[:, head] for head in (slice(i, i + 5) for i in range(0, 20, 5))
                ])
                expected[(*place, slice(half, half + 20))] = mixed @ out.T + layer.out_proj.bias.detach().numpy()
        found = attention(x)[0]
    else:
        attention = network.blocks[0].attn
        own = x[0, 0, :, :16].numpy()
        q, k, v = (own @ getattr(attention, f'to_{part}').weight.detach().numpy().T for part in 'qkv')
        mixed = np.hstack([
            softmax(q[:, head], 1) / 2 ** 0.5 @ (softmax(k[:, head], 0).T @ v[:, head]) for head in (slice(i, i + 2) for i in range(0, 16, 2))
        ])
        expected = mixed @ attention.to_out.weight.detach().numpy().T + attention.to_out.bias.detach().numpy()
        found = attention(x[0, :1, :, :16])[0]
    assert abs(found.detach().numpy() - expected).max() < 1e-5


# At full width they fill the published files to the byte.
for layout, size in ((cbramod(25, 12, 800), 19717952), (labram(8, 12, 800), 23299672), (eegpt(512, 8, 2048), 101160080)):
    assert bytes_of(layout) == size
for path in sys.argv[1:-1]:
    name = os.path.basename(os.path.dirname(path)).removesuffix('-eeg')
    made = tensors(globals()[name]())
    write_safetensors(path, made)
    if name in ('cbramod', 'biot'):
        check_attention(eeg_networks.build(name, made, {}, []))
