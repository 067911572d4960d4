"""Features of EEG recordings: a network reads windows of each, and their mean stands for the recording."""
import hashlib
import json
import os

import numpy as np
import torch
from eeg_networks import build
from resampling import resample
from trevalion import tv_fail, tv_progress
from weights import read_weights

# Windows that go through a network at once.
BATCH = 4


def features(network, folder, files, digests, electrodes, signals, recordings, rate, seconds, scale, out):
    """Reads windows from the file "signals" (window by window, in each its channels one after the other, in µV) and writes
    a row of features for each recording into "out". "recordings" tells how many windows each has and at which rate. A
    window counts "seconds" at "rate" within the network; "scale" are the µV that make 1 there, or null where each channel
    is its own measure."""
    found_digests = [check(os.path.join(folder, file), digest) for file, digest in zip(files, digests)]
    network = build(network, read_weights(os.path.join(folder, files[0])), settings_in(folder, files[1:]), electrodes)
    raw = np.memmap(signals, '<f4', 'r')
    total = sum(recording['windows'] for recording in recordings)
    at = done = 0
    rows = []
    for recording in recordings:
        samples = round(seconds * recording['rate'])
        size = recording['windows'] * len(electrodes) * samples
        windows = raw[at:at + size].reshape(-1, len(electrodes), samples)
        at += size
        found = []
        for first in range(0, len(windows), BATCH):
            ready = prepared(windows[first:first + BATCH], round(seconds * rate), scale)
            with torch.inference_mode():
                found.append(network(torch.from_numpy(ready)).numpy())
            done += len(ready)
            tv_progress(100 * done / total)
        rows.append(np.concatenate(found).astype(float).mean(0))
    np.array(rows).astype('<f8').tofile(out)
    return {'digest': found_digests[0]}


def check(path, digest):
    """A file that changed since it was installed would give other features without a word."""
    with open(path, 'rb') as file:
        found = hashlib.sha256(file.read()).hexdigest()
    if digest and found != digest.lower():
        tv_fail(
            f'O arquivo “{os.path.basename(path)}” do modelo mudou desde que foi instalado. Remova o modelo na tela Modelos de IA '
            'e instale-o de novo.'
        )
    return found


def settings_in(folder, files):
    for file in files:
        with open(os.path.join(folder, file), encoding='utf-8') as text:
            return json.load(text)
    return {}


def prepared(windows, count, scale):
    """Windows as the network was trained with them, each channel without its mean and drift."""
    time = np.linspace(-1, 1, windows.shape[-1])
    values = windows - windows.mean(-1, keepdims=True, dtype=float)
    values -= (values @ time / (time @ time))[..., None] * time
    values = np.apply_along_axis(resample, -1, values, count)
    if scale is None:
        scale = np.maximum(np.quantile(abs(values), 0.95, -1, keepdims=True), 1e-8)
    return (values / scale).astype('f4')
