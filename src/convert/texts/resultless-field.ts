/** What Word shows for fields that keep no result beside their code: formulas, signs, and places to fill in. */

import { symbolSign } from '../package/symbol-fonts.ts';
import { equationText } from './equation-field.ts';

/** "[Hier klicken]" in `MACROBUTTON NoMacro [Hier klicken]`. */
const BUTTON = /^\s*(?:MACRO|GOTO)BUTTON\s+\S+\s+(.*)$/is;
/** `SYMBOL 252 \f "Wingdings"` */
const SYMBOL = /^\s*SYMBOL\s+(\d+|0x[\da-f]+)(?:.*\\f\s+"?([^"\\]+))?/is;

/** "" for other fields, which show nothing then. */
export function resultlessText(code: string): string {
  const button = BUTTON.exec(code);
  if (button) return button[1].trim();
  const symbol = SYMBOL.exec(code);
  if (!symbol) return equationText(code);
  const place = Number(symbol[1]);
  return (
    symbolSign(place, symbol[2]?.trim() ?? '') ?? (place >= 0x20 && place < 0xd800 ? String.fromCodePoint(place) : '')
  );
}
