/*
 * Words a past moment relative to the present, from “now” through minutes and hours to days, with
 * {n} as the count.
 */
import { textos } from '../familia'

/**
 * tempo.dias is worded in the plural only; the day before today has its own key, tempo.ontem,
 * which takes no number.
 */
export default textos({
  'tempo.agora': ['agora', 'now', 'ahora'],
  'tempo.minutos': ['há {n} min', '{n} min ago', 'hace {n} min'],
  'tempo.horas': ['há {n} h', '{n} h ago', 'hace {n} h'],
  'tempo.ontem': ['ontem', 'yesterday', 'ayer'],
  'tempo.dias': ['há {n} dias', '{n} days ago', 'hace {n} días'],
})
