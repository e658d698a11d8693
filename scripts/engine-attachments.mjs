/**
 * A patch of the engine's worker for attachments. Without it, of two files that are listed under one key only the last is
 * shown, and none that only the catalog's associated files name, as some programs attach their invoice data.
 * `pdf/attachments/embedded-files.ts` gives the files the same ids.
 */

import { find, pattern } from './engine-patterns.mjs';

/**
 * `ID` stands wherever the minified worker has a short name of its own. Those names are taken out
 * by position further down, so an `ID` added or dropped here shifts them.
 */
const LIST =
  'get attachments(){const ID=this.#ID.get("Names");let ID=null;if(ID instanceof Dict&&ID.has("EmbeddedFiles")){const ID=new NameTree(ID.getRaw("EmbeddedFiles"),this.xref);for(const[ID,ID]of ID.getAll())(ID??=new Map).set(stringToPDFString(ID,!0),new FileSpec(ID).serializable)}return shadow(this,"attachments",ID)}';
const CONTENT =
  '#ID(ID){const ID=this.#ID.get("Names");if(ID instanceof Dict&&ID.has("EmbeddedFiles")){const ID=new NameTree(ID.getRaw("EmbeddedFiles"),this.xref);for(const[ID,ID]of ID.getAll())if(stringToPDFString(ID,!0)===ID)return FileSpec.readContent(ID)}}';

export function withAllAttachments(worker) {
  // The second `ID` in LIST is the private field that holds the catalog's dictionary; the new code
  // reads it under that name.
  const [list, , catalog] = find(worker, pattern(LIST));
  const [content, name] = find(worker, pattern(CONTENT));
  // Walks the name tree first, then the associated files. Two files under the key "a" become "a"
  // and "a (2)". `seen` ends the walk when a damaged tree leads back to one of its own nodes. An
  // associated file counts only if it has embedded data (`EF`) and no listed file bears its name;
  // its own name then serves as its key.
  const files = `attachedFiles() {
    const files = new Map(), names = new Set(), seen = new Set();
    const textOf = (value) => (typeof value === 'string' ? stringToPDFString(value, true) : '');
    const nameOf = (spec) => textOf(FileSpec.pickPlatformItem(spec));
    const add = (key, spec) => {
      let id = key;
      for (let number = 2; files.has(id); number++) id = key + ' (' + number + ')';
      files.set(id, spec);
    };
    const read = (raw) => {
      const node = this.xref.fetchIfRef(raw);
      if (!(node instanceof Dict) || seen.has(node)) return;
      seen.add(node);
      const pairs = node.get('Names'), kids = node.get('Kids');
      for (let at = 0; Array.isArray(pairs) && at + 1 < pairs.length; at += 2) {
        const key = this.xref.fetchIfRef(pairs[at]), spec = this.xref.fetchIfRef(pairs[at + 1]);
        if (typeof key !== 'string') continue;
        add(textOf(key), spec);
        names.add(nameOf(spec));
      }
      if (Array.isArray(kids)) kids.forEach(read);
    };
    const lists = this.#${catalog}.get('Names');
    if (lists instanceof Dict) read(lists.getRaw('EmbeddedFiles'));
    const associated = this.#${catalog}.get('AF');
    for (const raw of Array.isArray(associated) ? associated : [associated]) {
      const spec = this.xref.fetchIfRef(raw);
      if (spec instanceof Dict && spec.has('EF') && !names.has(nameOf(spec))) add(nameOf(spec), spec);
    }
    return files;
  }`;
  const newList = `${files}
  get attachments() {
    const files = [...this.attachedFiles()].map(([id, spec]) => [id, new FileSpec(spec).serializable]);
    return shadow(this, 'attachments', files.length ? new Map(files) : null);
  }`;
  // Repeats the same walk, so an id given out by `attachments` leads to the same file here. An
  // unknown id gives undefined.
  const newContent = `#${name}(id) {
    const files = this.attachedFiles();
    return files.has(id) ? FileSpec.readContent(files.get(id)) : undefined;
  }`;
  // The replacements are functions because a `$` in a replacement string has a meaning of its own,
  // and minified names may contain one.
  return worker.replace(list, () => newList).replace(content, () => newContent);
}
