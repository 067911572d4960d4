"""A network of our own in the published form: core from the first channel, whole tumour from the last, enhancement from both."""
import sys

import torch


class Copy(torch.nn.Module):
    def __init__(self):
        super().__init__()
        self.first = torch.nn.Conv3d(4, 3, 1)
        with torch.no_grad():
            self.first.weight.zero_()
            self.first.weight[0, 0] = self.first.weight[1, 3] = 20
            self.first.weight[2, 1] = 20
            self.first.bias.fill_(-10)

    def forward(self, x):
        return self.first(x)


torch.jit.script(Copy()).save(sys.argv[1])
