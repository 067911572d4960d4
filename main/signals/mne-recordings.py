"""Prints what MNE finds in each recording: rate, start, names, markers, and the volts of a few windows."""
import json, sys
import mne

mne.set_log_level('ERROR')
found = {}
for path in sys.argv[1:]:
    raw = mne.io.read_raw(path, preload=True)
    last = int(raw.n_times) - 1
    windows = [(0, 40), (333, 421), (last - 9, last + 1)]
    found[path] = {
        'rate': raw.info['sfreq'],
        'start': raw.info['meas_date'].isoformat()[:19],
        'samples': last + 1,
        'names': raw.ch_names,
        'markers': [[mark['onset'], mark['duration'], mark['description']] for mark in raw.annotations],
        'windows': [[start, end, raw.get_data(start=start, stop=end).tolist()] for start, end in windows],
    }
json.dump(found, sys.stdout)
