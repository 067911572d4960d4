"""Shows which parts of a slice moved a network that the cards on learning trained."""
import convolution
import numpy as np
import resnet
import segmentation
import torch
import training
import transfer
import weights
from torch.nn import functional

# How each network is made for so many classes, its last layer that still knows places, and how it takes slices.
NETWORKS = {
    'resnet18': (resnet.Network, lambda network: network.layer4, transfer.coloured),
    'unet': (lambda classes: segmentation.Network(), lambda network: network.up[-1], lambda slices: slices),
    'convolution': (lambda classes: convolution.network(2, classes), lambda network: network[-5], lambda slices: slices),
}
# Slices that go through the network at once.
BATCH = 8


def describe(model):
    about = training.read(model)[1]
    if about.get('network') not in NETWORKS:
        training.tv_fail('Este modelo é de uma rede que o cartão não conhece. Escolha um .pt dos cartões de transferência ou de segmentação.')
    return about


def teach(pictures, size, side, count, labels, classes, seed, out):
    """Trains a small network on slices, for a first look. "labels" has a number for each, from 0. How the
    slices were made, "side" in mm and "count" of a volume, is kept with the network."""
    inputs, labels = transfer.read(pictures, (1, size, size)), torch.tensor(labels)
    network = training.made(lambda: convolution.network(2, len(classes)), seed)
    loss = transfer.even_loss(labels, len(classes))

    def train(_, told):
        return training.train(network, inputs, labels, loss, 12, 16, 0.001, seed, told=told)

    training.side_by_side(train, [None], 12, 'Treinando uma rede rápida')
    training.save(out, network, classes, {'network': 'convolution', 'size': size, 'side': side, 'count': count})


def explain(model, pictures, target, smooth, out):
    """Writes two maps of each slice into "out", first all of Grad-CAM, then all of the gradient: how much each place spoke for
    the class "target", from 0. Gives the probability of each class, or whether a network that marks places marked any, and how
    many cells Grad-CAM tells apart along a side."""
    tensors, about = training.read(model)
    make, layer_of, taken = NETWORKS[about['network']]
    network = weights.fill(make(len(about['classes'])), tensors).requires_grad_(False)
    kept = []
    layer_of(network).register_forward_hook(lambda layer, given, answer: kept.append(answer))
    size = about['size']
    found, answers = [], []
    parts = transfer.read(pictures, (1, size, size)).split(BATCH)
    for number, slices in enumerate(parts):
        kept.clear()
        seen = taken(slices).requires_grad_()
        answer = network(seen)
        scores = score(answer, target)
        to_layer, to_seen = torch.autograd.grad(scores.sum(), [kept[0], seen])
        # Cell by cell, since the layers that follow may ask where something was. What no cell explains, such as a constant in
        # the last layer, is shared out, so that the cells add up to the score.
        cells = (to_layer * kept[0]).sum(1, keepdim=True).detach()
        cells += (scores.detach()[:, None, None, None] - cells.sum((2, 3), keepdim=True)) / cells[0].numel()
        cells = cells.clamp(min=0)
        coarse = functional.interpolate(cells, size=(size, size), mode='bilinear', align_corners=False)
        fine = to_seen.abs().sum(1, keepdim=True)
        found.append(torch.stack([blurred(each) if smooth else each for each in (coarse, fine)]))
        answers.append(answer.detach())
        training.tv_progress(100 * (number + 1) / len(parts), 'Procurando o que pesou')
    torch.cat(found, 1).numpy().astype('<f4').tofile(out)
    answers = torch.cat(answers)
    told = {'marked': bool((answers > 0).any())} if answers.dim() == 4 else {'probability': answers.softmax(1).mean(0)}
    return {**told, 'cells': cells.shape[-1]}


def score(answers, target):
    """How far the network prefers a class to the others; where it marks places, how surely it marks them."""
    if answers.dim() == 4:
        return (torch.sigmoid(answers).detach() * answers)[:, target].sum((1, 2))
    return answers[:, target] - (answers.sum(1) - answers[:, target]) / (answers.shape[1] - 1)


def blurred(maps):
    """By a Gaussian filter of 5 × 5 pixels."""
    row = torch.tensor([1., 4., 6., 4., 1.]) / 16
    return functional.conv2d(functional.pad(maps, (2,) * 4, 'replicate'), torch.outer(row, row)[None, None])
