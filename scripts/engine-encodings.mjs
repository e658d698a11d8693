/**
 * Patches of the engine's worker for embedded fonts whose codes the PDF doesn't explain. Without them, pages of older files
 * lack their text, or "Größe" on them can't be found.
 */

import { find, pattern } from './engine-patterns.mjs';

/** A Type 1 font tells itself which letter a code stands for. The engine asks it only when it is said to hold signs. */
export function withBuiltInCodes(worker) {
  const [, , codes] = find(worker, pattern('function type1FontGlyphMapping(ID,ID,ID){'));
  const [standard, glyphs] = find(worker, pattern('else ID=buildMapping(ID,ID);if(ID.differences)'));
  const [choice, rest] = [standard.slice('else '.length, standard.indexOf(';') + 1), standard.split(';')[1]];
  return worker.replace(
    standard,
    () => `else {
      ${choice}
      for (const code in ${codes}) if (${codes}[code] > 0) ${glyphs}.set(+code, ${codes}[code]);
    }
    ${rest}`,
  );
}

/**
 * A TrueType font made for Windows: the engine takes its codes for those of a Macintosh, unless the font's list of names
 * says otherwise. Most programs leave that list out, or give it a name for no system. Printer drivers also file the codes
 * of Windows under the Macintosh; the small umlauts then stand where that has "‰", "ˆ" and "¸".
 */
export function withWindowsCodes(worker) {
  const [platform, , , properties, , , table] = find(
    worker,
    pattern('(ID.cmap,ID,this.isSymbolicFont,ID.hasEncoding,ID),ID=ID.platformId'),
  );
  const [named] = find(worker, pattern('else ID.name={tag:"name",data:createNameTable(this.name)}'));
  const [reading, , names] = find(worker, pattern('const[ID,ID]=readNameTable(ID.name);'));
  const [, glyphs] = find(worker, pattern('ID.size||ID.set(0,0);'));
  const isUnexplained = `!${properties}.composite && !${properties}.isInternalFont && !${properties}.hasEncoding && !${properties}.hasIncludedToUnicodeMap`;
  return worker
    .replace(platform, () => platform.replace(`=${table}.`, () => `=${properties}.platform=${table}.`))
    .replace(reading, () => `${reading}${properties}.isNamed=${names}.length>0;`)
    .replace(
      named,
      () => `${named}
      const holdsAny = (...codes) => codes.some((code) => ${glyphs}.get(code) > 0);
      const isForWindows = holdsAny(0xe4, 0xf6, 0xfc) && !holdsAny(0x8a, 0x9a, 0x9f);
      if (!${properties}.isNamed && ([0, 3].includes(${properties}.platform) || isForWindows) && ${isUnexplained}) {
        const letters = new TextDecoder('windows-1252').decode(Uint8Array.from({ length: 128 }, (_, at) => at + 128));
        ${properties}.toUnicode.amend({ forEach: (use) => [...letters].forEach((letter, at) => use(at + 128, letter)) });
      }`,
    );
}

/**
 * Some TrueType fonts have nothing but a table for all of Unicode. The engine looks only for the shorter one that most have
 * as well, and would draw no letter.
 */
export function withFullTables(worker) {
  const [tables, platform, file, encoding] = find(
    worker,
    pattern('const ID=ID.getUint16(),ID=ID.getUint16(),ID=ID.getInt32()>>>0;let ID=!1;'),
  );
  const [, count] = find(worker, pattern('const ID=ID.getUint16();let ID,ID=!1;for(let ID=0;'));
  const read = `${encoding}=${file}.getUint16()`;
  return worker.replace(tables, () =>
    tables.replace(
      read,
      () => `${encoding}=(kind=>
        ${platform}===3&&kind===10?1:${platform}===0&&(kind===4||kind===6)&&${count}===1?3:kind
      )(${file}.getUint16())`,
    ),
  );
}

/**
 * Fonts that aren't embedded and have no list of codes: those of Windows count, as in all programs that leave such a font
 * out, not those of a Macintosh.
 */
export function withWindowsNames(worker) {
  const [choice, font] = find(worker, pattern('/Wingdings/i.test(ID.name)&&('));
  return worker.replace(choice, () => `(/Wingdings/i.test(${font}.name)||${font}.type==="TrueType")&&(`);
}

/** A list of codes may name another that it adds to. Where nobody knows that one, its own entries still count. */
export function withUnknownBases(worker) {
  const [extended, , , , , own] = find(worker, pattern('return ID?extendCMap(ID,ID,ID):ID}'));
  return worker.replace(extended, () => extended.replace('):', () => `).catch(() => ${own}):`));
}
