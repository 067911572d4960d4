import type { TextKey } from '../../shared/i18n'
import { normalizeText, type Translate } from '../shell'

const NOME_DA_METRICA = new Map<string, TextKey>([
  ['dice', 'metricas.dice.nome'],
  ['dice_mediano', 'metricas.dice_mediano.nome'],
  ['iou', 'metricas.iou.nome'],
  ['jaccard', 'metricas.iou.nome'],
  ['hd95', 'metricas.hd95.nome'],
  ['assd', 'metricas.assd.nome'],
  ['erro_volume', 'metricas.erro_volume.nome'],
  ['volume', 'metricas.volume.nome'],
  ['sensibilidade_lesao', 'metricas.sensibilidade_lesao.nome'],
  ['falsos_positivos', 'metricas.falsos_positivos.nome'],
  ['icc', 'metricas.icc.nome'],
  ['sem', 'metricas.sem.nome'],
  ['sdc95', 'metricas.sdc95.nome'],
  ['mae', 'validar.metrica.mae'],
  ['vies', 'validar.metrica.vies'],
  ['auc', 'validar.metrica.auc'],
  ['brier', 'validar.metrica.brier'],
  ['calibracao_intercepto', 'validar.metrica.calibracao_intercepto'],
  ['calibracao_inclinacao', 'validar.metrica.calibracao_inclinacao'],
  ['sensibilidade', 'validar.metrica.sensibilidade'],
  ['precisao', 'validar.metrica.precisao'],
  ['f1', 'validar.metrica.f1'],
  ['kappa', 'validar.metrica.kappa'],
  ['falsos_positivos_dia', 'validar.metrica.falsos_positivos_dia'],
  ['taxa_falha', 'validar.metrica.taxa_falha'],
  ['pares_vazios', 'validar.metrica.pares_vazios'],
])

/** The text that names a metric, however a card wrote it: "Erro-Volume". */
export function chaveDaMetrica(name: string): TextKey | null {
  return NOME_DA_METRICA.get(normalizeText(name).replace(/[\s-]+/g, '_')) ?? null
}

/** What people call a metric; one that nobody knows keeps its name. */
export function metricName(name: string, t: Translate): string {
  const key = chaveDaMetrica(name)
  return key ? t(key) : name
}
