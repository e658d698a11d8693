/**
 * Patch of the engine's worker for text boxes that were stored without a drawing. It would show their bare text, without the
 * frame, the colour behind it and the line to what it is about. They look as `annotations/appearances/free-text.ts` draws them.
 */

import { find, pattern } from './engine-patterns.mjs';

export function withFramedTexts(worker) {
  // The searches start at this class, since calls such as `this._streams.push(this.appearance)`
  // may also stand in classes before it.
  const body = worker.slice(worker.indexOf('class FreeTextAnnotation'));
  const [, params] = find(body, pattern('this.setDefaultAppearance(ID);this._hasAppearance'));
  // The order around this statement matters. `styleText` comes first, so that a size in the style
  // text `DS` wins and a size of 0 still becomes 10. `frameText` comes after, because it divides
  // by the size. A colour "#ff8000" becomes [255, 128, 0]; without `DS` both stay as they were.
  const [start] = find(body, pattern('this.data.defaultAppearanceData.fontSize||=10;'));
  const [made, font] = find(body, pattern('ID=new FakeUnicodeFont(ID,"sans-serif");'));
  // The arguments after the text may vary, so this expression accepts whatever follows up to the
  // semicolon.
  const [drawn] = find(body, /this\.appearance=[\w$]+\.createAppearance\(this\._contents\.str,[^;]*;/);
  const [kept] = find(body, pattern('this._streams.push(this.appearance)'));
  // Take a box [100, 100, 300, 150] with a border of 1, no margins and size 10. The padding is 3,
  // so the text gets [103, 103, 297, 147]. Four lines need 4 * 1.35 * 10 = 54 but have 44, so the
  // lower edges of text and frame sink by 10, to 93 and 90. The annotation holds the same array as
  // `inner`, so it sinks too, before the engine sets the text. Rotated text isn't given more room.
  const framed = body
    .replace(
      start,
      () => `styleText(this.data, ${params}.dict.get('DS'));${start}
      const frame = frameText(this, ${params}.dict, ${params}.xref);`,
    )
    .replace(
      made,
      () => `${made}const [text, draw] = frame ? frame(${font}, this._contents.str) : [this._contents.str];`,
    )
    .replace(drawn, () => drawn.replace('this._contents.str', 'text'))
    .replace(kept, () => `${kept};if (draw) draw()`);
  // Narrows the annotation to its box while the engine sets the text, and draws the rest around it afterwards.
  const frames = `
function styleText({ defaultAppearanceData }, sheet) {
  const size = /(?:^|[;\\s])font(?:-size)?:[^;]*?([\\d.]+)pt/i.exec(sheet);
  const color = /(?:^|[;\\s])color:\\s*#([0-9a-f]{6})/i.exec(sheet);
  if (size) defaultAppearanceData.fontSize = +size[1];
  if (color) defaultAppearanceData.fontColor = [16, 8, 0].map((shift) => (parseInt(color[1], 16) >> shift) & 255);
}
function frameText(annotation, dict, xref) {
  const { data, rectangle, borderStyle, rotation } = annotation;
  const { width } = borderStyle;
  const line = dict.getArray('CL')?.length > 3 && dict.getArray('CL');
  const hasBox = data.color || width > 0;
  if (!hasBox && !line) return;
  const { fontSize } = data.defaultAppearanceData;
  const padding = hasBox ? width + 2 : 0;
  const margins = dict.getArray('RD') || [0, 0, 0, 0];
  const box = rectangle.map((side, index) => (index < 2 ? side + margins[index] : side - margins[index]));
  const inner = box.map((side, index) => (index < 2 ? side + padding : side - padding));
  annotation.rectangle = data.rect = inner;
  return (font, text) => {
    const context = font._createContext();
    const room = ((rotation % 180 ? inner[3] - inner[1] : inner[2] - inner[0]) * 1000) / fontSize;
    const lines = text.split(/\\r\\n?|\\n/).flatMap((whole) => {
      const rows = [''];
      for (const word of whole.split(/(?<= )/)) {
        const row = rows.at(-1) + word;
        if (rows.at(-1) && context.measureText(row.trimEnd()).width > room) rows.push(word);
        else rows[rows.length - 1] = row;
      }
      return rows;
    });
    const missing = rotation ? 0 : Math.max(0, lines.length * 1.35 * fontSize - inner[3] + inner[1]);
    inner[1] -= missing;
    box[1] -= missing;
    return [lines.join('\\n'), () => {
      const text = annotation.appearance;
      const whole = [rectangle[0], Math.min(rectangle[1], box[1]), rectangle[2], rectangle[3]];
      const look = dict.get('DA') || '';
      const pen = /([\\d.]+\\s+)+(RG|G|K)\\b/.exec(look) || /([\\d.]+\\s+)+(rg|g|k)\\b/.exec(look);
      const position = data.textPosition;
      // The engine's own one fits only a square.
      if (rotation)
        text.dict.set('Matrix', getRotationMatrix(rotation, inner[2] - inner[0], inner[3] - inner[1]));
      annotation.rectangle = whole;
      annotation._setDefaultAppearance({
        xref,
        extra: \`\${width || 1} w 1 j \${pen ? pen[0].toUpperCase() : ''}\`,
        fillColor: data.color && Array.from(data.color, (part) => part / 255),
        strokeAlpha: dict.get('CA'),
        fillAlpha: dict.get('CA'),
        pointsCallback: (buffer) => {
          if (line) {
            line.forEach((value, index) => buffer.push(value, index % 2 ? (index > 1 ? 'l' : 'm') : ''));
            buffer.push('S', ...lineEnds(line, [dict.get('LE')?.name], width || 1));
          }
          const [x, y, right, top] = box;
          const half = width / 2;
          if (hasBox) {
            buffer.push(x + half, y + half, right - x - width, top - y - width, 're');
            buffer.push(data.color ? (width > 0 ? 'B' : 'f') : 'S');
          }
          buffer.push('1 0 0 1', inner[0], inner[1], 'cm /Text Do');
          return whole;
        },
      });
      annotation.appearance.dict.get('Resources').get('XObject').set('Text', text);
      if (position) data.textPosition = [position[0] + inner[0] - whole[0], position[1] + inner[1] + missing - whole[1]];
    }];
  };
}`;
  // `frames` goes to the end of the module, where its function declarations can be called from the
  // class above. It is a template itself, so backslashes and the `${` meant for the worker are
  // escaped in it. `draw` must run after the engine has made its appearance: it puts that one as
  // `Text` into a new appearance that also holds frame and line. With neither box nor line,
  // `frameText` returns nothing, and the engine's drawing stays as it is.
  return worker.slice(0, -body.length) + framed + frames;
}
