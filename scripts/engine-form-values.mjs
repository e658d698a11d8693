/**
 * Patches of the engine's worker for values that other programs store in ways of their own. TeX encodes the preset entry of
 * a list twice, and the engine would cut off its last letter. LibreOffice says "Yes" for a ticked box, whatever it has
 * called the state, and the engine would show the box empty. Programs that draw entries in the standard fonts leave out the
 * "ş" of "Ayşe", and the engine would show what is drawn. Scripts put entries of several lines into fields for one line,
 * where a browser would join the last word of each line to the first of the next.
 */

import { find, pattern } from './engine-patterns.mjs';

export function withForeignValues(worker) {
  const [reading, text] = find(worker, pattern('function stringToPDFString(ID,ID=!1){'));
  // Every letter has two bytes, of which the second, unless it was escaped, has got two itself.
  const readOnce = `if (${text}.startsWith('\\xfe\\xff\\xfe\\xff')) {
      const letters = ${text}.slice(4).replace(/([^])(?:\\0([^])|([^\\0]))/g, (_, high, plain, low) => high + (plain ?? low));
      ${text} = '\\xfe\\xff' + letters;
    }`;

  const [start, params, , , states] = find(worker, pattern('_processCheckBox(ID){const ID=ID.dict.get("AP");let ID='));
  const body = worker.slice(worker.indexOf(start));
  const [stored, shown] = find(body, pattern('"string"==typeof ID&&(this.data.fieldValue=ID);'));
  const findTick = `{
      const on = [...(${states}?.getKeys() ?? [])].filter((state) => state !== 'Off');
      const isForeign = ${shown} === 'Yes' && this._decodeFormValue(${params}.dict.get('V')) === 'Yes';
      if (isForeign && on.length === 1) this.data.fieldValue = on[0];
    }`;
  const [compared, drawn] = find(worker, pattern('if(ID===this.data.fieldValue)return;'));
  const showWhole = `{
      const letters = (text) => text.replace(/[^\\p{L}\\p{N}]/gu, '');
      const whole = String(this.data.fieldValue ?? '');
      const isShort = letters(${drawn}) !== letters(whole);
      if (isShort && letters(${drawn}) === letters(whole.replace(/[^\\0-ÿŒœŠšŸŽžƒ]/g, ''))) {
        this.data.textContent = whole.split('\\n');
        return;
      }
    }`;
  const [multiline] = find(worker, pattern('this.data.multiLine=this.hasFieldFlag(ID);'));
  const joinLines = `if (!this.data.multiLine) {
      this.data.fieldValue = this.data.fieldValue.split(/[\\r\\n]+/).filter(Boolean).join(' ');
    }`;
  const mended = body.replace(stored, () => stored + findTick);
  return (worker.slice(0, -body.length) + mended)
    .replace(reading, () => reading + readOnce)
    .replace(multiline, () => multiline + joinLines)
    .replace(compared, () => showWhole + compared);
}

/** Simple programs store an entry without drawing it. The page shows it all the same, and so must pictures of the page. */
export function withUndrawnEntries(worker) {
  const [rule] = find(worker, pattern('(!this._hasValueFromXFA||this.appearance)'));
  const [list] = find(worker, pattern('&&!this._needAppearances)return null;void 0===ID?ID=this.data.fieldValue'));
  return worker
    .replace(rule, '(!(this._hasValueFromXFA||this.data.fieldValue)||this.appearance)')
    .replace(list, () => list.replace('&&', () => '&&this.appearance&&'));
}

/**
 * The same for options and buttons. What an undrawn option calls its chosen state is only known while it is chosen; any
 * other gets its place in the group, without which the choice couldn't be saved.
 */
export function withUndrawnButtons(worker) {
  const [radio, params] = find(worker, pattern('_processRadioButton(ID){'));
  const body = worker.slice(worker.indexOf(radio));
  const [states, look, , , normal] = find(
    body,
    pattern('const ID=ID.dict.get("AP");if(!(ID instanceof Dict))return;const ID=ID.get("N");'),
  );
  const [named, state] = find(body, pattern('this._onStateName=ID;'));
  // The place may be what the chosen one is called.
  const nameState = `if (!${state}) {
      const current = this._decodeFormValue(${params}.dict.get('AS'));
      const group = ${params}.dict.get('Parent')?.get('Kids') ?? [];
      const place = Math.max(0, group.findIndex((kid) => String(kid) === String(this.ref)));
      const free = current && String(place) === this.data.fieldValue ? place + group.length : place;
      ${state} = current && current !== 'Off' ? current : String(free);
    }`;
  // Scripts often tick an option and leave the group without a choice, or choose one and leave it without a tick. Other
  // programs show what the option says.
  const showTick = `{
      const shown = this._decodeFormValue(${params}.dict.get('AS'));
      const isChosen = this.data.fieldValue === ${state};
      if ((this.data.fieldValue ?? 'Off') === 'Off' && shown === ${state}) this.data.fieldValue = ${state};
      else if (isChosen && typeof shown === 'string' && shown !== ${state}) this.data.fieldValue = 'Off';
    }`;
  const [push, button] = find(body, pattern('_processPushButton(ID){'));
  const showCaption = `if (!this.appearance) {
      const caption = ${button}.dict.get('MK')?.get('CA');
      this.data.fieldValue = typeof caption === 'string' ? stringToPDFString(caption) : '';
      this.data.textAlignment = 1;
      this._hasText = this._needAppearances = this.data.hasAppearance = true;
    }`;
  const [drawing, ...names] = find(worker, pattern('super.getOperatorList(ID,ID,ID,!1,ID)'));
  const mended = body
    .replace(states, () => `const ${look}=${params}.dict.get("AP"),${normal}=${look}?.get("N")??new Dict;`)
    .replace(named, () => nameState + showTick + named)
    .replace(push, () => push + showCaption);
  return (worker.slice(0, -body.length) + mended).replace(drawing, () => `super.getOperatorList(${names})`);
}
