/**
 * Five patches of the engine's worker for XFA forms. One lets password fields be filled in, for which it draws nothing.
 *
 * One notes on the inputs for numbers and dates how people write them there: `typed-values.ts` reads it.
 *
 * Another is for amounts. A form's data hold numbers with a decimal point and nothing between the thousands. The engine
 * writes "1.234,56" there as it was typed, and reads it back as 1.234.
 *
 * One is for formatted entries, whose words stand in the data as parts of their own. The engine fails to save a form that has
 * one, and brings the old text back where the person has emptied it.
 *
 * The last is for all entries. The engine saves what is typed by writing it into the field's element in the data. Where
 * the file's data lack that element, it drops the entry without a word; where it adds one, the field loses its preset
 * value. The patch gives every bound field an element that holds what the field shows, inside those of its groups.
 */

import { find, pattern } from './engine-patterns.mjs';

/** A password field is a text field whose letters don't show. */
export function withPasswordFields(worker) {
  const start = 'class PasswordEdit extends XFAObject{';
  const [, draw] = find(
    worker,
    pattern(
      'this.comb=null;this.extras=null;this.margin=null}[ID](e){const t=toStyle(this,"border","font","margin");let a;',
    ),
  );
  const method = `[${draw}](space) {
      const drawn = TextEdit.prototype[${draw}].call(this, space);
      drawn.html.children[0].attributes.type = 'password';
      return drawn;
    }`;
  return worker.replace(find(worker, pattern(start))[0], () => start + method);
}

export function withEntryKinds(worker) {
  const [, , content] = find(worker, pattern('class StringObject extends ContentObject{[ID](){this[ID]=this['));
  const [, parentOf] = find(worker, pattern('forEach(e=>e[ID]()[ID](e))'));
  const entryKind = `(kind, edit, field) => {
      const text = (picture) => picture?.[${content}] || undefined;
      const xfaPicture = text(field.format?.picture) ?? text(edit.picture);
      let node = field;
      while (node && !(typeof node.locale === 'string' && node.locale)) node = node[${parentOf}]();
      const xfaLocale = node?.locale === 'ambient' ? undefined : node?.locale;
      return { xfaEntry: kind, xfaLocale, xfaPicture, xfaDataPicture: text(field.bind?.picture) };
    }`;
  return [
    ['NumericEdit', 'number'],
    ['DateTimeEdit', 'date'],
  ]
    .reduce((code, [name, kind]) => {
      const start = code.indexOf(`class ${name} extends XFAObject{`);
      const edit = code.slice(start);
      const [drawing, field] = find(edit, pattern('{name:"input",attributes:{type:"text",fieldId:ID['));
      const noted = drawing.replace('type:', () => `...entryKind("${kind}",this[${parentOf}](),${field}),type:`);
      return code.slice(0, start) + edit.replace(drawing, () => noted);
    }, `${worker}`)
    .replace('class NumericEdit extends XFAObject{', (found) => `const entryKind=${entryKind};${found}`);
}

export function withTypedNumbers(worker) {
  /** As the form's scripts read what was typed. What is no number stays as it is. */
  function plainNumber(typed) {
    const text = String(typed).replace(/\s|€|EUR/g, '');
    const isGrouped = /^-?\d{1,3}((\.\d{3})+,\d*|(\.\d{3}){2,})$/.test(text);
    const plain = (isGrouped ? text.replaceAll('.', '') : text).replace(',', '.');
    return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? plain : typed;
  }
  const [start] = find(worker, pattern('class NumericEdit extends XFAObject{'));
  const edit = worker.slice(worker.indexOf(start));
  const [drawing, field, , , html, , , , data] = find(
    edit,
    pattern('ID=this[ID]()[ID](),ID={name:"input",attributes:{type:"text",fieldId:ID[ID],dataId:ID[ID]?.'),
  );
  const note = `isNoted=numberElements.add(${field}[${data}]??${field}),${html}={name:`;
  const withNote = edit.replace(drawing, () => drawing.replace(`${html}={name:`, () => note));
  const noted = worker.slice(0, -edit.length) + withNote;
  const [reading, shown] = find(worker, pattern('if(this.ui.numericEdit){ID=parseFloat('));
  // A postcode keeps its zero, and "12 Stück" or "ca. 5" stay whole.
  const isNumber = `this.ui.numericEdit&&/^-?(0?\\.|0$|[1-9.])/.test(${shown}=plainNumber(${shown}))&&!isNaN(${shown})`;
  const [writing, entry, element, set] = find(worker, pattern('if(ID)ID[ID](ID);else{const ID=ID[ID]();for('));
  const plainEntry = `numberElements.has(${element})?{value:plainNumber(${entry}.value)}:${entry}`;
  return noted
    .replace(reading, () => reading.replace('this.ui.numericEdit', () => isNumber))
    .replace(writing, () => writing.replace(`[${set}](${entry})`, () => `[${set}](${plainEntry})`))
    .replace(start, () => `const numberElements=new WeakSet();${plainNumber}${start}`);
}

export function withFormattedEntries(worker) {
  // Words have no attributes.
  const [loop] = find(worker, pattern('for(const ID of ID.values()){const ID=ID.get(ID[ID]);if(ID){'));
  const [, element, , , entry] = find(worker, pattern('const ID=ID[++ID[0]],ID=ID.get(ID[ID]);'));
  const [parts, list] = find(worker, pattern(`const ID=${element}[ID]();ID.length>0&&ID.push([-1,ID])`));
  return worker
    .replace(loop, () => loop.replace('.values()', '?.values()??[]'))
    .replace(parts, () => parts.replace(';', `;if(${entry})${list}.length=0;`));
}

export function withCompleteFormData(worker) {
  const names = (text) => find(worker, pattern(text)).slice(1);
  // The engine's members hide behind symbols.
  const [data, hasValue, isDataValue] = names('_bindValue(e,t,a){e[ID]=t;if(e[ID]())if(t[ID]())');
  const [children, content] = names('const a=t[ID]().map(e=>e[ID].trim()).join(');
  const [text] = names('this.value.exData[ID]()');
  const [namespace, datasets, , consumed, append] = names(
    `const e=t[ID]===ID?-1:t[ID];i=n[${data}]=new XmlObject(e,n.name);this.emptyMerge&&(i[ID]=!0);t[ID](i);`,
  );
  const [, parentOf] = find(worker, pattern('forEach(e=>e[ID]()[ID](e))'));
  const methods = `
    _isNamed(node) {
      return /^[\\p{L}_][\\p{L}\\d_.-]*$/u.test(node.name);
    }
    _newElement(name, group) {
      const element = new XmlObject(group[${namespace}] === ${datasets} ? -1 : group[${namespace}], name);
      element[${consumed}] = true;
      group[${append}](element);
      return element;
    }
    _groupOf(node, bound) {
      const parent = node[${parentOf}]();
      if (!parent || parent[${data}]) return bound;
      const outer = this._groupOf(parent, bound);
      if (!(parent instanceof Subform) || !this._isNamed(parent) || parent.bind?.match === 'none') return outer;
      if (!groupElements.has(parent)) groupElements.set(parent, this._newElement(parent.name, outer));
      return groupElements.get(parent);
    }
    _presetOf(node) {
      const first = (parent) => parent?.[${children}]()[0]?.[${content}];
      if (node instanceof ExclGroup) {
        const isChosen = (option) => this._presetOf(option) === String(first(option.items.children[0]));
        return this._presetOf(node.field.children.find(isChosen) ?? {});
      }
      const preset = node.value?.exData ? node.value[${text}]() : first(node.value);
      return preset instanceof Date ? (preset.toJSON() ?? '').slice(0, 10) : String(preset ?? '');
    }
    _keepIn(node, element) {
      if (!node[${hasValue}]() || !(element instanceof XmlObject)) return;
      node[${data}] = element;
      element[${content}] = this._presetOf(node);
    }
    _addElement(node, group) {
      if (!node[${hasValue}]() || !this._isNamed(node)) return;
      const element = this._newElement(node.name, this._groupOf(node, group));
      this._keepIn(node, element);
    }`;
  const changes = [
    ['class Binder{', (found) => `const groupElements=new WeakMap();${found}`],
    ['_setAndBind(e,t){', (found) => methods + found],
    // An empty element counts as a value, and nothing inside its subform would be bound.
    [`else!t[${isDataValue}]()||this._isMatchTemplate()`, (found) => `${found}||!t[${content}]`],
    // The element was just made: for a reference that led nowhere, and for a form without data.
    [`this._isConsumeData()&&(i[${consumed}]=!0);this._setAndBind(n,i);`, (found) => `this._keepIn(n,i);${found}`],
    [`t[${append}](i);this._setAndBind(n,i);`, (found) => `this._keepIn(n,i);${found}`],
    // A reference starts at the group of its field.
    ['createDataNode(this.data,t,', () => 'createDataNode(this.data,this._groupOf(n,t),'],
    // The data have nothing of this name.
    ['o>0?this._setAndBind(n,t):', () => 'o>0?(r||this._addElement(n,t),this._setAndBind(n,t)):'],
  ];
  return changes.reduce((code, [place, change]) => code.replace(find(code, pattern(place))[0], change), worker);
}
