"""Finds epileptic seizures in an EEG: a network that gives each moment the probability of lying within one."""
import numpy as np
import torch
from resampling import resample
from torch import nn
from torch.nn import functional
from trevalion import tv_progress
from weights import count_of, network_of, read_weights

CHANNELS = 19
RATE = 256
WINDOW = 60 * RATE
# Windows that go through the network at once.
BATCH = 8


def probabilities(weights, signals, rate, out):
    """Reads the scaled channels one after the other from the file "signals" and writes the probabilities, 256 a second, into
    "out"."""
    network = network_of(Network, read_weights(weights), 'detecta crises', unused='transformer_encoder_layer.')
    tv_progress(5, 'Preparando o sinal')
    raw = np.memmap(signals, '<f4', 'r').reshape(CHANNELS, -1)
    count = round(raw.shape[1] * RATE / rate)
    ready = np.zeros((CHANNELS, -(-count // WINDOW) * WINDOW), 'f4')
    for channel, values in enumerate(raw):
        ready[channel, :count] = resample(values.astype(float), count)
        tv_progress(5 + 25 * (channel + 1) / CHANNELS, 'Preparando o sinal')

    response = filters_response()
    windows = ready.reshape(CHANNELS, -1, WINDOW).swapaxes(0, 1)
    found = []
    for first in range(0, len(windows), BATCH):
        some = filtered(windows[first:first + BATCH], response)
        with torch.inference_mode():
            found.append(network(torch.from_numpy(some.astype('f4'))).numpy())
        tv_progress(30 + 70 * min(1, (first + BATCH) / len(windows)), 'Procurando crises')
    np.concatenate(found).reshape(-1)[:count].astype('<f4').tofile(out)


def filters_response():
    """What the three filters answer to an impulse within a window. They begin at rest in each window, as in training."""
    impulse = np.zeros(WINDOW)
    impulse[0] = 1
    for numerator, denominator in (butterworth(3, 0.5, 120), notch(1, 30), notch(60, 30)):
        impulse = recursive(numerator, denominator, impulse)
    return np.fft.rfft(impulse, 2 * WINDOW)


def filtered(windows, response):
    spectrum = np.fft.rfft(windows.astype(float), 2 * WINDOW)
    return np.fft.irfft(spectrum * response, 2 * WINDOW)[..., :WINDOW]


def butterworth(order, low, high):
    """A band-pass with so many poles on each side: numerator and denominator."""
    low, high = (2 * RATE * np.tan(np.pi * edge / RATE) for edge in (low, high))
    poles = -np.exp(1j * np.pi * np.arange(1 - order, order, 2) / (2 * order)) * (high - low) / 2
    apart = np.sqrt(poles ** 2 - low * high)
    poles = np.concatenate([poles + apart, poles - apart])
    double = 2 * RATE
    gain = (high - low) ** order * np.real(double ** order / np.prod(double - poles))
    zeros = np.concatenate([np.ones(order), -np.ones(order)])
    return gain * np.poly(zeros), np.real(np.poly((double + poles) / (double - poles)))


def notch(frequency, quality):
    turn = 2 * np.pi * frequency / RATE
    gain = 1 / (1 + np.tan(turn / quality / 2))
    return gain * np.array([1, -2 * np.cos(turn), 1]), np.array([1, -2 * gain * np.cos(turn), 2 * gain - 1])


def recursive(numerator, denominator, values):
    state = [0.0] * (len(numerator) - 1)
    out = np.empty(len(values))
    numerator, denominator = list(map(float, numerator)), list(map(float, denominator))
    for i, value in enumerate(values.tolist()):
        answer = numerator[0] * value + state[0]
        for k in range(len(state) - 1):
            state[k] = state[k + 1] + numerator[k + 1] * value - denominator[k + 1] * answer
        state[-1] = numerator[-1] * value - denominator[-1] * answer
        out[i] = answer
    return out


class Network(nn.Module):
    """As wide as its weights."""

    def __init__(self, weights):
        super().__init__()
        self.encoder = Convolutions(weights, 'encoder')
        self.res_cnn_stack = nn.Module()
        self.res_cnn_stack.members = nn.ModuleList(
            Residual(weights, f'res_cnn_stack.members.{i}') for i in range(count_of(weights, 'res_cnn_stack.members'))
        )
        self.position_encoding = nn.Module()
        places = weights['position_encoding.pe']
        self.position_encoding.register_buffer('pe', torch.zeros_like(places))
        width = places.shape[-1]
        inner = weights['transformer_encoder.layers.0.linear1.weight'].shape[0]
        layer = nn.TransformerEncoderLayer(width, 4, inner, batch_first=True)
        self.transformer_encoder = nn.TransformerEncoder(
            layer, count_of(weights, 'transformer_encoder.layers'), enable_nested_tensor=False
        )
        self.decoder_d = Convolutions(weights, 'decoder_d')
        self.conv_d = convolution(weights, 'conv_d')

    def forward(self, x):
        skips = []
        for layer in self.encoder.convs:
            x = functional.elu(layer(x))
            skips.append(x)
            x = functional.max_pool1d(x, 2)
        for member in self.res_cnn_stack.members:
            x = member(x)
        places = self.position_encoding.pe.reshape(-1, x.shape[1])[:x.shape[2]]
        x = self.transformer_encoder(x.transpose(1, 2) + places).transpose(1, 2) + x
        for layer, skip in zip(self.decoder_d.convs, reversed(skips)):
            x = functional.elu(layer(functional.interpolate(x, scale_factor=2))) + skip
        return torch.sigmoid(self.conv_d(x))[:, 0]


class Convolutions(nn.Module):
    def __init__(self, weights, name):
        super().__init__()
        self.convs = nn.ModuleList(
            convolution(weights, f'{name}.convs.{i}') for i in range(count_of(weights, f'{name}.convs'))
        )


class Residual(nn.Module):
    def __init__(self, weights, name):
        super().__init__()
        self.conv1 = convolution(weights, f'{name}.conv1', padded=False)
        self.conv2 = convolution(weights, f'{name}.conv2', padded=False)
        self.norm1 = nn.BatchNorm1d(self.conv1.in_channels, eps=1e-3)
        self.norm2 = nn.BatchNorm1d(self.conv2.in_channels, eps=1e-3)

    def forward(self, x):
        # Two weights have no middle: the zero stands at the end.
        sides = {2: (0, 1), 3: (1, 1)}[self.conv1.kernel_size[0]]
        inner = self.conv1(functional.pad(functional.relu(self.norm1(x)), sides))
        return x + self.conv2(functional.pad(functional.relu(self.norm2(inner)), sides))


def convolution(weights, name, padded=True):
    outer, inner, size = weights[f'{name}.weight'].shape
    return nn.Conv1d(inner, outer, size, padding=size // 2 if padded else 0)
