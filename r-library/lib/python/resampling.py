"""Signals at another rate."""
import numpy as np


def resample(values, count):
    """The same stretch with another number of samples, by its spectrum."""
    if count == len(values):
        return values
    spectrum = np.fft.rfft(values)
    least = min(count, len(values))
    new = np.zeros(count // 2 + 1, complex)
    kept = least // 2 + 1
    new[:kept] = spectrum[:kept]
    if least % 2 == 0:
        # What lies at half the lower rate stands for two frequencies in one of the spectra and for one in the other.
        new[least // 2] *= 2 if count < len(values) else 0.5
    return np.fft.irfft(new, count) * (count / len(values))
