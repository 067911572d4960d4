"""Shows which parts of a slice moved a network that the cards on learning trained."""
import threading

import convolution
import resnet
import segmentation
import torch
import training
import transfer
import weights
from torch.nn import functional
from trevalion import tv_fail

# How each network is made for so many classes, its last layer that still knows places, and how it takes slices.
NETWORKS = {
    'resnet18': (resnet.Network, lambda network: network.layer4, transfer.coloured),
    'unet': (lambda classes: segmentation.Network(), lambda network: network.up[-1], lambda slices: slices),
    'convolution': (lambda classes: convolution.network(2, classes), lambda network: network[-4], lambda slices: slices),
}
# Slices that go through the network at once.
BATCH = 8
# A gradient changes from pixel to pixel. What lasts is its mean over copies with a little noise, a part of the tissue's
# brightness (SmoothGrad, Smilkov 2017).
COPIES = 8
NOISE = 0.2


def describe(model):
    about = training.read(model)[1]
    if about.get('network') not in NETWORKS:
        tv_fail('Este modelo é de uma rede que o cartão não conhece. Escolha um .pt dos cartões de transferência ou de segmentação.')
    return about


def teach(pictures, size, side, count, labels, classes, seed, out):
    """Trains a small network on slices, for a first look. "labels" has a number for each, from 0. How the slices were
    made, "side" in mm and "count" of a volume, is kept with the network."""
    inputs, labels = training.read_rows(pictures, 1, size, size), torch.tensor(labels)
    network = training.made(lambda: convolution.network(2, len(classes)), seed)
    loss = transfer.even_loss(labels, len(classes))

    def train(_, told):
        return training.train(network, inputs, labels, loss, 12, 16, 0.001, seed, told=told)

    training.side_by_side(train, [None], 12, 'Treinando uma rede rápida')
    training.save(out, network, classes, {'network': 'convolution', 'size': size, 'side': side, 'count': count})


def explain(model, pictures, target, smooth, seed, out):
    """Writes two maps of each slice into "out", first all of Grad-CAM, then all of the gradient: how much each place spoke for
    the class "target", from 0. Gives the probability of each class, or whether a network that marks places marked any, and how
    many cells Grad-CAM tells apart along a side."""
    tensors, about = training.read(model)
    make, layer_of, taken = NETWORKS[about['network']]
    network = weights.fill(make(len(about['classes'])), tensors).requires_grad_(False)
    kept = {}
    layer_of(network).register_forward_hook(lambda layer, given, answer: kept.update({threading.get_ident(): answer}))
    size = about['size']
    parts = training.read_rows(pictures, 1, size, size).split(BATCH)

    def one(number, told):
        slices = taken(parts[number])
        seen = slices.clone().requires_grad_()
        answer = network(seen)
        layer = kept[threading.get_ident()]
        plain = answer.detach()
        scores = score(answer, target, plain)
        to_layer = torch.autograd.grad(scores.sum(), layer)[0]
        # Cell by cell, since the layers that follow may ask where something was. What no cell explains, such as a constant in
        # the last layer, is shared out, so that the cells add up to the score.
        cells = (to_layer * layer).sum(1, keepdim=True).detach()
        cells += (scores.detach()[:, None, None, None] - cells.sum((2, 3), keepdim=True)) / cells[0].numel()
        coarse = functional.interpolate(cells.clamp(min=0), size=(size, size), mode='bilinear', align_corners=False)
        fine = torch.zeros_like(coarse)
        chance = torch.Generator().manual_seed(seed + number)
        for copy in range(COPIES):
            noisy = (slices + NOISE * torch.randn(slices.shape, generator=chance)).requires_grad_()
            fine += torch.autograd.grad(score(network(noisy), target, plain).sum(), noisy)[0].abs().sum(1, keepdim=True)
            told((copy + 1) / COPIES)
        maps = torch.stack([blurred(each) if smooth else each for each in (coarse, fine)])
        return maps, plain, cells.shape[-1]

    maps, answers, cells = zip(*training.side_by_side(one, range(len(parts)), 1, 'Procurando o que pesou'))
    torch.cat(maps, 1).numpy().astype('<f4').tofile(out)
    answers = torch.cat(answers)
    told = {'marked': bool((answers > 0).any())} if answers.dim() == 4 else {'probability': answers.softmax(1).mean(0)}
    return {**told, 'cells': cells[0]}


def score(answers, target, plain):
    """How far the network prefers a class to the others. Where it marks places, how surely it marks those that it marks in the
    slices as they are ("plain"): noise makes it mark others."""
    if answers.dim() == 4:
        return (torch.sigmoid(plain) * answers)[:, target].sum((1, 2))
    return answers[:, target] - (answers.sum(1) - answers[:, target]) / (answers.shape[1] - 1)


def blurred(maps):
    """By a Gaussian filter of 5 × 5 pixels."""
    row = torch.tensor([1., 4., 6., 4., 1.]) / 16
    return functional.conv2d(functional.pad(maps, (2,) * 4, 'replicate'), torch.outer(row, row)[None, None])
