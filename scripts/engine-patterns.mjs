/** Finds places in the engine's minified worker, so that a patch fails when its place is gone. */

export function find(code, pattern) {
  const found = code.match(pattern);
  if (!found) throw new Error(`The rendering engine no longer has ${pattern}`);
  return found;
}

/** `ID` stands for any name that the minifier made up, and is a group. */
export const pattern = (text) => new RegExp(text.replace(/[.?*+^$()[\]{}|]/g, '\\$&').replaceAll('ID', '([\\w$]+)'));
