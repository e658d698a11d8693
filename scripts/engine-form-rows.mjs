/**
 * A patch of the engine's worker for rows that people add to an XFA form or take out. The engine draws one for each element
 * in the form's data: what it saves can get another element or lose one, and each drawn group names its own.
 */

import { find, pattern } from './engine-patterns.mjs';

export function withFormRows(worker) {
  // The engine's members hide behind symbols.
  const names = (text) => find(worker, pattern(text)).slice(1);
  const [children] = names('serialize(e){const t=[[-1,this.data[ID]()]]');
  const [nodeName] = names('"data"!==e[ID]');
  const [namespace, datasets] = names('n=this[ID]===ID?"xfa:":""');
  const [isValue] = names('null!==this[ID]&&(this[ID]');
  const [data] = names('_bindValue(e,t,a){e[ID]=t;');
  const [id] = names('id:this[ID],class:');
  const code = `
    /** Gives the way back: the document stays open, and may be saved again. */
    function changeRows(group, changes) {
      const rows = group[${children}]();
      const before = [...rows];
      const waysBack = before.map((row) => changeRows(row, changes));
      const newRow = (name) => {
        const row = new XmlObject(group[${namespace}] === ${datasets} ? -1 : group[${namespace}], name);
        // What the template has in it comes when the form is opened.
        row[${isValue}] = false;
        return row;
      };
      const changed = before.flatMap((row) => {
        const { added = 0, isRemoved } = changes.get(row[${id}]) ?? {};
        return [...(isRemoved ? [] : [row]), ...Array.from({ length: added }, () => newRow(row[${nodeName}]))];
      });
      const { first } = changes.get(group[${id}]) ?? {};
      if (first) changed.push(newRow(first));
      rows.splice(0, rows.length, ...changed);
      return () => {
        rows.splice(0, rows.length, ...before);
        for (const goBack of waysBack) goBack();
      };
    }
    class DataHandler{`;
  const serialize = `serialize(entries) {
      const changes = new Map();
      for (const [key, { rows }] of entries) if (rows && entries.delete(key)) changes.set(key, rows);
      const goBack = changeRows(this.data, changes);
      try {
        return this._serialize(entries);
      } finally {
        goBack();
      }
    }
    _serialize(`;
  const changes = [
    ['class DataHandler{', () => code],
    ['serialize(e){const t=', (found) => found.replace('serialize(', serialize)],
    [
      'this.name&&(ID.xfaName=this.name);if(this.overflow)',
      (found, drawn) => `${drawn}.xfaData=(this[${data}]??groupElements.get(this))?.[${id}];${found}`,
    ],
  ];
  return changes.reduce((result, [place, change]) => {
    const found = find(result, pattern(place));
    return result.replace(found[0], () => change(...found));
  }, worker);
}
