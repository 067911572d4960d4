"""Stands in for the package of this name, which Debian lacks: what it reads as graphs are networks in TorchScript."""
from types import SimpleNamespace

import torch


class InferenceSession:
    def __init__(self, path, providers):
        self.network = torch.jit.load(path)

    def get_inputs(self):
        return [SimpleNamespace(name='x')]

    def run(self, outputs, inputs):
        return [answer.numpy() for answer in self.network(torch.from_numpy(inputs['x']))]
