"""Learns again with scikit-learn from the tables that the card wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import numpy as np
import pandas as pd
from sklearn.linear_model import RidgeClassifier
from sklearn.model_selection import LeaveOneGroupOut

for name in ('two', 'three'):
    people = pd.read_csv(f'{sys.argv[1]}/{name}-people.csv')
    features = pd.read_csv(f'{sys.argv[1]}/{name}-features.csv').iloc[:, 2:].to_numpy()
    diagnosis, fold = people['Diagnóstico'].to_numpy(), people['Dobra'].to_numpy()
    for train, test in LeaveOneGroupOut().split(features, diagnosis, fold):
        standard = (features - features[train].mean(0)) / features[train].std(0, ddof=1)
        model = RidgeClassifier(alpha=features.shape[1]).fit(standard[train], diagnosis[train])
        # The card counts from the intercept, so that a rarer diagnosis has the same chance.
        scores = model.decision_function(standard[test]) - model.intercept_
        if name == 'two':
            scores = np.column_stack([-scores, scores])
        ours = people[[f'Escore de {each}' for each in model.classes_]].to_numpy()[test]
        predicted = model.classes_[scores.argmax(1)]
        if not np.allclose(ours, scores, atol=1e-6) or any(predicted != people['Previsto'][test]):
            print(name, fold[test][0], ours, scores)
print('compared')
