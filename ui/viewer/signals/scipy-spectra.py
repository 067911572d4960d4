"""Prints a recording with rhythms of known frequencies, and what scipy finds in it."""
import json
import numpy as np
from scipy import signal

RATE = 256
random = np.random.default_rng(3)
time = np.arange(RATE * 30) / RATE
samples = 40 * np.sin(2 * np.pi * 10 * time) + 15 * np.sin(2 * np.pi * 22.5 * time + 1) * (time > 15)
samples = (samples + random.normal(0, 4, time.size) + 300).astype('<f4').astype(float)


def segments(length, hop):
    hann = signal.get_window('hann', length, fftbins=False)
    return dict(fs=RATE, window=hann, nperseg=length, noverlap=length - hop, detrend='constant')


_, psd = signal.welch(samples, **segments(512, 256))
columns = 260
hop = (time.size - 512) // (columns - 1)
_, _, gram = signal.spectrogram(samples, **segments(512, hop))
print(json.dumps({'samples': samples.tolist(), 'psd': psd.tolist(), 'spectrogram': gram.tolist()}))
