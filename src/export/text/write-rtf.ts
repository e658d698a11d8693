/** The reading text as Rich Text. */

import { type FlowTextBlock, type FlowTextDocument, HEADING_SIZES } from './flow-text.ts';

/** Other characters than ASCII go as signed 16-bit numbers, one per UTF-16 unit. */
function escapeRtf(text: string): string {
  return text.replace(/[\\{}]/g, '\\$&').replace(/[\x80-\uffff]/g, (unit) => `\\u${(unit.charCodeAt(0) << 16) >> 16}?`);
}

function formatOf({ kind, level = 1 }: FlowTextBlock): string {
  if (kind === 'heading') return `\\sb360\\sa120\\b\\fs${2 * HEADING_SIZES[level - 1]}`;
  return kind === 'item' ? '\\li360\\fi-360\\sa80' : '\\sa180';
}

export function writeRtf({ title, pages }: FlowTextDocument): string {
  return [
    '{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl{\\f0\\fswiss Arial;}}\\f0\\fs22',
    `{\\info{\\title ${escapeRtf(title)}}}`,
    ...pages.flat().map((block) => `{\\pard${formatOf(block)} ${escapeRtf(block.text)}\\par}`),
    '}\n',
  ].join('\n');
}
