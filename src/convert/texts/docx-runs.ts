/** The text of a Word paragraph: its runs with their look, links, fields, notes, symbols and formulas. */

import type { FlowBlock, FlowRun } from '../flow-document.ts';
import { capitals, LINE_BREAK, OFFSETS, shifted } from '../flow-runs.ts';
import { formulaText } from '../package/formula-text.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  children,
  isIn,
  isNamed,
  type OfficePackage,
} from '../package/office-package.ts';
import { symbolSign, withTypedSigns } from '../package/symbol-fonts.ts';
import { webLink } from '../web-link.ts';
import { type DocxStyles, isOn, readLook, readTabStops, type TextLook } from './docx-styles.ts';
import { type TabbedRun, withFillLines } from './fill-lines.ts';
import { endsPage, PAGE_END } from './page-ends.ts';
import { resultlessText } from './resultless-field.ts';

export interface RunContext {
  styles: DocxStyles;
  relationships: ReturnType<OfficePackage['relationships']>;
  /** The mark that stands for a foot- or endnote: a number, unless the writer chose an `own` one. */
  noteMark(kind: 'footnote' | 'endnote', id: string, own?: string): string;
  /** What a section writes below its text, because its notes are counted by themselves. */
  sectionNotes?(section: Element): FlowBlock[];
  /** Whether nothing lies behind a run that white text would stand out from. Missing where nobody looked. */
  isOnPaper?(run: Element): boolean;
  /** What a field says about its page is of no use where the pages are others. */
  withoutPageNumbers?: boolean;
}

/** Fields may span several runs: begin, code, separator, result, end. */
interface Field {
  code: string;
  result: boolean;
}

function symbol(element: Element): string {
  const code = Number.parseInt(attribute(element, 'w:char') ?? '', 16);
  const sign = symbolSign(code, attribute(element, 'w:font') ?? '');
  // Private codes mean something only in their own font.
  return sign ?? (code >= 0x20 && code < 0xe000 ? String.fromCodePoint(code) : '');
}

/** Numbers of pages, and the heading that each page repeats at its top. */
const PAGE_FIELD = /^\s*(PAGE|NUMPAGES|SECTIONPAGES|PAGEREF|STYLEREF)\b/i;
/** They only keep a text for other fields, which show it. */
const SILENT_FIELD = /^\s*(?:SET|ASK)\s/i;

/** Elements whose content counts as if it stood there directly. */
const WRAPPERS = new Set(['ins', 'moveTo', 'smartTag', 'customXml', 'dir', 'bdo']);

/** Tick boxes and choices of older forms have no result in the text. */
function formFieldText(element: Element): string {
  const box = below(element, 'w:checkBox');
  if (box) return isOn(child(box, 'w:checked') ?? child(box, 'w:default')) ? '☒' : '☐';
  const list = below(element, 'w:ddList');
  const chosen = Number(attribute(child(list, 'w:result') ?? child(list, 'w:default'), 'w:val') ?? 0);
  return attribute(children(list, 'w:listEntry')[chosen], 'w:val') ?? '';
}

/** Above the line, as in 10². Other programs write such text as smaller letters at another height. */
function offsetOf(properties: Element | undefined): number {
  const named = OFFSETS[attribute(child(properties, 'w:vertAlign'), 'w:val') ?? ''];
  if (named || !child(properties, 'w:sz')) return named ?? 0;
  return Number(attribute(child(properties, 'w:position'), 'w:val') ?? 0);
}

/** `base` is the look that the paragraph's style gives its text. */
export function readRuns(parent: Element, context: RunContext, base: TextLook = {}): FlowRun[] {
  const runs: TabbedRun[] = [];
  const fields: Field[] = [];

  const fieldLink = () => {
    for (const { code, result } of fields) {
      const link = result && webLink(/^\s*HYPERLINK\s+"([^"]*)"/i.exec(code)?.[1]);
      if (link) return link;
    }
    return undefined;
  };

  const readRun = (run: Element, link: string | undefined) => {
    const properties = child(run, 'w:rPr');
    const styleId = attribute(child(properties, 'w:rStyle'), 'w:val');
    const look = { ...base, ...(styleId && context.styles.character(styleId)), ...readLook(properties) };
    const unseen = !!look.white && !look.hidden && !!context.isOnPaper?.(run);
    const offset = offsetOf(properties);
    const add = (source: string, isTab = false) => {
      const text = shifted(look.capitals ? capitals(source) : source, offset);
      // A field may stand in the code of another one, such as the name that a condition looks at.
      if (!text || look.hidden || fields.some(({ result }) => !result)) return;
      if (fields.some(({ code }) => SILENT_FIELD.test(code))) return;
      if (context.withoutPageNumbers && fields.some(({ code }) => PAGE_FIELD.test(code))) return;
      const address = link ?? fieldLink();
      runs.push({
        text,
        ...(look.bold && { bold: true }),
        ...(look.italic && { italic: true }),
        ...(look.underline && !address && { underline: true }),
        ...(look.strike && { strike: true }),
        ...(unseen && { unseen }),
        ...(address && { link: address }),
        ...(isTab && { isTab }),
      });
    };
    const readContent = (element: Element) => {
      if (isNamed(element, 'mc:AlternateContent')) {
        for (const text of children(child(element, 'mc:Fallback'), 'w:t')) add(text.textContent ?? '');
      }
      if (!isIn(element, 'w')) return;
      switch (element.localName) {
        case 't':
          return add(withTypedSigns(element.textContent ?? '', look.font ?? ''));
        case 'tab':
        case 'ptab':
          return add(' ', true);
        case 'br':
        case 'cr':
          return add(endsPage(element) ? PAGE_END : LINE_BREAK);
        case 'noBreakHyphen':
          return add('-');
        case 'sym':
          return add(symbol(element));
        case 'footnoteReference':
        case 'endnoteReference': {
          const kind = element.localName === 'endnoteReference' ? 'endnote' : 'footnote';
          const id = attribute(element, 'w:id') ?? '';
          if (!/^(1|true|on)$/.test(attribute(element, 'w:customMarkFollows') ?? '')) {
            return add(context.noteMark(kind, id));
          }
          // The mark is the rest of the run.
          context.noteMark(kind, id, run.textContent || '*');
          return;
        }
        case 'ruby':
          for (const inner of allBelow(child(element, 'w:rubyBase'), 'w:t')) add(inner.textContent ?? '');
          return;
        case 'instrText':
          if (fields.length > 0) fields.at(-1)!.code += element.textContent ?? '';
          return;
        case 'fldChar': {
          const type = attribute(element, 'w:fldCharType');
          if (type === 'begin') {
            add(formFieldText(element));
            fields.push({ code: '', result: false });
          } else if (type === 'separate' && fields.length > 0) fields.at(-1)!.result = true;
          else if (type === 'end') {
            const field = fields.pop();
            if (field && !field.result) add(resultlessText(field.code));
          }
        }
      }
    };
    for (const element of run.children) readContent(element);
  };

  const walk = (element: Element, link: string | undefined) => {
    for (const inner of element.children) {
      if (isNamed(inner, 'm:oMath') || isNamed(inner, 'm:oMathPara')) {
        runs.push({ text: formulaText(inner) });
      } else if (isNamed(inner, 'mc:AlternateContent')) walk(inner.firstElementChild ?? inner, link);
      else if (!isIn(inner, 'w')) continue;
      else if (inner.localName === 'r') readRun(inner, link);
      else if (inner.localName === 'hyperlink') {
        const target = context.relationships.get(attribute(inner, 'r:id') ?? '')?.target;
        walk(inner, webLink(target) ?? link);
      } else if (inner.localName === 'sdt') walk(child(inner, 'w:sdtContent') ?? inner, link);
      else if (inner.localName === 'fldSimple') {
        if (!context.withoutPageNumbers || !PAGE_FIELD.test(attribute(inner, 'w:instr') ?? '')) walk(inner, link);
      } else if (WRAPPERS.has(inner.localName)) walk(inner, link);
    }
  };
  walk(parent, undefined);
  const properties = child(parent, 'w:pPr');
  const styleId = attribute(child(properties, 'w:pStyle'), 'w:val') ?? '';
  return withFillLines(runs, parent, readTabStops(properties) ?? context.styles.paragraph(styleId).tabStops);
}
