"""Trains small networks: each with one thread, several side by side, and always from a seed."""
import copy
import threading
from concurrent.futures import ThreadPoolExecutor

import weights  # first: it says how torch may use threads
import torch
from trevalion import tv_fail, tv_progress

# A small network trains faster with one thread than with several, on a busy machine many times.
torch.set_num_threads(1)


def train(network, inputs, targets, loss, epochs, batch, rate, seed, watched=None, patience=None, vary=None, told=lambda: None):
    """Trains a network on rows of inputs and targets; "loss" takes outputs and targets and gives their mean.

    "watched" are other inputs and targets, whose loss is measured after each epoch. With "patience", training stops when
    that hasn't fallen for so many epochs, and the network is left as it was when it was lowest. "vary" changes a batch of
    inputs and takes a generator of chance besides. "told" is called after each epoch. Gives the losses, a pair for each epoch.
    """
    chance = torch.Generator().manual_seed(seed)
    trained = [weight for weight in network.parameters() if weight.requires_grad]
    optimiser = torch.optim.Adam(trained, rate)
    losses, best, lowest = [], None, float('inf')
    for epoch in range(epochs):
        network.train()
        total = 0
        # Of even size: a single row left over would weigh too much, and some layers can't take one.
        for rows in torch.randperm(len(inputs), generator=chance).tensor_split(-(-len(inputs) // batch)):
            some = inputs[rows] if vary is None else vary(inputs[rows], chance)
            optimiser.zero_grad()
            found = loss(network(some), targets[rows])
            found.backward()
            optimiser.step()
            total += found.item() * len(rows)
        if not total < float('inf'):
            tv_fail('O treino divergiu: o erro da rede cresceu sem limite. Escolha uma taxa de aprendizado menor.')
        outside = measure(network, *watched, loss, batch) if watched else None
        losses.append((total / len(inputs), outside))
        told()
        if patience is None:
            continue
        if outside < lowest:
            lowest, last, best = outside, epoch, copy.deepcopy(network.state_dict())
        elif epoch - last >= patience:
            break
    if best:
        network.load_state_dict(best)
    network.eval()
    return losses


def measure(network, inputs, targets, loss, batch):
    """The mean loss on rows from which the network doesn't learn."""
    network.eval()
    with torch.inference_mode():
        parts = zip(inputs.split(batch), targets.split(batch))
        return sum(loss(network(some), target).item() * len(some) for some, target in parts) / len(inputs)


def apply(network, inputs, batch):
    """The network's answers to all rows."""
    network.eval()
    with torch.inference_mode():
        return torch.cat([network(some) for some in inputs.split(batch)])


def side_by_side(work, parts, workers, epochs, message):
    """Does "work" with each part and a function to call after each of its epochs, and gives the list of answers. Shows
    how many epochs are over; a part that ends early has done them all."""
    done = [0] * len(parts)
    lock = threading.Lock()

    def one(place):
        def told(count=1):
            with lock:
                done[place] = min(epochs, done[place] + count)
                tv_progress(100 * sum(done) / epochs / len(parts), message)

        answer = work(parts[place], told)
        told(epochs)
        return answer

    with ThreadPoolExecutor(workers) as pool:
        return list(pool.map(one, range(len(parts))))


def save(path, network, classes, sizes):
    import json
    told = torch.tensor(list(json.dumps({'classes': classes, **sizes}).encode()), dtype=torch.uint8)
    torch.save({**network.state_dict(), 'about': told}, path)
