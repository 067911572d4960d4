"""Small convolutional networks that tell two diagnoses apart, by slices or by whole volumes."""
import torch
import training
from torch import nn
from torch.nn import functional

LAYERS = {2: (nn.Conv2d, nn.MaxPool2d, nn.AdaptiveAvgPool2d), 3: (nn.Conv3d, nn.MaxPool3d, nn.AdaptiveAvgPool3d)}
# So many cells along each axis are left for the last layer, which so knows where something was seen.
CELLS = 4


def validate(pictures, size, slices, case, foldings, epochs, batch, rate, seed, varied):
    """Reads volumes, or of each so many "slices", and trains networks as training.cross_validated() does. "case" and each folding
    have a number for each volume. Gives for each folding the logarithm of the odds of being a case, and each fold's losses."""
    inputs = training.read_rows(pictures, 1, *size)
    made = lambda: network(len(size), 2)
    if slices:
        most = max(slices)
        # Where a volume has fewer, some count twice.
        places = torch.tensor(slices).cumsum(0)[:, None] - 1 - torch.arange(most) % torch.tensor(slices)[:, None]
        inputs = inputs.unflatten(0, (-1, most)) if min(slices) == most else inputs[places]
        made, batch = lambda: Averaged(network(2, 2)), max(1, round(batch / most))
    found = training.cross_validated(
        made, inputs, torch.tensor(case), [torch.tensor(fold) for fold in foldings], functional.cross_entropy, epochs, batch, rate,
        seed, vary if varied else None,
    )
    return [{'odds': answers[:, 1] - answers[:, 0], 'losses': losses} for answers, losses in found]


class Averaged(nn.Module):
    """Says of a volume what a network says of its slices on average. Were each to tell the diagnosis alone, the network would learn
    by heart those in which nothing is to be seen."""

    def __init__(self, each):
        super().__init__()
        self.each = each

    def forward(self, volumes):
        return self.each(volumes.flatten(0, 1)).unflatten(0, volumes.shape[:2]).mean(1)


def network(dimensions, classes):
    convolution, pool, cells = LAYERS[dimensions]
    layers, inner = [], 1
    for outer in (8, 16, 32):
        # What follows the pool has less to do. Each channel in its own scale: heads differ by little of what they show, and
        # that is found many times sooner so.
        layers += [convolution(inner, outer, 3, padding=1), pool(2), nn.GroupNorm(outer, outer), nn.ReLU()]
        inner = outer
    return nn.Sequential(*layers, cells(CELLS), nn.Flatten(), nn.Linear(inner * CELLS ** dimensions, classes))


def vary(volumes, chance):
    """Each volume mirrored or not, and moved by up to two voxels along each axis."""
    drawn = torch.randint(5, (len(volumes), 3), generator=chance) - 2
    mirrored = torch.rand(len(volumes), generator=chance) < 0.5
    return torch.stack([
        moved(volume.flip(-1) if mirror else volume, shifts) for volume, shifts, mirror in zip(volumes, drawn.tolist(), mirrored)
    ])


def moved(volume, shifts):
    """What comes in from outside is background."""
    padded = functional.pad(volume, (2,) * 6)
    for axis, shift in zip((1, 2, 3), shifts):
        padded = padded.narrow(axis, 2 + shift, volume.shape[axis])
    return padded
