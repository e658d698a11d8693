/** Takes text out of a page's content without moving anything that stands behind it. */

import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber, serializeOperand } from '../../pdf/content/content-write.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { spliceContent } from '../../pdf/content/page-content.ts';
import { shownOperand, type TextRun, walkShownCodes } from '../../pdf/content/text-runs.ts';
import { type RunPart, TextEditError } from './run-tools.ts';

const INVISIBLE_MODES = [3, 7];

/**
 * The order matters: `every` is true for an empty list, so without the first check a text with no
 * parts would be refused as a scan. One unmeasurable run refuses the whole edit, but invisible
 * runs do so only if no part is visible.
 */
export function assertTextEditable(parts: readonly RunPart[]): void {
  if (parts.length === 0) {
    throw new TextEditError(
      'Dieser Text lässt sich hier nicht bearbeiten. Er steckt in einem eingebetteten Objekt oder ist als Bild gespeichert.',
    );
  }
  if (parts.some(({ run }) => run.info?.measurable === false)) {
    throw new TextEditError('Dieser Text lässt sich hier nicht bearbeiten. Seine Schrift lässt sich nicht vermessen.');
  }
  if (parts.every(({ run }) => INVISIBLE_MODES.includes(run.renderMode))) {
    throw new TextEditError(
      'Das ist die unsichtbare Textebene eines Scans. Das sichtbare Schriftbild ist ein Bild und bleibt, wie es ist.',
    );
  }
}

/** The content with the parts' glyphs gone; a movement of the same length stands in their place. */
export function blankTextRuns(content: Uint8Array, ops: readonly ContentOp[], parts: readonly RunPart[]): Uint8Array {
  // Parts of one run share one operator, so they are gathered into a single edit; separate edits
  // would replace the same bytes twice.
  const byRun = new Map<TextRun, RunPart[]>();
  for (const part of parts) byRun.set(part.run, [...(byRun.get(part.run) ?? []), part]);
  const edits = [...byRun].map(([run, blanked]) => {
    const op = ops[run.index];
    return { start: op.start, end: op.end, text: lineStart(op) + showWithout(op, run, blanked) };
  });
  return spliceContent(content, edits);
}

/** What the quote operators do besides showing text. */
function lineStart({ operator, operands }: ContentOp): string {
  // The replacement is a TJ, which neither starts a new line nor sets spacing, so both are written
  // out here. Later text relies on them too.
  if (operator === "'") return 'T* ';
  if (operator !== '"') return '';
  const [word, character] = [0, 1].map((index) => formatPdfNumber(operandNumber(operands[index])));
  return `${word} Tw ${character} Tc T* `;
}

function showWithout(op: ContentOp, run: TextRun, blanked: readonly RunPart[]): string {
  const unit = run.fontSize * run.horizontalScale;
  // Without a size or scale there is no unit to divide by, and the glyphs take up no width.
  if (!unit) return '';
  const advances: number[] = [];
  const shown = shownOperand(op);
  walkShownCodes(shown, run, (_start, _width, advance) => advances.push(advance));

  const items: string[] = [];
  let shift = 0;
  const flush = () => {
    if (formatPdfNumber(shift) !== '0') items.push(formatPdfNumber(shift));
    shift = 0;
  };
  const step = run.info?.twoByte ? 2 : 1;
  let code = 0;
  for (const item of shownItems(shown)) {
    if (item.type === 'number') shift += item.value;
    if (item.type !== 'string') continue;
    let kept: number[] = [];
    // The pending movement goes out before the kept bytes, because it was gathered before them.
    const flushKept = () => {
      if (kept.length === 0) return;
      flush();
      items.push(serializeOperand({ type: 'string', bytes: Uint8Array.from(kept), hex: true }));
      kept = [];
    };
    // `code` runs on across all strings of the array, as the parts' `first` and `end` count codes
    // of the whole run.
    for (let i = 0; i < item.bytes.length; i += step, code++) {
      if (blanked.some(({ first, end }) => code >= first && code < end)) {
        flushKept();
        // TJ numbers move backwards, so a gap is negative. At size 12 and scale 1, a blanked B
        // with an advance of 6 gives -500; in [(AB) -50 (C)] the -50 joins it, leaving A, -550, C.
        shift -= (advances[code] * 1000) / unit;
      } else kept.push(...item.bytes.subarray(i, i + step));
    }
    flushKept();
  }
  // A movement at the end stays, since the next operator may continue from there.
  flush();
  return `[${items.join(' ')}] TJ`;
}

function shownItems(shown: ContentOperand | undefined): readonly ContentOperand[] {
  if (shown?.type === 'array') return shown.items;
  return shown ? [shown] : [];
}
