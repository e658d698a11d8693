/** Units as they stand below the names of columns, in a row of their own: "µg/m³", "%", "1 000 EUR". */

const SIGNS = '%|‰|€|\\$|£|°C|EUR|USD|GBP|DM|Anzahl|Prozent';
const WORDS =
  'mg|[µμ]g|kg|g|t|Mt|kt|hl|l|ml|km|cm|mm|m|ha|kWh|MWh|GWh|TWh|MW|GW|GJ|TJ|PJ|k?toe|Mtoe|Mio\\.?|Mrd\\.?|millions?|billions?';
const ONE = `(?:${SIGNS}|${WORDS})[²³23]?`;
const SCALE = '1[,. ]?000(?:[,. ]?000)?';
const THOUSANDS = 'Tausend|Tsd\\.?|thousands?|milliers|migliaia|miles';
const UNIT = new RegExp(
  `^(?:(?:${SCALE} |Mio\\.? |Mill\\.? |Mrd\\.? |million )?${ONE}(?:/${ONE})?|${SCALE}|${THOUSANDS})$`,
  'u',
);

export const areUnits = (texts: readonly { text: string }[]): boolean =>
  texts.length > 1 && texts.every(({ text }) => UNIT.test(text.normalize('NFC').replace(/\u2009|\u00A0/g, ' ')));
