import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import type { FontInfo } from '../../pdf/fonts/font-info.ts';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { runsText } from '../rich-text/rich-runs.ts';
import { lookOfLines } from './line-look.ts';

const font = { width: () => 500, encode: () => null, twoByte: false, italic: false };
const fonts: Record<string, unknown> = { Plain: { ...font, bold: false }, Bold: { ...font, bold: true } };

test('lines come as runs with the look of their pieces, and give their text again', () => {
  const content = encodeLatin1(
    'BT /Plain 10.8 Tf 0 700 Td (Wert) Tj 1 0 0 rg /Bold 10.8 Tf 24.3 0 Td (42) Tj 0 g /Plain 10.8 Tf -24.3 -14 Td [(ab) -9000 (cd)] TJ ET',
  );
  const ops = parseContentOps(content);
  const page = { content, ops, runs: interpretTextRuns(ops, (name) => fonts[name] as FontInfo) };
  const item = (str: string, x: number, y: number) => ({
    str,
    transform: [10.8, 0, 0, 10.8, x, y],
    width: str.length * 5.4,
    height: 10.8,
    fontName: 'f',
  });
  const items = [item('Wert', 0, 700), item('42', 24.3, 700), item('cd', 108, 686)];
  const lines = groupTextLines(items);
  const runs = lookOfLines(page, lines, items);
  expect(runsText(runs)).toBe(lines.map(({ text }) => text).join(' '));
  const plain = { bold: false, italic: false, size: 11, color: [0, 0, 0] };
  expect(runs).toEqual([
    { text: 'Wert ', ...plain },
    { text: '42', ...plain, bold: true, color: [1, 0, 0] },
    { text: ' ' },
    { text: 'cd', ...plain },
  ]);
});
