"""Networks that learn what is true of made-up rows, for tests/training.R."""
import os
import sys

sys.path.insert(0, os.path.join(os.environ['TV_LIB_DIR'], 'python'))
import training
import torch
from torch import nn
from torch.nn.functional import cross_entropy
from trevalion import Failure

training.tv_progress = lambda percent, message: shown.append(percent)
shown = []
torch.manual_seed(1)
inputs = torch.randn(120, 6)
targets = (inputs[:, 0] * inputs[:, 1] > 0).long()
fold = torch.arange(120) % 4 + 1


def network():
    return nn.Sequential(nn.Linear(6, 16), nn.ReLU(), nn.Linear(16, 2))


def validated(seed, targets=targets):
    return training.cross_validated(network, inputs, targets, [fold], cross_entropy, 40, 16, 0.01, seed)[0]


# Folds are learned side by side, and one seed gives one answer all the same.
(found, losses), again, other = validated(3), validated(3), validated(4)
assert torch.equal(found, again[0]) and losses == again[1] and not torch.equal(found, other[0])
assert (found.argmax(1) == targets).float().mean() > 0.85
assert shown[:101] == sorted(set(shown[:101])) and shown[100] == 100
# Each row's answer comes from a network that didn't see its fold.
changed = targets.clone()
changed[fold == 2] = 1 - changed[fold == 2]
assert torch.equal(validated(3, changed)[0][fold == 2], found[fold == 2])


def refusal(work, *arguments):
    try:
        work(*arguments)
    except Failure as failure:
        return str(failure)


# One fold that fails ends the others, with its own sentence.
inputs[0] = float('inf')
assert 'taxa de aprendizado menor' in refusal(validated, 3)

path = os.path.join(sys.argv[1], 'rede.pt')
learner = network()
training.save(path, learner, ['avó', 'avô'], {'size': 96})
tensors, about = training.read(path)
assert about == {'size': 96, 'classes': ['avó', 'avô']} and tensors.keys() == learner.state_dict().keys()
torch.save(learner.state_dict(), path)
assert '“rede.pt” não é um modelo' in refusal(training.read, path)
