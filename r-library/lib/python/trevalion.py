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


def follow_opened(log):
    """Tells the run's log which files are read, as opened.R does for R."""
    own = tuple(os.path.join(os.path.abspath(place), '') for place in sys.path)
    out = os.open(log, os.O_WRONLY | os.O_APPEND | os.O_CREAT)
    known = set()

    def note(event, arguments):
        if event != 'open' or not isinstance(arguments[0], (str, bytes)):
            return
        path = os.path.abspath(os.fsdecode(arguments[0]))
        if path in known or path.startswith(own):
            return
        known.add(path)
        # What was written here first is nothing that the run was given.
        if not arguments[2] & (os.O_WRONLY | os.O_TRUNC) and os.path.isfile(path):
            os.write(out, f'opened\t{time.time() * 1000:.0f}\t{path}\0'.encode('utf-8', 'surrogateescape'))

    sys.addaudithook(note)


def main(name, asked, answered):
    if 'TV_OPENED' in os.environ:
        follow_opened(os.environ['TV_OPENED'])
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
