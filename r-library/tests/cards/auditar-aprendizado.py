"""Trains again with scikit-learn in the folds of the tables that the card wrote into a folder. Prints what differs, and at last
"compared"."""
import sys
import numpy as np
import pandas as pd
from sklearn.calibration import _SigmoidCalibration, calibration_curve
from sklearn.isotonic import IsotonicRegression
from sklearn.linear_model import RidgeClassifier
from sklearn.metrics import brier_score_loss, roc_auc_score

folder = sys.argv[1]
features = pd.read_csv(f'{folder}/features.csv').to_numpy()
people, groups, again, sites = (pd.read_csv(f'{folder}/{name}.csv') for name in ('people', 'groups', 'again', 'sites'))
case = (people['Desfecho'] == 'caso').to_numpy().astype(int)
fold = people['Dobra'].to_numpy()


def train(trained, tested):
    mean, spread = features[trained].mean(0), features[trained].std(0, ddof=1)
    model = RidgeClassifier(alpha=features.shape[1]).fit((features[trained] - mean) / spread, case[trained])
    return model.decision_function((features[tested] - mean) / spread) - model.intercept_


def differ(name, ours, theirs, tolerance=1e-6):
    if not np.allclose(ours, theirs, atol=tolerance):
        print(name, ours, theirs)


scores = np.zeros(len(case))
for k in np.unique(fold):
    scores[fold == k] = train(fold != k, fold == k)
differ('scores', people['Escore de caso'], scores)

probability = people['Probabilidade de caso'].to_numpy()
observed, predicted = calibration_curve(case, probability, n_bins=len(groups), strategy='quantile')
differ('observed', groups['Proporção observada'], observed)
differ('predicted', groups['Probabilidade média'], predicted)

half = (people['Metade'] == 'calibração').to_numpy()
odds = np.log(probability / (1 - probability))
platt = _SigmoidCalibration().fit(odds[half], case[half]).predict(odds[~half])
isotonic = IsotonicRegression(out_of_bounds='clip').fit(probability[half], case[half]).predict(probability[~half])
# Its search for the logistic curve stops at 1e-5.
differ('platt', again['Brier depois'][0], brier_score_loss(case[~half], platt), 1e-5)
differ('isotonic', again['Brier depois'][1], brier_score_loss(case[~half], isotonic))

site = pd.read_csv(f'{folder}/site.csv')['sitio'].to_numpy()
for name, area in zip(sites['Sítio'], sites['AUC']):
    differ(name, area, roc_auc_score(case[site == name], train(site != name, site == name)))
print('compared')
