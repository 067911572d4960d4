"""Weights of our own for the seizure network, in the published layout but narrow, and its filters beside scipy's. With "full"
they are as wide as the published ones."""
import sys

import numpy as np
import torch
from scipy import signal

sys.path.insert(0, sys.argv[2])
import seizure
from support.safetensors import write_safetensors


def weights(widths, forward, layers):
    torch.manual_seed(4)
    width = widths[-1]
    tensors = {}

    def conv(name, inner, outer, size):
        tensors[f'{name}.weight'] = torch.randn(outer, inner, size) / (inner * size) ** 0.5
        tensors[f'{name}.bias'] = torch.zeros(outer)

    for i, size in enumerate((11, 9, 7, 7, 5)):
        conv(f'encoder.convs.{i}', widths[i], widths[i + 1], size)
    for i, size in enumerate((3, 3, 3, 3, 2, 3, 2)):
        for part in (1, 2):
            name = f'res_cnn_stack.members.{i}'
            conv(f'{name}.conv{part}', width, width, size)
            tensors |= {f'{name}.norm{part}.{key}': torch.full((width,), value) for key, value in
                        {'weight': 1.0, 'bias': 0.0, 'running_mean': 0.0, 'running_var': 1.0}.items()}
            tensors[f'{name}.norm{part}.num_batches_tracked'] = torch.tensor(1)
    tensors['position_encoding.pe'] = torch.zeros(6000, width)
    layer = torch.nn.TransformerEncoderLayer(width, 4, forward)
    stack = torch.nn.TransformerEncoder(layer, layers, enable_nested_tensor=False)
    tensors |= {f'transformer_encoder.{key}': value for key, value in stack.state_dict().items()}
    tensors |= {f'transformer_encoder_layer.{key}': value for key, value in layer.state_dict().items()}
    widths = [width, *reversed(widths[1:])]
    for i, size in enumerate((3, 5, 5, 7, 7)):
        conv(f'decoder_d.convs.{i}', widths[i], widths[i + 1], size)
    conv('conv_d', widths[-1], 1, 11)
    return tensors


if sys.argv[3:] == ['full']:
    write_safetensors(sys.argv[1], weights([19, 32, 64, 128, 256, 512], 2048, 8))
    sys.exit()
write_safetensors(sys.argv[1], weights([19, 4, 4, 8, 8, 16], 32, 2))
noise = np.random.default_rng(1).normal(size=(2, seizure.WINDOW))
expected = noise
for numerator, denominator in (
    signal.butter(3, [0.5, 120], 'band', fs=256), signal.iirnotch(1, 30, 256), signal.iirnotch(60, 30, 256),
):
    expected = signal.lfilter(numerator, denominator, expected)
assert abs(seizure.filtered(noise, seizure.filters_response()) - expected).max() < 1e-6
for length, count in ((1000, 512), (999, 512), (512, 1000), (1001, 777), (500, 500)):
    assert abs(seizure.resample(noise[0, :length], count) - signal.resample(noise[0, :length], count)).max() < 1e-9
