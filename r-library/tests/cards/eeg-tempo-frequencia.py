"""Prints what MNE finds in epochs: a line for each plane, the frequencies one after the other.

eeg-tempo-frequencia.py EPOCHS TRIALS RATE CYCLES FREQUENCY..., where EPOCHS holds doubles, a trial after the other.
"""
import sys, warnings
import mne
import numpy as np

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
path, trials = sys.argv[1], int(sys.argv[2])
rate, cycles, *frequencies = (float(value) for value in sys.argv[3:])
data = np.fromfile(path).reshape(trials, 1, -1)


def show(planes):
    print(*(repr(float(value)) for value in np.ravel(planes)))


def morlet(output):
    return mne.time_frequency.tfr_array_morlet(data, rate, frequencies, cycles, zero_mean=True, output=output)[0]


show(morlet('itc'))
# MNE's wavelets have the same energy; ours show a sine's amplitude.
gains = []
for frequency in frequencies:
    wave = mne.time_frequency.morlet(rate, frequency, cycles, zero_mean=True)
    time = (np.arange(len(wave)) - len(wave) // 2) / rate
    gains.append(abs(np.sum(wave * np.exp(-2j * np.pi * frequency * time))) / 2)
show(morlet('avg_power') / np.square(gains)[:, None])
# A window of an even length comes out one sample late.
show([
    np.roll(mne.time_frequency.tfr_array_multitaper(
        data, rate, [frequency], cycles, time_bandwidth=2 * cycles / frequency * max(1, frequency / 4), output='avg_power',
    )[0, 0], -1) / rate for frequency in frequencies
])
