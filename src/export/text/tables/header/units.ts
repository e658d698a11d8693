/** Units as they stand below the names of columns, in a row of their own: "µg/m³", "%", "1 000 EUR". */

const CURRENCIES = '€|\\$|£|EUR|USD|GBP';
/** Also as in "£000". */
const SIGNS = `%|‰|${CURRENCIES}|(?:${CURRENCIES}) ?[’']?000|°C|DM|T€|TEUR|TDM|Anzahl|Prozent`;
const WORDS =
  'mg|[µμ]g|kg|g|dt|t|Mt|kt|hl|l|ml|km|cm|mm|m|ha|kWh|MWh|GWh|TWh|MW|GW|GJ|TJ|PJ|k?toe|Mtoe|Mio\\.?|Mrd\\.?|millions?|billions?' +
  '|[Aa]cres|[Bb]ushels|[Bb]arrels|[Pp]ounds|[Tt]ons|[Dd]ollars';
const ONE = `(?:${SIGNS}|${WORDS})[²³23]?`;
const SCALE = '1[,. ]?000(?:[,. ]?000)?';
const THOUSANDS = 'Tausend|Tsd\\.?|thousands?|milliers|migliaia|miles';
const UNIT = new RegExp(
  `^(?:(?:${SCALE} |100 |Mio\\.? |Mill\\.? |Mrd\\.? |million )?${ONE}(?:/${ONE})?|${SCALE}|${THOUSANDS})$`,
  'u',
);

const WORD = `Euro|[Dd]ollars?|Millionen|Milliarden|[Pp]er ?cent|[Nn]umber|Tonnen|tonnes|Hektar|hectares|${THOUSANDS}|${ONE}|${SCALE}`;
const PHRASE = new RegExp(`^\\(?(?:in )?(?:${WORD})(?: (?:${WORD})){0,2}\\)?$`, 'u');

/** Also as in "EUR million" and "in per cent". */
export const isUnitOfColumns = (text: string): boolean => {
  const plain = text.normalize('NFC').replace(/\u2009|\u00A0/g, ' ');
  return UNIT.test(plain) || PHRASE.test(plain);
};

export const areUnits = (texts: readonly { text: string }[]): boolean =>
  texts.length > 1 && texts.every(({ text }) => isUnitOfColumns(text));

/** Whether a text says alone what all columns are counted in, as "in Millionen Euro" does; "%" can be that of a single one. */
export const isUnitOfAll = (text: string): boolean => / /.test(text) && isUnitOfColumns(text);
