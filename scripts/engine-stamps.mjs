/** Patches of the engine's worker for stamps, shapes and lines that were stored without a drawing, which would be invisible. */

import { find, pattern } from './engine-patterns.mjs';

/** As other programs do, it writes the stamp's name into a frame. */
export function withNamedStamps(worker) {
  const [start, , , params] = find(
    worker,
    pattern('class StampAnnotation extends ID{#ID=null;constructor(ID){super(ID);'),
  );
  return worker.replace(
    start,
    () => `${start}
    const { dict, xref } = ${params};
    const [left, bottom, right, top] = this.rectangle;
    const label = (!dict.has('AP') && dict.get('Name')?.name?.replace(/[^A-Za-z]/g, '').replace(/(?!^)(?=[A-Z])/g, ' ').toUpperCase()) || '';
    if (label && right > left && top > bottom) {
      const size = Math.min(0.5 * (top - bottom), (1.2 * (right - left)) / label.length);
      const color = this.color ? Array.from(this.color, (value) => value / 255) : [0.7, 0.1, 0.1];
      const x = (left + right) / 2 - 0.35 * size * label.length;
      this._setDefaultAppearance({
        xref,
        extra: '2 w',
        strokeColor: color,
        fillColor: color,
        pointsCallback: (buffer) => {
          buffer.push(\`\${left + 1} \${bottom + 1} \${right - left - 2} \${top - bottom - 2} re S\`);
          buffer.push(\`BT /F1 \${size} Tf \${x} \${(top + bottom) / 2 - 0.36 * size} Td (\${label}) Tj ET\`);
          return this.rectangle;
        },
      });
      const Dictionary = this.appearance.dict.constructor;
      const [fonts, font] = [new Dictionary(xref), new Dictionary(xref)];
      const entries = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica-Bold' };
      for (const [key, value] of Object.entries(entries)) font.setIfName(key, value);
      fonts.set('F1', font);
      this.appearance.dict.get('Resources').set('Font', fonts);
    }`,
  );
}

/** A rectangle or ellipse that says nothing about its line has one of a point. */
export function withShapeLines(worker) {
  const [, annotation] = find(worker, pattern('else if(ID.has("Border")){'));
  const [unsaid] = find(worker, pattern('else{this.borderStyle.setWidth(0);'));
  const isShape = `['Square','Circle'].includes(${annotation}.get('Subtype')?.name)`;
  return worker.replace(unsaid, () => `else{${isShape}||this.borderStyle.setWidth(0);`);
}

/** A polygon's last side leads back to its first corner. */
export function withClosedPolygons(worker) {
  const [end, , buffer, operator] = find(worker, pattern('===ID?"m":"l"}`);ID.push(ID);'));
  return worker.replace(end, () =>
    end.replace(
      `${buffer}.push(${operator});`,
      () => `if (this.data.subtype === 'Polygon') ${buffer}.push('h');${buffer}.push(${operator});`,
    ),
  );
}

/** Arrowheads and the other ends of a line, drawn along an axis that points out of the line. */
const LINE_ENDS = `
function lineEnds([x1, y1, x2, y2], endings, width, isFilled) {
  const length = Math.hypot(x2 - x1, y2 - y1);
  const size = Math.min(6 * width, length / 2);
  const half = size / 2;
  const round = 0.5523 * half;
  const close = isFilled ? 'b' : 's';
  const shapes = {
    OpenArrow: [-size, half, 'm 0 0 l', -size, -half, 'l S'],
    ClosedArrow: [-size, half, 'm 0 0 l', -size, -half, 'l', close],
    ROpenArrow: [size, half, 'm 0 0 l', size, -half, 'l S'],
    RClosedArrow: [size, half, 'm 0 0 l', size, -half, 'l', close],
    Butt: [0, half, 'm', 0, -half, 'l S'],
    Slash: [half / 2, half, 'm', -half / 2, -half, 'l S'],
    Square: [-half, -half, size, size, 're', close],
    Diamond: [-half, 0, 'm', 0, half, 'l', half, 0, 'l', 0, -half, 'l', close],
    Circle: [
      half, 0, 'm', half, round, round, half, 0, half, 'c', -round, half, -half, round, -half, 0, 'c',
      -half, -round, -round, -half, 0, -half, 'c', round, -half, half, -round, half, 0, 'c', close,
    ],
  };
  const [along, up] = [(x2 - x1) / length, (y2 - y1) / length];
  return endings.flatMap((name, index) => {
    const [cos, sin, x, y] = index ? [along, up, x2, y2] : [-along, -up, x1, y1];
    return length > 0 && shapes[name] ? ['q', cos, sin, -sin, cos, x, y, 'cm', ...shapes[name], 'Q'] : [];
  }).map((part) => (typeof part === 'number' ? part.toFixed(4) : part));
}`;

export function withLineEnds(worker) {
  const body = worker.slice(worker.indexOf('class LineAnnotation'));
  const [, , fill] = find(body, pattern('strokeColor:ID,fillColor:ID,'));
  const [, width] = find(body, /extra:`\$\{([\w$]+)\} w`/);
  const [drawn, buffer, line] = find(body, /([\w$]+)\.push\(`\$\{([\w$]+)\[0\]\} [^;]*"S"\);/);
  const ends = `${buffer}.push(...lineEnds(${line}, this.lineEndings, ${width}, ${fill}));`;
  return worker.slice(0, -body.length) + body.replace(drawn, () => drawn + ends) + LINE_ENDS;
}

/** Draws them as `annotations/appearances/clouds.ts` does. Call it after the polygons are closed. */
export function withClouds(worker) {
  const [before, square, polygon] = worker.split(/(?=class (?:Square|Polyline)Annotation)/);
  const prepared = (body) => {
    const [start, dict] = find(body, pattern('const{dict:ID,xref:ID}=ID;'));
    return body.replace(start, () => `${start}const cloud=cloudPath(${dict},this);`);
  };
  const [rectangle] = find(square, /[\w$]+\.push\(`(?:\$\{[\w$]+\} ){4}re`\)/);
  const [sides, list] = find(polygon, /for\([^()]+\)([\w$]+)\.push\(`/);
  const clouds = `
function cloudPath(dict, { rectangle, borderStyle }) {
  const effect = dict.get('BE');
  if (effect?.get?.('S')?.name !== 'C') return;
  const arc = 9 * Math.min(Math.max(effect.get('I') ?? 1, 0.5), 4);
  const margin = (side) => Math.max(dict.getArray('RD')?.[side] || 0, (borderStyle.width + arc) / 2);
  const [left, bottom, right, top] = rectangle;
  const [x1, y1, x2, y2] = [left + margin(0), bottom + margin(1), right - margin(2), top - margin(3)];
  const corners = dict.getArray('Vertices') || [x1, y1, x2, y1, x2, y2, x1, y2];
  if (!(corners.length > 2)) return;
  const sides = [];
  for (let at = 0; at < corners.length; at += 2)
    sides.push([0, 1, 2, 3].map((part) => corners[(at + part) % corners.length]));
  const out = sides.reduce((sum, [x1, y1, x2, y2]) => sum + x1 * y2 - x2 * y1, 0) > 0 ? 0.66 : -0.66;
  const path = [corners[0], corners[1], 'm'];
  for (const [x1, y1, x2, y2] of sides) {
    const count = Math.min(5000, Math.round(Math.hypot(x2 - x1, y2 - y1) / arc) || 1);
    const [dx, dy] = [(x2 - x1) / count, (y2 - y1) / count];
    for (let at = 0; at < count; at++) {
      const [x, y] = [x1 + at * dx, y1 + at * dy];
      path.push(x + dy * out, y - dx * out, x + dx + dy * out, y + dy - dx * out, x + dx, y + dy, 'c');
    }
  }
  return path.map((part) => (part.toFixed ? part.toFixed(3) : part)).join(' ');
}`;
  return [
    before,
    prepared(square).replace(rectangle, () => rectangle.replace('(', '(cloud||')),
    prepared(polygon).replace(sides, () => `if(cloud)${list}.push(cloud);else ${sides}`),
    clouds,
  ].join('');
}
