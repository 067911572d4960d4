"""Writes recordings into a folder, and prints stretches of them that were filtered as a whole."""
import json, sys
from pathlib import Path
import numpy as np

folder = Path(sys.argv[1])
SECONDS = 90
CASES = [
    dict(high=None, low=None, notch=None), dict(high=0.1, low=None, notch=None), dict(high=0.5, low=40, notch=60),
    dict(high=None, low=15, notch=None), dict(high=10, low=100, notch=None), dict(high=None, low=None, notch=50),
]


def ramp(x, a, b):
    return 0.5 - 0.5 * np.cos(np.pi * np.clip((x - a) / (b - a), 0, 1))


def gains(hz, high, low, notch):
    passed = np.ones_like(hz)
    if high:
        passed *= ramp(hz, 0.5 * high, 1.25 * high + 0.05)
    if low:
        passed *= 1 - ramp(hz, 0.9 * low, 1.2 * low + 0.5)
    for harmonic in np.arange(notch, hz[-1] + 10, notch) if notch else []:
        passed *= 1 - np.exp(-((hz - harmonic) ** 2) / (2 * 1.5**2))
    return passed


found = []
for rate in 250, 1000, 4800:
    random = np.random.default_rng(rate)
    time = np.arange(SECONDS * rate) / rate
    wave = lambda hz, size: size * np.sin(2 * np.pi * hz * time + hz)
    hum = wave(50, 50) + wave(60, 50)
    drift = np.interp(time, np.arange(0, 96, 6), random.normal(0, 80, 16))
    channels = np.stack([
        5000 + drift + wave(10, 30) + hum, wave(9.5, 40) + random.normal(0, 10, time.size) + hum,
        97 - 9 * (time > 40), drift + wave(17, 20),
    ]).astype('<f4')
    name = f'{rate}.vhdr'
    (folder / f'{rate}.eeg').write_bytes(channels.T.tobytes())
    (folder / name).write_text(f"""Brain Vision Data Exchange Header File Version 1.0
[Common Infos]
Codepage=UTF-8
DataFile={rate}.eeg
DataFormat=BINARY
DataOrientation=MULTIPLEXED
NumberOfChannels=4
SamplingInterval={1e6 / rate!r}
[Binary Infos]
BinaryFormat=IEEE_FLOAT_32
[Channel Infos]
Ch1=C3,,1,µV
Ch2=C4,,1,µV
Ch3=SatO2,,1,%
Ch4=Cz,,1,µV
""", encoding='utf8')
    exact = channels.astype(float)
    average = exact[[0, 1, 3]].mean(axis=0)
    # A channel, a pair, what is less the common average, and what no filter touches.
    lines = np.stack([exact[0], exact[0] - exact[1], exact[3] - average])
    mean = lines.mean(axis=1, keepdims=True)
    spectrum = np.fft.rfft(lines - mean)
    hz = np.fft.rfftfreq(time.size, 1 / rate)
    for case in CASES:
        whole = np.fft.irfft(spectrum * gains(hz, **case), time.size) + (0 if case['high'] else mean)
        for start, seconds in (31.237, 10), (44, 1), (20, 40):
            first, end = int(start * rate + 1e-6), int(np.ceil((start + seconds) * rate - 1e-6))
            page = np.vstack([whole, exact[2]])[:, first:end]
            found.append(dict(
                name=name, start=start, seconds=seconds, length=end - first, **case,
                extremes=[[row.min(), row.max()] for row in page], every=page[:, :: max(1, rate // 50)].tolist(),
            ))
print(json.dumps(found))
