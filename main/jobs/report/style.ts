/** The report's own look: it stands alone, on screen and on paper. */
export const CSS_RELATORIO = `
:root { color-scheme: dark; --marca: linear-gradient(90deg, #22d3ee, #8b5cf6, #f472b6); --linha: #94a3b833; --fraco: #94a3b8; }
* { box-sizing: border-box; }
body { margin: 0; background: #070b14; color: #e2e8f0; font: 15px/1.55 system-ui, -apple-system, "Segoe UI", Roboto, sans-serif; }
header, main, footer { max-width: 1080px; margin: 0 auto; padding: 0 24px; }
.faixa { height: 6px; margin-bottom: 28px; border-radius: 0 0 6px 6px; background: var(--marca); }
.marca { margin: 0; font-size: 12px; font-weight: 600; letter-spacing: 0.22em; text-transform: uppercase; }
.marca span, .autoria { background: var(--marca); background-clip: text; -webkit-background-clip: text; color: transparent; }
h1 { margin: 6px 0 8px; font-size: 30px; line-height: 1.2; overflow-wrap: anywhere; }
.subtitulo { margin: 0 0 24px; color: var(--fraco); }
section { margin: 0 0 20px; padding: 22px 24px; background: #0d1424; border: 1px solid var(--linha); border-radius: 12px; }
h2 { margin: 0 0 16px; font-size: 18px; }
h2::after { content: ""; display: block; width: 44px; height: 3px; margin-top: 6px; border-radius: 2px; background: var(--marca); }
h3 { margin: 20px 0 6px; font-size: 15px; }
h3:first-of-type { margin-top: 0; }
p { margin: 0 0 12px; }
section > :last-child { margin-bottom: 0; }
.vazio, .descricao { color: var(--fraco); }
.selo { display: inline-block; padding: 1px 10px; border: 1px solid; border-radius: 999px; font-size: 13px; }
.selo-ativo { color: #22d3ee; border-color: #22d3ee66; background: #22d3ee1a; }
.selo-ok { color: #34d399; border-color: #34d39966; background: #34d3991a; }
.selo-erro { color: #f87171; border-color: #f8717166; background: #f871711a; }
.selo-neutro { color: #94a3b8; border-color: var(--linha); background: #94a3b81a; }
.erro { padding: 10px 14px; border: 1px solid #f8717180; border-radius: 8px; background: #f871711a; white-space: pre-wrap; overflow-wrap: anywhere; }
dl { display: grid; grid-template-columns: repeat(auto-fit, minmax(240px, 1fr)); gap: 14px 24px; margin: 0 0 16px; }
dt { color: var(--fraco); font-size: 11px; letter-spacing: 0.08em; text-transform: uppercase; }
dd { margin: 2px 0 0; overflow-wrap: anywhere; }
.metricas { display: grid; grid-template-columns: repeat(auto-fill, minmax(200px, 1fr)); gap: 12px; }
.metrica { padding: 12px 14px; border: 1px solid var(--linha); border-radius: 8px; overflow-wrap: anywhere; }
.metrica strong { display: block; font-size: 22px; line-height: 1.3; }
.metrica .nome { color: var(--fraco); font-size: 13px; }
.metrica .descricao { margin: 4px 0 0; font-size: 13px; }
.tabela { overflow-x: auto; margin: 0 0 12px; border: 1px solid var(--linha); border-radius: 8px; }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums; }
th { padding: 8px 12px; color: var(--fraco); font-size: 11px; letter-spacing: 0.06em; text-align: left; }
td { padding: 7px 12px; border-top: 1px solid var(--linha); vertical-align: top; overflow-wrap: break-word; }
.numero { text-align: right; }
td.numero { white-space: nowrap; }
.parametro, pre, .caminho { font-family: ui-monospace, "JetBrains Mono", Menlo, Consolas, monospace; }
.parametro { color: #22d3ee; }
.parametro + td { overflow-wrap: anywhere; }
pre { max-height: 620px; margin: 0 0 12px; padding: 14px; overflow: auto; border-radius: 8px; background: #050810; font-size: 13px; white-space: pre-wrap; overflow-wrap: anywhere; }
.console { color: #cffafe; }
figure { margin: 0 0 20px; }
figure img { display: block; max-width: 100%; border-radius: 8px; background: #fff; }
figcaption { margin-top: 8px; color: var(--fraco); }
iframe { display: block; width: 100%; min-height: 320px; margin: 0 0 12px; border: 0; border-radius: 8px; background: #fff; }
ul { margin: 0; padding: 0; list-style: none; }
li { padding: 8px 0; border-top: 1px solid var(--linha); overflow-wrap: anywhere; }
li:first-child { padding-top: 0; border-top: 0; }
li:last-child { padding-bottom: 0; }
.caminho { display: block; color: var(--fraco); font-size: 12px; word-break: break-all; }
summary { cursor: pointer; font-weight: 600; }
summary + pre { margin-top: 14px; }
footer { padding-top: 8px; padding-bottom: 40px; }
footer p { margin: 0; color: var(--fraco); font-size: 13px; }
footer .autoria { display: inline-block; font-weight: 600; }

@media print {
  :root { color-scheme: light; --linha: #cbd5e1; --fraco: #475569; }
  * { -webkit-print-color-adjust: exact; print-color-adjust: exact; }
  body { background: #fff; color: #0f172a; font-size: 12px; }
  header, main, footer { max-width: none; padding: 0; }
  /* Filled letters leave a coloured line around themselves on paper. */
  .marca span, .autoria { background: none; color: #7c3aed; }
  section { background: #fff; }
  section, h2, figure, .metrica, tr, li { break-inside: avoid; }
  h2, h3 { break-after: avoid; }
  pre, .console { max-height: none; overflow: visible; background: #f8fafc; color: #0f172a; }
  .parametro, .selo-ativo { color: #0e7490; }
  .selo-ok { color: #047857; }
  .selo-erro { color: #b91c1c; }
  .selo-neutro { color: #475569; }
  .tabela { overflow: visible; }
  td, th { min-width: 4em; padding: 5px 7px; font-size: 10px; overflow-wrap: anywhere; }
}
`
