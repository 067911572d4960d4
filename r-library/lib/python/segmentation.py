"""A U-Net that learns from slices and their masks to mark lesions."""
import training
import torch
from torch import nn
from torch.nn import functional


def learn(exams, size, side, epochs, batch, rate, seed, out):
    """Each exam names its files of slices ("pictures", "marks") and of the answers to write ("found"), and the slices to learn
    from ("learned") or to watch the training with ("watched"), from 0. Gives the losses of each epoch, and leaves in "found"
    the probability of a lesion in each pixel of an exam that has such a file. The network goes to "out", with the side of the
    slices in pixels and in mm."""
    # One network whose steps are long: four threads make it three times as fast, more don't help. As many on every machine,
    # since the last digits depend on it.
    torch.set_num_threads(4)
    learned, watched = rows(exams, 'learned', size), rows(exams, 'watched', size)
    network = training.made(Network, seed)

    def train(_, told):
        return training.train(network, *learned, loss, epochs, batch, rate, seed, watched, told=told)

    losses = training.side_by_side(train, [None], epochs, 'Treinando a rede')[0]
    training.save(out, network, ['lesão'], {'network': 'unet', 'size': size, 'side': side})
    for exam in exams:
        if exam['found']:
            answers = training.apply(network, training.read_rows(exam['pictures'], 1, size, size), batch)
            torch.sigmoid(answers).numpy().astype('<f4').tofile(exam['found'])
    return {'losses': losses}


def rows(exams, which, size):
    """The slices that the exams name under "which", and their masks."""
    some = [exam for exam in exams if exam[which]]
    return [torch.cat([training.read_rows(exam[name], 1, size, size)[exam[which]] for exam in some]) for name in ('pictures', 'marks')]


def loss(answers, marks):
    """The mean over the pixels, of which few are a lesion, and beside it how far the marks lie apart."""
    found = torch.sigmoid(answers)
    apart = 1 - (2 * (found * marks).sum() + 1) / (found.sum() + marks.sum() + 1)
    return functional.binary_cross_entropy_with_logits(answers, marks) + apart


class Network(nn.Module):
    """Looks at a slice in three sizes, each half of the one before."""

    def __init__(self):
        super().__init__()
        width = 16
        self.down = nn.ModuleList([layers(1, width), layers(width, 2 * width), layers(2 * width, 4 * width)])
        self.up = nn.ModuleList([layers(6 * width, 2 * width), layers(3 * width, width)])
        self.last = nn.Conv2d(width, 1, 1)
        # Most of a slice is no lesion: what begins with that learns much sooner.
        nn.init.constant_(self.last.bias, -5)

    def forward(self, x):
        x = first = self.down[0](x)
        x = second = self.down[1](functional.max_pool2d(x, 2))
        x = self.down[2](functional.max_pool2d(x, 2))
        for level, seen in zip(self.up, (second, first)):
            x = functional.interpolate(x, scale_factor=2, mode='bilinear', align_corners=False)
            x = level(torch.cat([x, seen], 1))
        return self.last(x)


def layers(inner, outer):
    """Normalised slice by slice: the same in training and after it, however small the batch."""
    return nn.Sequential(
        nn.Conv2d(inner, outer, 3, padding=1), nn.GroupNorm(8, outer), nn.ReLU(),
        nn.Conv2d(outer, outer, 3, padding=1), nn.GroupNorm(8, outer), nn.ReLU(),
    )
