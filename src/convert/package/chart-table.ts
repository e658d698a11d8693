/** What a chart shows, as a table: its numbers would be lost otherwise, since bars and lines aren't drawn. */

import type { FlowCell } from '../flow-document.ts';
import { joinRunText, joinWith } from '../flow-runs.ts';
import { numberText } from '../sheets/read-xlsx.ts';
import { drawnParagraphs } from './diagram-texts.ts';
import { allBelow, attribute, below, child, type OfficePackage, textOf, type XmlName } from './office-package.ts';

export interface ChartTable {
  /** "" when the chart has none. */
  title: string;
  /** The first row names the series, the first column what they are measured at. */
  rows: FlowCell[][];
}

/** Curves may have any number of points; nobody reads more of them. */
const MOST_POINTS = 200;

/** The values kept beside a reference to the spreadsheet behind the chart, by their place. */
function pointsOf(series: Element, ...names: XmlName[]): string[] {
  const source = names.map((name) => child(series, name)).find((one) => one);
  const code = textOf(below(source, 'c:formatCode')) ?? '';
  const isNumeric = !!below(source, 'c:numCache') || !!below(source, 'c:numLit');
  const texts: string[] = [];
  for (const point of allBelow(source, 'c:pt')) {
    const at = Number(point.getAttribute('idx'));
    const value = textOf(child(point, 'c:v')) ?? '';
    if (!(at >= 0 && at < MOST_POINTS)) continue;
    const format = { id: 0, code: /general/i.test(code) ? '' : code };
    texts[at] = isNumeric && Number.isFinite(Number(value)) ? numberText(Number(value), format, 0) : value;
  }
  return Array.from(texts, (text) => text ?? '');
}

/** Undefined where there is no chart in `frame`, or none with numbers. */
export function chartTable(
  opened: OfficePackage,
  relationships: ReturnType<OfficePackage['relationships']>,
  frame: Element,
): ChartTable | undefined {
  const id = attribute(below(frame, 'c:chart'), 'r:id');
  const chart = below(
    id === undefined ? undefined : opened.needed(relationships.get(id)?.target, 'Diagramm'),
    'c:chart',
  );
  const series = allBelow(chart, 'c:ser').map((one) => ({
    name: textOf(below(child(one, 'c:tx'), 'c:v')) ?? '',
    places: pointsOf(one, 'c:cat', 'c:xVal'),
    values: pointsOf(one, 'c:val', 'c:yVal'),
  }));
  const length = series.reduce((most, { values }) => Math.max(most, values.length), 0);
  if (length === 0) return undefined;
  const places = series.reduce((most, one) => (one.places.length > most.length ? one.places : most), [] as string[]);
  const cell = (text: string, rest: Partial<FlowCell> = {}): FlowCell => ({ runs: text ? [{ text }] : [], ...rest });
  const heading = child(chart, 'c:title');
  return {
    title: joinRunText(joinWith(' ', heading ? drawnParagraphs(heading) : [])),
    rows: [
      [cell('', { header: true }), ...series.map(({ name }) => cell(name, { header: true }))],
      ...Array.from({ length }, (_, at) => [
        cell(places[at] ?? String(at + 1)),
        ...series.map(({ values }) => cell(values[at] ?? '', { align: 'right' })),
      ]),
    ],
  };
}

/** The rows of a chart on a slide, where its title has no other place than a row of its own. */
export function rowsWithTitle(title: string | undefined, rows: readonly FlowCell[][]): FlowCell[][] {
  return title ? [[{ runs: [{ text: title }], header: true, span: rows[0]?.length ?? 1 }], ...rows] : [...rows];
}
