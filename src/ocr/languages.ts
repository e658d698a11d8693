/** The languages that can be recognised. The codes name the engine's trained data. */

interface OcrLanguage {
  code: string;
  label: string;
  /** Listed without asking for all. */
  common: boolean;
}

const COMMON = {
  deu: 'Deutsch',
  eng: 'Englisch',
  fra: 'Französisch',
  ita: 'Italienisch',
  spa: 'Spanisch',
  nld: 'Niederländisch',
  pol: 'Polnisch',
};

const RARE = {
  bul: 'Bulgarisch',
  dan: 'Dänisch',
  est: 'Estnisch',
  fin: 'Finnisch',
  ell: 'Griechisch',
  gle: 'Irisch',
  hrv: 'Kroatisch',
  lav: 'Lettisch',
  lit: 'Litauisch',
  mlt: 'Maltesisch',
  por: 'Portugiesisch',
  ron: 'Rumänisch',
  swe: 'Schwedisch',
  slk: 'Slowakisch',
  slv: 'Slowenisch',
  ces: 'Tschechisch',
  hun: 'Ungarisch',
};

export const OCR_LANGUAGES: readonly OcrLanguage[] = Object.entries({ ...COMMON, ...RARE }).map(([code, label]) => ({
  code,
  label,
  common: code in COMMON,
}));

export const DEFAULT_LANGUAGES: readonly string[] = ['deu', 'eng'];
