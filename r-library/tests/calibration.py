"""Reads a table of scores and cases from a folder, and writes what scikit-learn makes of them."""
import sys
import numpy as np
import pandas as pd
from sklearn.calibration import _SigmoidCalibration, calibration_curve
from sklearn.isotonic import IsotonicRegression

folder = sys.argv[1]
data = pd.read_csv(f'{folder}/scores.csv')
score, case = data['score'].to_numpy(), data['case'].to_numpy()
probability = _SigmoidCalibration().fit(score, case).predict(score)
new = np.linspace(score.min() - 1, score.max() + 1, len(score))
isotonic = IsotonicRegression(out_of_bounds='clip').fit(score, case).predict(new)
pd.DataFrame({'platt': probability, 'isotonic': isotonic, 'new': new}).to_csv(f'{folder}/curves.csv', index=False)
observed, predicted = calibration_curve(case, probability, n_bins=7, strategy='quantile')
pd.DataFrame({'observed': observed, 'predicted': predicted}).to_csv(f'{folder}/groups.csv', index=False)
