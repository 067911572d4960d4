"""Trains small networks: each in one thread, several side by side, and always the same from one seed."""
import json
import os
import threading
from concurrent.futures import ThreadPoolExecutor

import numpy as np
import torch
import weights
from trevalion import tv_fail, tv_progress

# A small network trains faster in one thread than in several, on a busy machine many times.
torch.set_num_threads(1)

drawing = threading.Lock()

# The tensor that describes a saved network.
ABOUT = 'sobre'


def read_rows(path, *shape):
    """What a card left in a file of 32-bit numbers: things of this shape, one after the other."""
    return torch.from_numpy(np.fromfile(path, '<f4').reshape(-1, *shape))


def made(network, seed):
    """A network whose first weights depend on nothing but the seed."""
    # Layers draw them from the one source of chance that all threads share.
    with drawing:
        torch.manual_seed(seed)
        return network()


class Rows:
    """Some rows of a tensor, copied only batch by batch: folds that learn side by side share the volumes."""

    def __init__(self, tensor, chosen):
        self.tensor, self.places = tensor, torch.nonzero(chosen)[:, 0]

    def __len__(self):
        return len(self.places)

    def __getitem__(self, rows):
        return self.tensor[self.places[rows]]

    def split(self, batch):
        return (self.tensor[places] for places in self.places.split(batch))


def train(network, inputs, targets, loss, epochs, batch, rate, seed, watched=None, vary=None, told=lambda over: None):
    """Trains a network on rows of inputs and targets. "loss" takes the network's answers and the targets and gives their mean.

    "watched" are other inputs and targets, whose loss is measured after each epoch and changes nothing. "vary" changes the
    inputs of a batch; it is given the source of chance besides. "told" hears how many epochs are over, in broken numbers.
    Gives the losses of each epoch, of the watched rows too.
    """
    chance = torch.Generator().manual_seed(seed)
    optimiser = torch.optim.Adam([weight for weight in network.parameters() if weight.requires_grad], rate)
    losses = []
    for epoch in range(epochs):
        network.train()
        total = 0
        # Of even size: some layers can't learn from a single row left over.
        batches = torch.randperm(len(inputs), generator=chance).tensor_split(-(-len(inputs) // batch))
        for number, rows in enumerate(batches):
            # The steps shrink over the last third: else the last few decide where the network draws the line.
            optimiser.param_groups[0]['lr'] = rate * min(1, 3 * (1 - (epoch + number / len(batches)) / epochs))
            some = inputs[rows] if vary is None else vary(inputs[rows], chance)
            optimiser.zero_grad()
            found = loss(network(some), targets[rows])
            found.backward()
            optimiser.step()
            total += found.item() * len(rows)
            told(epoch + (number + 1) / len(batches))
        if not total < float('inf'):
            tv_fail('O treino divergiu: o erro da rede cresceu sem limite. Escolha uma taxa de aprendizado menor e execute de novo.')
        losses.append([total / len(inputs)])
        if watched:
            losses[-1].append(loss_of(network, *watched, loss, batch))
    network.eval()
    return losses


def loss_of(network, inputs, targets, loss, batch):
    answers = apply(network, inputs, batch)
    parts = zip(answers.split(batch), targets.split(batch))
    return sum(loss(answer, target).item() * len(answer) for answer, target in parts) / len(answers)


def apply(network, inputs, batch):
    """What the network answers to all rows, without learning from them."""
    network.eval()
    with torch.inference_mode():
        return torch.cat([network(some) for some in inputs.split(batch)])


def side_by_side(work, parts, epochs, message):
    """The answers of "work" to each part, such as a fold. It takes a part and a function for "told" of train()."""
    done = [0] * len(parts)
    shown = -1
    problems = []
    lock = threading.Lock()

    def told(place, over):
        nonlocal shown
        with lock:
            # What ends one ends all.
            if problems:
                raise problems[0]
            done[place] = over
            percent = int(100 * sum(done) / epochs / len(parts))
            if percent > shown:
                shown = percent
                tv_progress(percent, message)

    def one(place):
        try:
            answer = work(parts[place], lambda over: told(place, over))
            told(place, epochs)
            return answer
        except BaseException as problem:
            problems.append(problem)
            raise

    # Two threads of one core hardly do more than one.
    with ThreadPoolExecutor(max(1, (os.cpu_count() or 2) // 2)) as pool:
        try:
            return list(pool.map(one, range(len(parts))))
        except BaseException as problem:
            # Also a run that is stopped: threads end only by themselves.
            problems.append(problem)
            raise


def cross_validated(network, inputs, targets, foldings, loss, epochs, batch, rate, seed, vary=None):
    """What networks answer to rows that they didn't learn from, for each way of folding the rows: a fold's rows go to a network
    that was trained on those of all others. Rows of fold 0 take no part. Gives the answers to each folding's rows, and the
    losses of each fold."""

    def tested(part, told):
        fold, number = part
        test, rest = fold == number, (fold != number) & (fold > 0)
        learner, others = made(network, seed + number), Rows(inputs, test)
        losses = train(
            learner, Rows(inputs, rest), targets[rest], loss, epochs, batch, rate, seed + number, (others, targets[test]), vary, told
        )
        return apply(learner, others, batch), losses

    parts = [(fold, number) for fold in foldings for number in sorted(set(fold.tolist()) - {0})]
    results = iter(side_by_side(tested, parts, epochs, 'Treinando e testando'))
    found = []
    for fold in foldings:
        answers, losses = torch.zeros(len(inputs), 2), []
        for number in sorted(set(fold.tolist()) - {0}):
            answers[fold == number], lost = next(results)
            losses.append(lost)
        found.append((answers, losses))
    return found


def save(path, network, classes, about):
    """Leaves a trained network as a file of tensors alone, which can be read without running anything in it. What else is to
    be known of it ("about", with the names of its classes) is the JSON text in one of them."""
    text = json.dumps({**about, 'classes': classes}).encode()
    torch.save({**network.state_dict(), ABOUT: torch.tensor(list(text), dtype=torch.uint8)}, path)


def read(path):
    """The tensors of such a file by name, and what is to be known of the network."""
    tensors = weights.read_weights(path)
    try:
        return tensors, json.loads(bytes(tensors.pop(ABOUT).tolist()))
    except (KeyError, ValueError):
        tv_fail(
            f'“{os.path.basename(path)}” não é um modelo que os cartões de aprendizado gravaram: falta o que descreve a rede. '
            'Escolha o arquivo .pt que um deles deixou.'
        )
