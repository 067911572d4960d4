"""Teaches a network that knows pictures (see resnet.py) to tell participants apart by slices of their volumes."""
import copy

import convolution
import digest
import resnet
import training
import torch
import weights
from torch import nn
from torch.nn import functional

# How the pictures were scaled from which the published network learned: mean and spread of red, green and blue.
MEAN = torch.tensor([0.485, 0.456, 0.406]).reshape(3, 1, 1)
SPREAD = torch.tensor([0.229, 0.224, 0.225]).reshape(3, 1, 1)


def look(pictures, size, known, blocks, out):
    """Passes slices through the network in the file "known" as far as its last "blocks" blocks, which are to learn, and leaves
    in "out" what they become there: so the rest of the way is all that training has to repeat. Gives the file's digest."""
    network = read_network(known)
    slices = training.read_rows(pictures, 1, size, size)

    def pass_through(rows, told):
        with torch.inference_mode():
            answer = network.first(coloured(slices[rows]), blocks)
            return answer if blocks else answer.mean((2, 3), keepdim=True)

    parts = torch.arange(len(slices)).split(16)
    seen = torch.cat(training.side_by_side(pass_through, parts, 1, 'Passando os cortes pela rede'))
    seen.numpy().astype('<f4').tofile(out)
    return {'shape': seen.shape[1:], 'digest': digest.sha256(known)}


def learn(
    pictures, size, seen, shape, known, blocks, person, labels, fold, classes, compare, epochs, batch, rate, seed, side, count, out,
):
    """"seen" and its shape come from look(). "person" says whose each slice is; "labels" and "fold" have a number for each
    person, from 0 and from 1. Gives each person's probabilities from networks that had not seen them: "known", and with "compare"
    also "new" from a small network that began with nothing. The one that learned from everybody goes to the file "out",
    with the side of the slices in pixels and in mm, and how many a volume gives."""
    person, labels, fold = torch.tensor(person), torch.tensor(labels), torch.tensor(fold)
    slices, seen = training.read_rows(pictures, 1, size, size), training.read_rows(seen, *shape)
    network = read_network(known)

    def one(part, told):
        kind, number = part
        rows = torch.nonzero(fold[person] != number)[:, 0]
        if kind == 'known':
            trained, inputs, step = End(network, blocks, len(classes), seen, rows), torch.arange(len(seen)), rate
        else:
            trained, inputs, step = training.made(lambda: convolution.network(2, len(classes)), seed), slices, 0.001
        targets = labels[person[rows]]
        training.train(
            trained, inputs[rows], targets, even_loss(targets, len(classes)), epochs, batch, step, seed, told=told
        )
        if number == 0:
            return trained
        others = torch.nonzero(fold[person] == number)[:, 0]
        return others, functional.softmax(training.apply(trained, inputs[others], batch), 1)

    parts = [(kind, number) for kind in ['known', 'new'][:1 + compare] for number in fold.unique().tolist()]
    *answers, whole = training.side_by_side(one, [*parts, ('known', 0)], epochs, 'Treinando e testando')
    training.save(out, whole.joined(network), classes, {'network': 'resnet18', 'size': size, 'side': side, 'count': count})
    found = {kind: torch.zeros(len(labels), len(classes)) for kind, _ in parts}
    for (kind, _), (others, answer) in zip(parts, answers):
        found[kind].index_add_(0, person[others], answer)
    return {kind: sums / torch.bincount(person)[:, None] for kind, sums in found.items()}


def read_network(path):
    held = weights.read_weights(path)
    classes = len(held['fc.bias']) if 'fc.bias' in held else 1000
    return weights.fill(resnet.Network(classes), held).requires_grad_(False)


def coloured(slices):
    """Grey slices as the network knows pictures."""
    return (slices.clamp(0, 1) - MEAN) / SPREAD


def even_loss(labels, classes):
    """Each class counts as much as the others, however few its slices."""
    return nn.CrossEntropyLoss(len(labels) / classes / torch.bincount(labels, minlength=classes))


class End(nn.Module):
    """The last blocks of a network and a new layer that decides. Takes the numbers of rows of what came before."""

    def __init__(self, network, blocks, classes, seen, rows):
        super().__init__()
        self.blocks = nn.Sequential(*copy.deepcopy(network.blocks()[4 - blocks:])).requires_grad_(True)
        # Without first weights of its own, which would come from the source of chance that all threads share.
        self.decides = nn.utils.skip_init(nn.Linear, 512, classes)
        nn.init.zeros_(self.decides.weight)
        nn.init.zeros_(self.decides.bias)
        self.seen = seen
        # In the units of those from whom it learns, all that the network noticed has the same say.
        with torch.inference_mode():
            noticed = torch.cat([self.notice(some) for some in rows.split(64)])
        self.mean, self.spread = noticed.mean(0).clone(), noticed.std(0).clone() + 1e-6

    def notice(self, rows):
        return self.blocks(self.seen[rows]).mean((2, 3))

    def forward(self, rows):
        return self.decides((self.notice(rows) - self.mean) / self.spread)

    def train(self, mode=True):
        # Few slices would spoil what the network knows of how its layers' answers spread.
        return super().train(False)

    def joined(self, network):
        """The whole network, for slices that it hasn't seen."""
        whole = resnet.Network(self.decides.out_features)
        weight = self.decides.weight / self.spread
        held = {**network.state_dict(), 'fc.weight': weight, 'fc.bias': self.decides.bias - weight @ self.mean}
        first = 5 - len(self.blocks)
        held.update((f'layer{first + int(name[0])}{name[1:]}', value) for name, value in self.blocks.state_dict().items())
        whole.load_state_dict(held)
        return whole

