/**
 * Patches of the engine's worker for parts of XFA forms that it leaves out.
 *
 * It draws no barcodes, signature fields, linked pictures, plain texts marked as rich ones and fields without a control of
 * their own; it shows captions that are hidden. Of lists, it drops entries that the list doesn't offer, and several at once.
 *
 * It loses what is typed into the further rows that an empty form starts with, and into the fields beside the content areas.
 */

import { find, pattern } from './engine-patterns.mjs';

/** Whoever needs several rows gets them, and each has an element of its own in the data. */
function withFullData(worker) {
  // The slice drops the matched text and leaves what stood at each ID, in order. The gaps in the
  // destructurings below therefore have to fit the places in the pattern.
  const names = (text) => find(worker, pattern(text)).slice(1);
  const [namespace, , , data, append] = names(
    'const e=t[ID]===ID?-1:t[ID],a=n[ID]=new XmlObject(e,n.name||"root");t[ID](a);',
  );
  const [, content] = names('[ID](e){return valueToHtml(this[ID]?this[ID].toString():"")}');
  const [parentOf] = names('a.forEach(e=>e[ID]()[ID](e))}}class DataHandler');
  // This is source text for the worker, where `n` is the node being bound; nothing evaluates it
  // here. It makes the lookup's argument "any", which the changed comparison `t==="any"||t===`
  // accepts whatever the element holds.
  const isList = 'n.ui?.choiceList?.open==="multiSelect"';
  // Brings a named subform up to its smallest number of rows. With one row found and `fewest` at
  // 3, two new elements join the first one's parent; with none found, three go into the group that
  // `_groupOf` gives. Below 2 the result stays as it was found, so the caller's other branch still
  // runs when there is nothing. `_isNamed`, `_groupOf` and `_newElement` come from
  // `withCompleteFormData`. The text ends in `_bindElement(` because the first change cuts that
  // off the code it puts behind.
  const methods = `
    _withFewest(found, node, group, fewest) {
      if (fewest < 2 || !(node instanceof Subform) || !this._isNamed(node)) return found;
      const all = found ?? [];
      const parent = all[0]?.[${parentOf}]() ?? this._groupOf(node, group);
      while (all.length < fewest) all.push(this._newElement(node.name, parent));
      return all;
    }
    _bindElement(`;
  // The order counts: the pattern ending in `}}class DataHandler` has to match before the last
  // change puts `lists` and `splitEntry` in between. Page areas and page sets wait in `besides`
  // until the main loop is through. The pattern with `length=0` matches code that
  // `withFormattedEntries` writes, so that patch must come earlier. There the old children go
  // first, then `splitEntry` turns "a\nb" into two `value` elements, and the length check after it
  // sees them. An empty entry leaves none.
  const changes = [
    [
      '_bindElement(e,t){const a=[];',
      (found) => methods + found.slice('_bindElement('.length).replace('[];', '[],besides=[];'),
    ],
    ['_createOccurrences(e){if(!this.emptyMerge', (found) => `${found}||e instanceof PageArea||e instanceof PageSet`],
    ['t[ID](t.occur);t.occur=null;', (found) => `${found}t[${data}]=void 0;`],
    ['i?this._bindOccurrences(n,i,s):', () => '(i=this._withFewest(i,n,t,o))?this._bindOccurrences(n,i,s):'],
    // The entries of such a list are elements inside its own.
    ['if(t===r[ID]())return r', (found) => found.replace('t===', 't==="any"||t===')],
    ['n[ID](),t,e);if(!s)break', (found) => `${isList}?"any":${found}`],
    // The fields of the form itself come first.
    [
      'if(!n[ID]())continue;let e=!1',
      (found) => found.replace('continue', '{if(n instanceof PageArea||n instanceof PageSet)besides.push(n);continue}'),
    ],
    [
      'a.forEach(e=>e[ID]()[ID](e))}}class DataHandler',
      (found) => `for(const n of besides)this._bindElement(n,t);${found}`,
    ],
    [
      'if(ID)ID.length=0;ID.length>0&&ID.push([-1,ID])',
      (found, entry) => found.replace(';', `;if(${entry}&&lists.has(r))splitEntry(r,${entry}.value);`),
    ],
    [
      'class DataHandler{',
      (found) => `const lists=new WeakSet();
        function splitEntry(element, value) {
          element[${content}] = '';
          for (const chosen of String(value ?? '').split('\\n').filter(Boolean)) {
            const part = new XmlObject(element[${namespace}], 'value');
            part[${content}] = chosen;
            element[${append}](part);
          }
        }
        ${found}`,
    ],
  ];
  // Each pattern is sought in the code as the earlier changes left it. The result goes in through
  // a function, since `replace` would read a `$` in a plain string as a reference, and short names
  // may contain one.
  return changes.reduce(
    (code, [place, change]) => code.replace(find(code, pattern(place))[0], () => change(...find(code, pattern(place)))),
    worker,
  );
}

/**
 * Wraps drawing methods from a static block, which runs once while the worker loads, so the
 * classes it names must be defined by then. Each wrapper gets the old method as `before`. When
 * drawing, the wrappers also need `entryKind` from `withEntryKinds` and `lists` from
 * `withFullData`.
 */
function withAllControls(worker) {
  const names = (text) => find(worker, pattern(text)).slice(1);
  const [draw, content] = names('[ID](e){return valueToHtml(this[ID]?this[ID].toString():"")}');
  const [parentOf] = names('a.forEach(e=>e[ID]()[ID](e))}}class DataHandler');
  // Drawing a list with several choices enters this element in `lists`; only then does saving
  // split its entry.
  const [data] = names('_bindValue(e,t,a){e[ID]=t;');
  // The choice list compares this text with the values to be saved. Of two item sets, `1 - save`
  // picks set 0 if the first has `save` 1, and set 1 if it has 0. A value that a single-choice
  // list doesn't offer becomes an option in front.
  const [text] = names('this.value.exData[ID]()');
  // `hide` lays out hidden parts with unlimited height, which can change state shared with the
  // rest of the form. It puts back the root's two flags and the depth of `paraStack`, and the
  // parent's `currentColumn`, also after an exception.
  const [rootOf] = names('this[ID]()[ID].paraStack.pop()');
  // The first identifier only fetches the text, so a second slice skips it.
  const [set] = names('const a=t[ID]();e[ID](createText(a))').slice(1);
  const [extra] = names('this[ID]?.afterBreakAfter');
  const [, , append] = names('this.ui[ID]=this[ID];this[ID](this.ui)');
  // `chooseControl` runs before a value is set and again before drawing. The second run changes
  // nothing, because by then `ui` has a control or the field has no `ui`.
  const code = `class XFAFactory{static{
    const redraw = (type, how) => {
      const before = type.prototype[${draw}];
      type.prototype[${draw}] = function (space) { return how(this, (room = space) => before.call(this, room), space); };
    };
    const drawn = (name, children = []) => HTMLResult.success({ name, attributes: { style: {} }, children });
    // What is hidden takes no room, but scripts show it and calculate with it.
    const hide = (node, before, space) => {
      if (!/hidden|inactive/.test(node.presence) || !space) return before(space);
      const { presence } = node;
      const outer = node[${parentOf}]()[${extra}];
      const column = outer?.currentColumn;
      if (node.breakBefore?.children.length || node.breakAfter?.children.length) return before(space);
      const layout = node[${rootOf}]()[${extra}];
      const { firstUnsplittable, noLayoutFailure, paraStack } = layout;
      const depth = paraStack.length;
      let result;
      node.presence = 'visible';
      try {
        result = before({ width: space.width, height: Infinity });
      } catch {
        // Without it the form can still be filled in.
      }
      node.presence = presence;
      Object.assign(layout, { firstUnsplittable, noLayoutFailure });
      paraStack.length = depth;
      if (outer && column !== undefined) outer.currentColumn = column;
      const html = result?.success && result.html;
      if (!html?.attributes) return HTMLResult.EMPTY;
      html.attributes.xfaHidden = 'true';
      (html.attributes.style ??= {}).display = 'none';
      return HTMLResult.success(html, [node.x, node.y, 0, 0]);
    };
    redraw(Subform, hide);
    const chooseControl = (field) => {
      const { ui, value } = field;
      const isControl = ([name, part]) => part instanceof XFAObject && !/^(extras|picture|defaultUi)$/.test(name);
      if (ui && !Object.entries(ui).some(isControl)) {
        const isNumber = value?.decimal || value?.float || value?.integer;
        const isDate = value?.date || value?.dateTime || value?.time;
        const [name, Control] = isNumber ? ['numericEdit', NumericEdit] : isDate ? ['dateTimeEdit', DateTimeEdit] : [];
        ui.defaultUi = null;
        if (Control) ui[${append}]((ui[name] = new Control({})));
        else field.ui = null;
      }
    };
    // An entry from the data is only text.
    const setValue = Field.prototype[${set}];
    Field.prototype[${set}] = function (value) {
      chooseControl(this);
      setValue.call(this, value);
    };
    redraw(Field, (field, before, space) => {
      chooseControl(field);
      return hide(field, before, space);
    });
    redraw(Caption, (caption, before) => {
      if (/hidden|inactive/.test(caption.presence)) return HTMLResult.EMPTY;
      const result = before();
      if (caption.presence === 'invisible' && result.html) result.html.attributes.style.visibility = 'hidden';
      return result;
    });
    redraw(ExData, (value, before) => {
      const plain = value.contentType !== 'text/html' && value[${content}];
      return typeof plain === 'string' && plain ? valueToHtml(plain.trim()) : before();
    });
    redraw(ImageEdit, () => drawn('div'));
    redraw(Signature, () => drawn('div', [{ name: 'span', attributes: { style: {} }, children: [] }]));
    redraw(Barcode, (code, before, space) => {
      const result = TextEdit.prototype[${draw}].call(code, space);
      result.html.children[0].attributes.readonly = 'readonly';
      return result;
    });
    redraw(TextEdit, (edit, before) => {
      const result = before();
      const [input] = result.html.children;
      const field = edit[${parentOf}]()[${parentOf}]();
      if (input.name === 'input' && field.format?.picture) Object.assign(input.attributes, entryKind('text', edit[${parentOf}](), field));
      return result;
    });
    redraw(ChoiceList, (list, before) => {
      const result = before();
      const [select] = result.html.children;
      const field = list[${parentOf}]()[${parentOf}]();
      const value = String(field.value?.[${text}]() ?? '');
      const isMultiple = list.open === 'multiSelect';
      if (isMultiple && field[${data}]) lists.add(field[${data}]);
      const items = field.items.children;
      const saved = items[items.length === 2 ? 1 - items[0].save : 0]?.[${draw}]().html ?? [];
      const options = select.children.filter(({ attributes }) => !attributes.hidden);
      const chosen = isMultiple ? value.split('\\n') : [value];
      for (const [index, option] of options.entries()) {
        option.value = String(option.value ?? '');
        const own = String(saved[index] ?? option.value);
        Object.assign(option.attributes, { value: own, selected: chosen.includes(own) || undefined });
      }
      if (list.textEntry && !isMultiple) {
        const xfaChoices = JSON.stringify(options.map((option) => [option.value, option.attributes.value]));
        Object.assign(select.attributes, { class: ['xfaTextfield'], xfaEntry: 'choice', xfaChoices });
        return HTMLResult.success({ ...result.html, children: [{ name: 'input', attributes: select.attributes }] });
      }
      const isOffered = options.some(({ attributes }) => attributes.selected);
      const rest = value ? { attributes: { value, selected: true }, value } : { attributes: { hidden: true, selected: true }, value: ' ' };
      select.children = isOffered || isMultiple ? options : [{ name: 'option', ...rest }, ...options];
      return result;
    });
    }`;
  // The inserted text closes the static block but not the class, whose own members follow.
  return worker.replace('class XFAFactory{', () => code);
}

/** Without a list of fonts the engine can't measure a text, and then doesn't draw the form at all. */
function withoutFontList(worker) {
  // Both lookups need this: in an empty dictionary put in for "DR", "Font" is missing in turn, and
  // the method would return there.
  return ['const ID=await ID.getAsync("DR");', 'const ID=ID.get("Font");'].reduce((code, getting) => {
    const [found, list] = find(code, pattern(`${getting}if(!(ID instanceof Dict))return;`));
    // Keeps the declaration without its `const`, since the name may now be assigned again: `const
    // a=b.get("Font");if(!(a instanceof Dict))return;` becomes `let a=b.get("Font");if(!(a
    // instanceof Dict))a=new Dict(this.xref);`.
    const before = found.slice('const '.length, found.indexOf(';') + 1);
    return code.replace(found, () => `let ${before}if(!(${list} instanceof Dict))${list}=new Dict(this.xref);`);
  }, worker);
}

/**
 * The engine gives the browser a font's name in quotation marks. Chromium takes these for a part of the name, and would
 * draw all texts of a form in the browser's own typeface.
 */
function withFontNames(worker) {
  const naming = pattern('const{fontFamily:ID}=ID.regular.cssFontInfo;ID!==ID&&(ID.fontFamily=ID(ID));');
  const [found, family, , , , style, quote] = find(worker, naming);
  const [before] = found.split(';');
  const name = `${quote}(${family})`;
  // Gives two families, first the name with its quotation marks as part of it, then the usual one:
  // `"\"Some Font\"","Some Font"`. A browser that doesn't know the first goes on to the second.
  // The old comparison is dropped, so the style is set even where the names were equal.
  return worker.replace(found, () => `${before};${style}.fontFamily=JSON.stringify(${name})+","+${name};`);
}

/**
 * Expects a worker that `withFormattedEntries` has already changed, and one that `withFormRows`
 * hasn't, as that puts code in front of `class DataHandler{` where two patterns here need it to
 * follow directly.
 */
export function withFormParts(worker) {
  const [kept] = find(worker, /this\.formInfo\.hasXfa&&!this\.formInfo\.hasAcroForm/);
  // `t?new Date(t):null` becomes `t||null`: the value stays the text it was, and an empty one
  // still gives null.
  const whole = worker
    // A date is a day, not a moment somewhere.
    .replaceAll(/([\w$]+)\?new Date\(\1\):null/g, '$1||null')
    // Such a file asks to be drawn from the form's description, also where fields stand beside it.
    .replace(kept, 'this.formInfo.hasXfa');
  // `withAllControls` has to run before `withFullData`, which separates `}}` from `class
  // DataHandler` and so removes the text in which the former finds `parentOf`.
  return withFullData(withAllControls(withFontNames(withoutFontList(whole))));
}
