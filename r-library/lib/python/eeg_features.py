"""Features of EEG recordings: a network reads windows of each, and their mean stands for the recording."""
import json
import os

import numpy as np
import torch
from digest import sha256
from eeg_networks import build
from resampling import resample
from trevalion import tv_fail, tv_progress
from weights import read_weights


def features(network, folder, installed, electrodes, recordings, rate, seconds, scale, out):
    """Writes a row of features for each recording into "out". The windows of one lie in its "file" (in each window the channels
    one after the other, in µV) at its "rate". For the network a window has "seconds" at "rate", and "scale" are the µV that
    make 1, or null where each channel is its own measure. "installed" is what the record of the model's installation says
    of its files."""
    digests = {file['arquivo']: file.get('sha256') for file in installed or []}
    weights, config = (os.path.join(folder, name) for name in ('model.safetensors', 'config.json'))
    check(weights, digests)
    settings = {}
    if os.path.exists(config):
        check(config, digests)
        with open(config, encoding='utf-8') as file:
            settings = json.load(file)
    network = build(network, read_weights(weights), settings, electrodes)
    rows = []
    for done, recording in enumerate(recordings):
        windows = np.memmap(recording['file'], '<f4', 'r').reshape(-1, len(electrodes), round(seconds * recording['rate']))
        found = []
        # One at a time: with four, the memory that each step takes anew made the networks three to six times slower.
        for window in windows:
            with torch.inference_mode():
                found.append(network(torch.from_numpy(prepared(window, round(seconds * rate), scale))[None])[0].numpy())
            tv_progress(100 * (done + len(found) / len(windows)) / len(recordings))
        rows.append(np.mean(found, 0, dtype=float))
    np.array(rows).astype('<f8').tofile(out)


def check(path, digests):
    """A file that changed since it was installed would give other features without a word."""
    name = os.path.basename(path)
    if digests.get(name) not in (None, sha256(path)):
        tv_fail(
            f'O arquivo “{name}” do modelo mudou desde que foi instalado. Remova o modelo na tela Modelos de IA e instale-o de novo.'
        )


def prepared(window, count, scale):
    """A window as the network was trained with it, each channel without its mean and drift."""
    time = np.linspace(-1, 1, window.shape[-1])
    values = window - window.mean(-1, keepdims=True, dtype=float)
    values -= np.outer(values @ time / (time @ time), time)
    values = np.apply_along_axis(resample, -1, values, count)
    if scale is None:
        scale = np.maximum(np.quantile(abs(values), 0.95, -1, keepdims=True), 1e-8)
    return (values / scale).astype('f4')
