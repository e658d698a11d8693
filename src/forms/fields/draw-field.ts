/**
 * Draws fields anew in the program's typeface, numbers in their format. Unlike the library's drawing it leaves the
 * field's own font settings alone: whoever types into it later needs a whole font, and an automatic size stays automatic.
 */

import {
  beginMarkedContent,
  clip,
  componentsToColor,
  degrees,
  drawCheckMark,
  drawEllipse,
  drawRectangle,
  drawText,
  endMarkedContent,
  endPath,
  grayscale,
  PDFBool,
  PDFDict,
  type PDFDocument,
  type PDFFont,
  type PDFName,
  type PDFOperator,
  PDFStream,
  popGraphicsState,
  pushGraphicsState,
  rectangle,
  rgb,
  TextAlignment,
} from '@cantoo/pdf-lib';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { colorArrayToRgb, type Rgb } from '../../pdf/geometry/colors.ts';
import { deleteEntries, dictAt, entryAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { typeFor } from '../../pdf/typesetting/mixed-text.ts';
import { parseNumberFormat, shownResult, shownValue } from '../rules/numbers.ts';
import { parseCalculateScript } from '../rules/rule-scripts.ts';
import { readActionScript } from './field-scripts.ts';
import { borderWidthOf, defaultAppearance, fontSizeOf, textColorOf, widgetColor, widgetRect } from './field-style.ts';
import { chosenValues, fieldOptions, fieldValueText, onNameOf, stateNameOf, tickedStateOf } from './field-value.ts';
import { acroFormOf, type FormField, hasFlag, inherited, inheritedNumber, isTick } from './form-fields.ts';
import { LARGEST_AUTOMATIC_SIZE, layOutLetters, layOutLine, layOutParagraph, type TextLayout } from './text-layout.ts';

const CHOSEN_ENTRY = rgb(0.6, 0.76, 0.85);
const UPRIGHT = { rotate: degrees(0), xSkew: degrees(0), ySkew: degrees(0) };
const TURNS = [
  [1, 0, 0, 1, 0, 0],
  [0, 1, -1, 0, 0, 0],
  [-1, 0, 0, -1, 0, 0],
  [0, -1, 1, 0, 0, 0],
];

const BLACK: Rgb = [0, 0, 0];

const toColor = (parts: number[]) => componentsToColor(parts.map((part) => Math.min(1, Math.max(0, part))));

/** Sizes are those of the widget as it is read, also on a turned page. */
function lookOf(doc: PDFDocument, widget: PDFDict) {
  const [x1, y1, x2, y2] = widgetRect(widget);
  const turns = Math.round((numberAt(dictAt(widget, 'MK'), 'R') ?? 0) / 90) & 3;
  const [width, height] = turns % 2 ? [y2 - y1, x2 - x1] : [x2 - x1, y2 - y1];
  const appearance = defaultAppearance(doc, widget);
  const borderColor = borderWidthOf(widget) > 0 ? toColor(widgetColor(widget, 'BC')) : undefined;
  return {
    width,
    height,
    matrix: TURNS[turns],
    paint: {
      color: toColor(widgetColor(widget, 'BG')),
      borderColor,
      borderWidth: borderColor ? borderWidthOf(widget) : 0,
    },
    ink: toColor(textColorOf(appearance)) ?? grayscale(0),
    /** Of the inks for printing, pictures of letters take the black alone. */
    plainInk: colorArrayToRgb(textColorOf(appearance)) ?? BLACK,
    fontSize: fontSizeOf(appearance),
  };
}

type Look = ReturnType<typeof lookOf>;

function appearanceStream(doc: PDFDocument, look: Look, operators: PDFOperator[], Resources = {}) {
  const BBox = [0, 0, look.width, look.height];
  return doc.context.register(doc.context.formXObject(operators, { BBox, Matrix: look.matrix, Resources }));
}

function frame({ width, height, paint }: Look, isRound = false): PDFOperator[] {
  if (!paint.color && !paint.borderColor) return [];
  const line = paint.borderWidth;
  if (!isRound) {
    return drawRectangle({
      ...paint,
      ...UPRIGHT,
      x: line / 2,
      y: line / 2,
      width: width - line,
      height: height - line,
    });
  }
  const radius = (Math.min(width, height) - line) / 2;
  return drawEllipse({ ...paint, x: width / 2, y: height / 2, xScale: radius, yScale: radius });
}

function drawTick(doc: PDFDocument, widget: PDFDict, isRound: boolean, state: PDFName): void {
  const look = lookOf(doc, widget);
  const middle = { x: look.width / 2, y: look.height / 2, color: look.ink };
  const size = Math.min(look.width, look.height) / 2;
  const mark = isRound
    ? drawEllipse({ ...middle, xScale: size / 2, yScale: size / 2, borderColor: undefined, borderWidth: 0 })
    : drawCheckMark({ ...middle, size, thickness: 1.5 });
  const states = doc.context.obj({ Off: appearanceStream(doc, look, frame(look, isRound)) });
  states.set(state, appearanceStream(doc, look, [...frame(look, isRound), ...mark]));
  widget.set(pdfName('AP'), doc.context.obj({ N: states }));
}

const captionOf = (widget: PDFDict) => decodePdfText(entryAt(dictAt(widget, 'MK'), 'CA'));

/** A list box shows all its entries, one on each line. */
function shownText(doc: PDFDocument, field: FormField, widget: PDFDict): string {
  if (field.type === 'button') return captionOf(widget);
  if (field.type === 'list')
    return fieldOptions(field)
      .map(({ text }) => text)
      .join('\n');
  const value = fieldValueText(doc, field);
  if (field.type === 'combo') return fieldOptions(field).find((option) => option.value === value)?.text ?? value;
  if (hasFlag(field.dict, 'password')) return '*'.repeat(value.length);
  const format = parseNumberFormat(readActionScript(doc, field.dict, 'F'));
  const isResult = !format && parseCalculateScript(readActionScript(doc, field.dict, 'C')).calculation !== undefined;
  return isResult ? shownResult(value) : shownValue(value, format);
}

/** Where a list begins to show its entries: the chosen one is among the `rows` that have room. */
function firstRow(doc: PDFDocument, field: FormField, rows: number): number {
  const chosen = chosenValues(doc, field);
  const first = fieldOptions(field).findIndex(({ value }) => chosen.includes(value));
  return first < rows ? 0 : first - Math.max(0, rows - 1);
}

function layOut(
  doc: PDFDocument,
  field: FormField,
  widget: PDFDict,
  look: Look,
  text: string,
  font: PDFFont,
): TextLayout {
  const inset = look.paint.borderWidth + 1;
  const bounds = { x: inset, y: inset, width: look.width - 2 * inset, height: look.height - 2 * inset };
  const quadding = inheritedNumber(widget, 'Q') ?? numberAt(acroFormOf(doc), 'Q');
  const alignment =
    field.type === 'button' || quadding === 1
      ? TextAlignment.Center
      : quadding === 2
        ? TextAlignment.Right
        : TextAlignment.Left;
  const place = { font, bounds, alignment, fontSize: look.fontSize };

  if (field.type === 'list') {
    const fontSize = look.fontSize || LARGEST_AUTOMATIC_SIZE;
    const height = fontSize * 1.2;
    const top = bounds.y + bounds.height + firstRow(doc, field, Math.floor(bounds.height / height)) * height;
    const lines = text.split('\n').flatMap((entry, index) => {
      const row = { ...bounds, y: top - (index + 1) * height, height };
      return layOutLine(entry, { ...place, fontSize, bounds: row }).lines;
    });
    return { lines, fontSize };
  }
  if (field.type === 'text' && hasFlag(field.dict, 'multiline')) return layOutParagraph(text, place);
  const cellCount = hasFlag(field.dict, 'comb') ? (inheritedNumber(field.dict, 'MaxLen') ?? 0) : 0;
  if (text.length > cellCount) return layOutLine(text, place);
  return layOutLetters(text, cellCount, { ...place, bounds: { ...bounds, x: 0, width: look.width } });
}

function chosenEntries(doc: PDFDocument, field: FormField, look: Look, { lines, fontSize }: TextLayout): PDFOperator[] {
  const chosen = chosenValues(doc, field);
  const paint = { ...UPRIGHT, color: CHOSEN_ENTRY, borderColor: undefined, borderWidth: 0 };
  return fieldOptions(field).flatMap(({ value }, index) =>
    chosen.includes(value)
      ? drawRectangle({ ...paint, x: 0, y: lines[index].y - fontSize / 4, width: look.width, height: fontSize * 1.2 })
      : [],
  );
}

/**
 * Text from Word may hold places where a word can be parted. Nobody sees them on the screen; a font draws them as gaps. And
 * an umlaut typed as a letter and its dots would take two places in a row of boxes.
 */
const plainLetters = (text: string) => text.replace(/[\u00ad\u200b\u2060\ufeff]/g, '').normalize('NFC');

/** False, with nothing changed, when some letters can't be drawn. */
async function drawWithText(
  doc: PDFDocument,
  field: FormField,
  widget: PDFDict,
  whole = shownText(doc, field, widget),
): Promise<boolean> {
  const text = plainLetters(whole);
  const look = lookOf(doc, widget);
  const font = text ? await embedAppFont(doc, field.type === 'button' ? 'semibold' : 'regular') : undefined;
  const content: PDFOperator[] = [];
  let resources = {};
  if (font) {
    const type = typeFor(doc, font, text);
    if (!type) return false;
    const layout = layOut(doc, field, widget, look, text, type.font);
    const line = look.paint.borderWidth;
    content.push(rectangle(line, line, look.width - 2 * line, look.height - 2 * line), clip(), endPath());
    if (field.type === 'list') content.push(...chosenEntries(doc, field, look, layout));
    const drawn = type.mixed
      ? type.mixed.draw(layout.lines, layout.fontSize, look.plainInk)
      : {
          operators: layout.lines.flatMap(({ encoded, x, y }) =>
            drawText(encoded, { ...UPRIGHT, x, y, font: 'Text', size: layout.fontSize, color: look.ink }),
          ),
          resources: { Font: { Text: font.ref } },
        };
    content.push(...drawn.operators);
    resources = drawn.resources;
  }
  const marked = [beginMarkedContent('Tx'), pushGraphicsState(), ...content, popGraphicsState(), endMarkedContent()];
  widget.set(
    pdfName('AP'),
    doc.context.obj({ N: appearanceStream(doc, look, [...frame(look), ...marked], resources) }),
  );
  return true;
}

/** Some forms name the state in which a box is ticked but leave its drawing to readers, and most of them draw nothing. */
export function lacksDrawing(field: FormField, widget: PDFDict): boolean {
  const drawing = entryAt(dictAt(widget, 'AP'), 'N');
  if (!isTick(field) || !(drawing instanceof PDFDict)) return !drawing;
  const on = onNameOf(widget);
  return !on || !(drawing.lookup(on) instanceof PDFStream);
}

/** TeX's options: their drawing is a lone sign, and readers put it into a frame of their own. */
export function lacksFrame(widget: PDFDict): boolean {
  const states = entryAt(dictAt(widget, 'AP'), 'N');
  const hasFrame = ['BC', 'BG'].some((key) => entryAt(dictAt(widget, 'MK'), key));
  return hasFrame && states instanceof PDFDict && !states.has(pdfName('Off'));
}

/**
 * For a box that nobody touched and that readers have framed until now: an empty one keeps its own mark. The lone sign of
 * a ticked one was never shown, and some of them look like a blot.
 */
export function keepFrame(doc: PDFDocument, { type }: FormField, widget: PDFDict): void {
  if (!lacksFrame(widget)) return;
  const on = onNameOf(widget);
  const isTicked = on && (entryAt(widget, 'AS') ?? inherited(widget, 'V')) === on;
  if (isTicked) {
    drawTick(doc, widget, type === 'radio', on);
    return;
  }
  const drawings = dictAt(widget, 'AP')!.clone();
  const states = dictAt(drawings, 'N')!.clone();
  const look = lookOf(doc, widget);
  states.set(pdfName('Off'), appearanceStream(doc, look, frame(look, type === 'radio')));
  drawings.set(pdfName('N'), states);
  widget.set(pdfName('AP'), drawings);
}

/** Whether a part of the field's text lies beyond its edge. */
export async function isCutOff(doc: PDFDocument, field: FormField): Promise<boolean> {
  const font = field.type === 'text' || field.type === 'combo' ? await embedAppFont(doc) : undefined;
  return field.widgets.some((widget) => {
    const text = font && plainLetters(shownText(doc, field, widget));
    const type = font && text ? typeFor(doc, font, text) : undefined;
    return Boolean(type && text && layOut(doc, field, widget, lookOf(doc, widget), text, type.font).isCut);
  });
}

/**
 * False when the field's text can't be drawn. Signatures and buttons with a picture stay as they are. `onState` is for
 * a box or an option that has no drawing yet to tell it from, `text` for a field that shows something else than its value.
 */
export async function drawWidget(
  doc: PDFDocument,
  field: FormField,
  widget: PDFDict,
  onState?: string,
  text?: string,
): Promise<boolean> {
  const { type } = field;
  if (type === 'checkbox' || type === 'radio') {
    const named = onState ?? tickedStateOf(widget) ?? (type === 'checkbox' ? 'Yes' : undefined);
    const state = (onState ? undefined : onNameOf(widget)) ?? (named ? pdfName(named) : undefined);
    if (state) drawTick(doc, widget, type === 'radio', state);
    return true;
  }
  // TeX's buttons have neither a caption nor a drawing, only a frame around words of the page.
  const isDrawn = !captionOf(widget) && entryAt(dictAt(widget, 'AP'), 'N');
  const isPicture = type === 'button' && (isDrawn || entryAt(dictAt(widget, 'MK'), 'I'));
  if (type === 'signature' || type === 'unknown' || isPicture) return true;
  return drawWithText(doc, field, widget, text);
}

/**
 * Boxes and options that readers draw have no state to tell them by, except the chosen one. Other options get their place
 * in the group, or the next free number where the chosen one is called so.
 */
export async function nameStates(doc: PDFDocument, field: FormField): Promise<void> {
  const { type, widgets } = field;
  const names = new Set(widgets.map(stateNameOf));
  for (const [index, widget] of widgets.entries()) {
    if (onNameOf(widget)) continue;
    const place = names.has(String(index)) ? index + widgets.length : index;
    await drawWidget(doc, field, widget, tickedStateOf(widget) ?? (type === 'radio' ? String(place) : undefined));
  }
}

/** `shown` is for those that show something else than their value. */
export async function drawFields(
  doc: PDFDocument,
  fields: readonly FormField[],
  shown?: ReadonlyMap<FormField, string>,
): Promise<void> {
  for (const field of fields) {
    await breathe();
    for (const widget of field.widgets) {
      if (await drawWidget(doc, field, widget, undefined, shown?.get(field))) continue;
      // The old look would show the old value. Without one, readers draw the field themselves, with fonts of their own.
      deleteEntries(widget, 'AP');
      acroFormOf(doc)?.set(pdfName('NeedAppearances'), PDFBool.True);
    }
  }
}
