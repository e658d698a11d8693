/**
 * Patch of the engine's worker for what is marked, written or drawn on a page. As a comment it gets the name by which other
 * copies of the document know it, if its record gives one, and a time that says its zone: others take it for their own.
 * And they show when it was last changed, which the engine leaves out of a new one.
 * Those that other programs have locked can't be changed there. What only the pop-up of a comment says is its text, and
 * sounds have an author, too.
 */

import { find, pattern } from './engine-patterns.mjs';

/** What a comment is locked by: it can't be touched, moved or reworded. */
const LOCKS = 64 | 128 | 512;

const TEXT = /setContents\(([\w$]+)\.get\("Contents"\)/g;

const SOUND = /class SoundAnnotation extends [\w$]+\{constructor\(([\w$]+)\)\{super\(\1\);/;

/** Pop-ups are made otherwise, and need neither. */
const KIND = /(?=static createNewDict\([\w$]+,[\w$]+,\{)/;
const TIME = /([\w$]+\.set\()([\w$]+\?"M":"CreationDate",)(`D:\$\{[\w$]+\([\w$]+\)\})`\)/;

export function withNamedComments(worker) {
  const [before, ...kinds] = worker.split(KIND);
  const named = kinds.map((kind) => {
    const [, record] = find(kind, pattern('(ID,'));
    const [author, dict, encode] = find(kind, pattern('ID.setIfDefined("T",ID(ID));'));
    const [time, set, key, date] = find(kind, TIME);
    return kind
      .replace(author, () => `${author}${dict}.setIfDefined("NM",${encode}(${record}.name));`)
      .replace(time, () => `${set}${key}${date}Z\`);${set}"M",${date}Z\`)`);
  });
  const editable = 'isEditable=!this.data.noHTML';
  find(worker, editable);
  find(worker, TEXT);
  find(worker, SOUND);
  return [before, ...named]
    .join('')
    .replaceAll(editable, `isEditable=!(this.flags&${LOCKS})`)
    .replace(SOUND, '$&this.data.titleObj=this._title;')
    .replaceAll(TEXT, '$&||$1.get("Popup")?.get?.("Contents")');
}
