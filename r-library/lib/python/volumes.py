"""Volumes as they come from R and go back to it: the first axis changes fastest."""
import numpy as np


def read_channels(path, channels, size):
    """As the networks have them: the channels first."""
    return np.fromfile(path, '<f4').reshape(channels, *size[::-1]).transpose(0, 3, 2, 1)


def write_lesions(posteriors, labels, lesion, out):
    """What a network says that gives each voxel a probability for each label: the likeliest one but for the lesion, a byte each,
    by how much the lesion is likelier, and the lesion's probability."""
    probability = posteriors[lesion].copy()
    posteriors[lesion] = -1
    healthy = np.asarray(labels, 'u1')[posteriors.argmax(0)]
    with open(out, 'wb') as file:
        for found, kind in ((healthy, 'u1'), (probability - posteriors.max(0), '<f4'), (probability, '<f4')):
            file.write(found.transpose().astype(kind).tobytes())
