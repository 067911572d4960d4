/*
 * Times a whole card that runs a seizure model on an hour of EEG, beside the bare network on
 * random windows. The folder, the weights and the function that runs the card come from makeModel.
 * The recording is written into that folder while the module loads.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Benchmark } from './frame'
import { makeModel, programs, python } from './own-model'

const { folder, weights, run } = makeModel('seizure-transformer', 'seizure.py')

/** An hour of the nineteen electrodes at 500 Hz, as the application keeps recordings. */
const recording = join(folder, 'sinal.json')
/**
 * 3,600 s at 500 Hz are 1,800,000 samples per channel. They are stored one channel after the other
 * as 32-bit floats, 136,800,000 bytes in all.
 */
const MAKE = `
import json, numpy as np
names = "Fp1 F3 C3 P3 O1 F7 T3 T5 Fz Cz Pz Fp2 F4 C4 P4 O2 F8 T4 T6".split()
np.random.default_rng(1).normal(0, 10, (19, 1800000)).astype(np.float32).tofile("${folder}/sinal.f32")
channels = [{"label": name, "unit": "uV", "type": "EEG"} for name in names]
json.dump({"samplingRate": 500, "nChannels": 19, "nSamples": 1800000, "channels": channels, "annotations": []}, open("${recording}", "w"))
`
python(['-c', MAKE])

/**
 * The clock starts once the network is filled and the windows exist, so neither counts.
 */
const NETWORK = `
import sys, time
sys.path.insert(0, "${programs}")
import seizure, torch
network = seizure.fill_network("${weights}")
windows = torch.randn(60, 19, seizure.WINDOW)
start = time.perf_counter()
with torch.inference_mode():
    for some in windows.split(seizure.BATCH):
        network(some)
print(1000 * (time.perf_counter() - start))
`

const benchmarks: Benchmark[] = [
  {
    name: 'The card "crise-deteccao-modelo" on an hour of EEG',
    ours: () => run('crise-deteccao-modelo', recording),
    beside: 'the network alone, on ready windows',
    theirs: () => Number(python(['-c', NETWORK])),
    runs: 1,
    end: () => rmSync(folder, { recursive: true }),
  },
]
export default benchmarks
