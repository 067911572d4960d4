"""What a program of this folder speaks with the run through. tv_python() of python.R starts this file, which calls the
program's function. What that gives back is made of dictionaries, lists, texts and numbers; arrays do as well."""
import importlib.util
import json
import math
import os
import sys
import time
import traceback

# On a busy machine, threads that wait for work keep others from theirs: small networks take up to ten times as long. Heeded
# only before the libraries are loaded that compute on several cores.
os.environ.setdefault('OMP_WAIT_POLICY', 'passive')


def tv_progress(percent, message=None):
    """How far the program is, from 0 to 100, and what it is doing."""
    say(progress=percent, message=message)


def time_left(began, share):
    """What a message of progress ends with: an estimate from what the work has taken since "began" (time.monotonic())."""
    minutes = (time.monotonic() - began) * (1 - share) / share / 60
    return f'; termina em cerca de {minutes:.0f} min' if minutes >= 1 else ''


def tv_warn(text):
    """Something the person should know about the result."""
    say(warning=text)


def tv_fail(sentence):
    """Stops the run with a sentence that says what to do."""
    raise Failure(sentence)


def require(packages):
    for name in packages:
        if importlib.util.find_spec(name) is None:
            raise ModuleNotFoundError(name=name)


class Failure(Exception):
    pass


def say(**told):
    # On a line of its own, whatever a library has left without an end.
    print('\n[[TV]]' + json.dumps(told), flush=True)


def outcome(name, arguments):
    program, function = name.split('.')
    try:
        return {'answer': plain(getattr(importlib.import_module(program), function)(**arguments))}
    except Failure as failure:
        return {'sentence': str(failure)}
    except ModuleNotFoundError as error:
        return {'missing': (error.name or str(error)).split('.')[0]}
    except MemoryError:
        # R's own words, for which the run has a sentence.
        return {'problem': 'cannot allocate memory'}
    except Exception as error:
        # So do the libraries of neural networks, in errors of their own.
        if 'allocate memory' in str(error):
            return {'problem': 'cannot allocate memory'}
        traceback.print_exc()
        return {'problem': f'{type(error).__name__}: {error}'}


def plain(value):
    """The value as JSON knows it: arrays as lists, and null for what is no number."""
    if hasattr(value, 'tolist'):
        value = value.tolist()
    if isinstance(value, dict):
        return {str(key): plain(member) for key, member in value.items()}
    if isinstance(value, (list, tuple)):
        return [plain(member) for member in value]
    return None if isinstance(value, float) and not math.isfinite(value) else value


def main(name, asked, answered):
    with open(asked, encoding='utf-8') as file:
        arguments = json.load(file)
    result = json.dumps(outcome(name, arguments))
    with open(answered, 'w', encoding='utf-8') as file:
        file.write(result)


if __name__ == '__main__':
    # The programs import this file by its name: the same Failure for both.
    import trevalion

    try:
        trevalion.main(*sys.argv[1:])
    except KeyboardInterrupt:
        sys.exit(130)
