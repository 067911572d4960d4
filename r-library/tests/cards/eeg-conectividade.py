"""Prints what each measure finds between the channels of a recording from 8 to 13 Hz, pair by pair as the formulas say: a
line for each measure, with the pairs 1-2, 1-3, 2-3, 1-4 and so on."""
import sys
import mne, numpy as np
from scipy import signal

mne.set_log_level('ERROR')
raw = mne.io.read_raw_edf(sys.argv[1], preload=True)
data, rate = raw.get_data() * 1e6, raw.info['sfreq']
size = int(2 * rate)
pairs = [(i, j) for j in range(len(data)) for i in range(j)]

frequency = np.fft.rfftfreq(size, 1 / rate)
band = (frequency >= 8) & (frequency < 13)
epochs = data.reshape(len(data), -1, size)
waves = np.fft.rfft(signal.detrend(epochs) * signal.get_window('hann', size))[..., band]


def coherence(i, j):
    options = dict(fs=rate, nperseg=size, noverlap=0, detrend='linear')
    return signal.coherence(data[i], data[j], **options)[1][band]


def by_phase(measure):
    return lambda i, j: measure(waves[i] * waves[j].conj())


def imaginary_coherence(i, j):
    options = dict(fs=rate, nperseg=size, noverlap=0, detrend='linear')
    density = lambda a, b: signal.csd(data[a], data[b], **options)[1][band]
    return abs(density(i, j).imag) / np.sqrt(density(i, i).real * density(j, j).real)


def debiased(cross):
    part = cross.imag
    squares = (part**2).sum(0)
    return (part.sum(0) ** 2 - squares) / (abs(part).sum(0) ** 2 - squares)


# The filter leaves nothing of the first and the last sample.
analytic = signal.hilbert(mne.filter.filter_data(data, rate, 8, 13))[:, 1:-1]


def orthogonal(i, j):
    def one_way(a, b):
        apart = abs((analytic[b] * analytic[a].conj() / abs(analytic[a])).imag)
        return np.corrcoef(np.log(apart**2), np.log(abs(analytic[a]) ** 2))[0, 1]

    return (one_way(i, j) + one_way(j, i)) / 2


measures = {
    'coerencia': coherence,
    'icoh': imaginary_coherence,
    'plv': by_phase(lambda cross: abs((cross / abs(cross)).mean(0))),
    'pli': by_phase(lambda cross: abs(np.sign(cross.imag).mean(0))),
    'wpli': by_phase(lambda cross: abs(cross.imag.sum(0)) / abs(cross.imag).sum(0)),
    'wpli_dc': by_phase(debiased),
    'correlacao': lambda i, j: np.corrcoef(abs(analytic[i]), abs(analytic[j]))[0, 1],
    'envelope_ortho': orthogonal,
}
for name, measure in measures.items():
    print(name, *(repr(float(np.mean(measure(i, j)))) for i, j in pairs))
