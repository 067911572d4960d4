"""Applies networks to volumes, window by window."""
import math
import time

import numpy as np
import torch
from networks import load_script, run_script
from trevalion import time_left, tv_fail, tv_progress
from volumes import read_channels

# Of the first layer's size, how many arrays a network holds at once.
ARRAYS = 6


def probabilities(model, volume, channels, size, window, overlap, multiple, memory, varied, out):
    """Applies a network in TorchScript to the channels in the file "volume" and writes its outputs into "out". "memory" is the
    limit in GB. Windows that don't come in a "multiple" stay as large as asked for, and the edges of a smaller head are
    repeated."""
    network = load_script(model)
    head = read_channels(volume, channels, size)
    if multiple:
        window = fitting(window, size, multiple)
    needed = features(network) * np.prod(window) * 4 * ARRAYS / 1e9
    if needed > memory:
        tv_fail(
            f'A rede precisaria de uns {math.ceil(needed)} GB para janelas de {" × ".join(map(str, window))} voxels, acima do limite. '
            'Escolha janelas menores ou aumente o limite de memória.'
        )
    found = slide(with_copies(network) if varied else network, head, window, overlap, 'constant' if multiple else 'edge')
    torch.sigmoid(found).numpy().transpose(0, 3, 2, 1).astype('<f4').tofile(out)
    return {'outputs': len(found)}


def fitting(window, size, multiple):
    """The window, no larger than the head needs, in steps that the network can halve."""
    return [min(side, -(-length // multiple) * multiple) for side, length in zip(window, size)]


def with_copies(network):
    """The network's mean answer to a window and to four copies with a little noise, each as it is and mirrored along two axes."""
    random = torch.Generator().manual_seed(1)

    def answer(window):
        found = run_script(network, window)
        for _ in range(4):
            copy = window + 0.001 * torch.randn(window.shape, generator=random)
            for mirrored in ([], [2], [3]):
                found = found + run_script(network, copy.flip(mirrored)).flip(mirrored)
        return found / 13

    return answer


def slide(network, head, window, overlap, edges='constant'):
    """The network's outputs for the whole head, channels first: where windows meet, their mean, before it becomes a probability.
    "edges" says how numpy fills a window that is larger."""
    size = head.shape[1:]
    missing = [max(0, side - length) for side, length in zip(window, size)]
    padded = np.pad(head, [(0, 0)] + [(more // 2, more - more // 2) for more in missing], edges)
    starts = [positions(length, side, overlap) for length, side in zip(padded.shape[1:], window)]
    places = [(i, j, k) for i in starts[0] for j in starts[1] for k in starts[2]]
    weight = middle_weights(window)
    total, weights = 0, np.zeros(padded.shape[1:], 'f4')
    began = time.monotonic()
    for number, place in enumerate(places, 1):
        part = tuple(slice(begin, begin + side) for begin, side in zip(place, window))
        with torch.inference_mode():
            found = run_script(network, torch.from_numpy(padded[(slice(None), *part)].copy())[None])[0].numpy()
        if isinstance(total, int):
            total = np.zeros((len(found), *padded.shape[1:]), 'f4')
        total[(slice(None), *part)] += found * weight
        weights[part] += weight
        share = number / len(places)
        tv_progress(100 * share, f'Janela {number} de {len(places)}{time_left(began, share)}')
    total /= weights
    return torch.from_numpy(total[(slice(None), *(slice(more // 2, more // 2 + length) for more, length in zip(missing, size)))])


def features(network):
    """Of the first convolution."""
    return next((weight.shape[0] for weight in network.parameters() if weight.dim() == 5), 1)


def positions(length, side, overlap):
    step = max(1, round(side * (1 - overlap)))
    return [*range(0, length - side, step), length - side]


def middle_weights(window):
    """What lies in the middle of a window counts most."""
    sides = [np.exp(-0.5 * ((np.arange(side) - (side - 1) / 2) / (side / 8)) ** 2) for side in window]
    return np.maximum(np.einsum('i,j,k->ijk', *sides), 1e-3).astype('f4')
