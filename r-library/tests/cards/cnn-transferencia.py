"""Weights of our own in torchvision's ResNet-18, which is also the judge of ours."""
import sys

import torch
import torchvision

path, library = sys.argv[1:]
sys.path.insert(0, library)
import transfer

torch.manual_seed(1)
judge = torchvision.models.resnet18(weights=None).eval()
for layer in judge.modules():
    # As if it had been trained.
    if isinstance(layer, torch.nn.BatchNorm2d):
        layer.running_mean.normal_(0, 0.1)
        layer.running_var.uniform_(0.5, 2)
torch.save(judge.state_dict(), path)


def apart(one, other):
    return float((one - other).abs().max() / other.abs().max())


with torch.inference_mode():
    network = transfer.read_network(path)
    pictures = transfer.coloured(torch.rand(6, 1, 70, 64))
    differences = [apart(network(pictures), judge(pictures))]
# What was learned at the network's end, joined with its beginning, answers as it did in training.
for blocks in (0, 1, 3):
    seen = network.first(pictures, blocks)
    end = transfer.End(network, blocks, 3, seen if blocks else seen.mean((2, 3), keepdim=True), torch.arange(4))
    transfer.training.train(end, torch.arange(6), torch.tensor([0, 1, 2] * 2), torch.nn.functional.cross_entropy, 2, 3, 0.01, 1)
    judge = torchvision.models.resnet18(weights=None, num_classes=3).eval()
    judge.load_state_dict(end.joined(network).state_dict())
    with torch.inference_mode():
        differences.append(apart(judge(pictures), end(torch.arange(6))))
if max(differences) > 1e-5:
    sys.exit(f'differ: {differences}')
