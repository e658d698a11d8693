/** The codes an e-invoice may use. They are compared letter by letter: "eur" is no currency. */

const codes = (text: string): ReadonlySet<string> => new Set(text.trim().split(/\s+/));

/** Takes spans such as "0190-0196"; numbers keep their leading zeros. */
function codesWithSpans(text: string): ReadonlySet<string> {
  const all = text
    .trim()
    .split(/\s+/)
    .flatMap((entry) => {
      const [first, last = first] = entry.split('-');
      if (first === last) return first;
      return Array.from({ length: Number(last) - Number(first) + 1 }, (_, index) =>
        String(Number(first) + index).padStart(first.length, '0'),
      );
    });
  return new Set(all);
}

/** ISO 4217 */
export const CURRENCY_CODES = codes(`
  AED AFN ALL AMD ANG AOA ARS AUD AWG AZN BAM BBD BDT BGN BHD BIF BMD BND BOB BOV BRL BSD BTN BWP BYN BZD CAD CDF
  CHE CHF CHW CLF CLP CNH CNY COP COU CRC CUC CUP CVE CZK DJF DKK DOP DZD EGP ERN ETB EUR FJD FKP GBP GEL GHS GIP GMD
  GNF GTQ GYD HKD HNL HRK HTG HUF IDR ILS INR IQD IRR ISK JMD JOD JPY KES KGS KHR KMF KPW KRW KWD KYD KZT LAK LBP
  LKR LRD LSL LYD MAD MDL MGA MKD MMK MNT MOP MRU MUR MVR MWK MXN MXV MYR MZN NAD NGN NIO NOK NPR NZD OMR PAB PEN
  PGK PHP PKR PLN PYG QAR RON RSD RUB RWF SAR SBD SCR SDG SEK SGD SHP SLE SLL SOS SRD SSP STN SVC SYP SZL THB TJS
  TMT TND TOP TRY TTD TWD TZS UAH UGX USD USN UYI UYU UYW UZS VED VES VND VUV WST XAF XAG XAU XBA XBB XBC XBD XCD
  XCG XDR XOF XPD XPF XPT XSU XTS XUA XXX YER ZAR ZMW ZWG ZWL
`);

/** ISO 3166-1, Northern Ireland (XI) and Kosovo (1A) */
export const COUNTRY_CODES = codes(`
  AD AE AF AG AI AL AM AO AQ AR AS AT AU AW AX AZ BA BB BD BE BF BG BH BI BJ BL BM BN BO BQ BR BS BT BV BW BY BZ
  CA CC CD CF CG CH CI CK CL CM CN CO CR CU CV CW CX CY CZ DE DJ DK DM DO DZ EC EE EG EH ER ES ET FI FJ FK FM FO
  FR GA GB GD GE GF GG GH GI GL GM GN GP GQ GR GS GT GU GW GY HK HM HN HR HT HU ID IE IL IM IN IO IQ IR IS IT JE
  JM JO JP KE KG KH KI KM KN KP KR KW KY KZ LA LB LC LI LK LR LS LT LU LV LY MA MC MD ME MF MG MH MK ML MM MN MO
  MP MQ MR MS MT MU MV MW MX MY MZ NA NC NE NF NG NI NL NO NP NR NU NZ OM PA PE PF PG PH PK PL PM PN PR PS PT PW
  PY QA RE RO RS RU RW SA SB SC SD SE SG SH SI SJ SK SL SM SN SO SR SS ST SV SX SY SZ TC TD TF TG TH TJ TK TL TM
  TN TO TR TT TV TW TZ UA UG UM US UY UZ VA VC VE VG VI VN VU WF WS YE YT ZA ZM ZW XI 1A
`);

/** VAT ids begin with their country, the Greek ones with EL. */
export function hasCountryPrefix(vatId: string): boolean {
  return COUNTRY_CODES.has(vatId.slice(0, 2)) || vatId.startsWith('EL');
}

/** The document types of UNTDID 1001 that count as invoices */
export const DOCUMENT_TYPE_CODES = codes(`
  71 80 81 82 83 84 102 130 202 203 204 211 218 219 261 262 295 296 308 325 326 331 380 381 382 383 384 385 386
  387 388 389 390 393 394 395 396 420 456 457 458 471 472 473 500 501 502 503 527 532 553 575 623 633 751 780 817 870 875 876 877 935
`);

/** In UBL these stand only in a credit note, and all others only in an invoice. */
export const CREDIT_TYPE_CODES = codes('81 83 261 262 296 308 381 396 420 458 532');

export const XRECHNUNG_TYPE_CODES = codes('326 380 384 389 381 875 876 877');

/** UNCL 5305 */
export const VAT_CATEGORY_CODES = codes('S Z E AE K G O L M B');

/** UNTDID 4461 */
export const PAYMENT_MEANS_CODES = codesWithSpans('1-70 74-78 91-98 ZZZ');

/** Schemes of electronic addresses (EAS) */
export const EAS_CODES = codesWithSpans(`
  0002 0007 0009 0037 0060 0088 0096 0097 0106 0130 0135 0142 0147 0151 0170 0183 0184 0188 0190-0196 0198-0205
  0208-0213 0215-0263 9901 9910 9913-9915 9918-9920 9922-9953 9957 9959
  AN AQ AS AU EM
`);

/** UNTDID 5189 */
export const ALLOWANCE_REASON_CODES = codes('41 42 60 62 63 64 65 66 67 68 70 71 88 95 100 102 103 104 105');

/** UN/ECE Recommendation 20, as far as its codes are letters only. */
const UNIT_CODES = codes(`
  AA AB ACR ACT AD AE AH AI AK AL AMH AMP ANN APZ AQ AS ASM ASU ATM AWG AY AZ BAR BB BFT BHP BIL BLD BLL BP BPM
  BQL BTU BUA BUI CCT CDL CEL CEN CG CGM CKG CLF CLT CMK CMQ CMT CNP CNT COU CTG CTM CTN CUR CWA CWI DAA DAD DAY
  DB DBM DBW DD DEC DG DJ DLT DMA DMK DMO DMQ DMT DN DPC DPR DPT DRA DRI DRL DT DTN DU DWT DX DZN DZP EA EB EQ FAH
  FAR FBM FC FF FH FIT FL FNU FOT FP FR FS FTK FTQ GB GBQ GDW GE GF GFI GGR GIA GIC GII GIP GJ GL GLD GLI GLL GM
  GO GP GQ GRM GRN GRO GV GWH HA HAD HAR HBA HBX HC HDW HEA HGM HH HIU HKM HLT HM HMO HMQ HMT HPA HTZ HUR HWE IA
  IE INH INK INQ ISD IU IUG IV JE JK JM JNT JOU JPS JWL KA KAT KB KBA KCC KDW KEL KGM KGS KHY KHZ KI KIC KIP KJ
  KJO KL KLK KLX KMA KMH KMK KMQ KMT KNI KNM KNS KNT KO KPA KPH KPO KPP KR KSD KSH KT KTN KUR KVA KVR KVT KW KWH
  KWN KWO KWS KWT KWY KX LA LAC LBR LBT LD LEF LF LH LK LM LN LO LP LPA LR LS LTN LTR LUB LUM LUX LY MAH MAL MAM
  MAR MAW MBE MBF MBR MC MCU MD MGM MHZ MIK MIL MIN MIO MIU MKD MKM MKW MLD MLT MMK MMQ MMT MND MNJ MON MPA MQD
  MQH MQM MQS MQW MRD MRM MRW MSK MTK MTQ MTR MTS MTZ MVA MWH NA NAR NCL NEW NF NIL NIU NL NMI NMP NPT NT NTU NU
  NX OA ODE ODG ODK ODM OHM ON ONZ OPM OT OZA OZI PAL PD PFL PGL PI PLA PO PQ PR PS PTD PTI PTL PTN QA QAN QB QR
  QTD QTI QTL QTR RH RM ROM RP RPM RPS RT SAN SCO SCR SEC SET SG SHT SIE SMI SQ SQR SR STC STI STK STL STN STW SW
  SX SYR TAH TAN TI TIC TIP TKM TMS TNE TP TPI TPR TQD TRL TST TTS UB UC VA VLT VP WA WB WCD WE WEB WEE WG WHR WM
  WSD WTT YDK YDQ YRD ZP ZZ
`);

/** Those with digits are told by their form, and so are the kinds of packages, which begin with X. */
export function isUnitCode(code: string): boolean {
  return UNIT_CODES.has(code) || /^(\d|(?=.*\d)[\dA-Z]{2,3}|X[\dA-Z]{2})$/.test(code);
}

export const TRANSFER_MEANS = codes('30 58');
export const CARD_MEANS = codes('48 54 55');
/** Only the SEPA direct debit has a mandate and a creditor id. */
export const DEBIT_MEANS = codes('59');

export const VAT_CATEGORY_NAMES: Record<string, string> = {
  S: 'Normalsatz',
  Z: 'Nullsatz',
  E: 'steuerbefreit',
  AE: 'Steuerschuldnerschaft des Leistungsempfängers',
  K: 'innergemeinschaftliche Lieferung',
  G: 'Ausfuhr',
  O: 'nicht steuerbar',
  L: 'Kanaren (IGIC)',
  M: 'Ceuta und Melilla (IPSI)',
  B: 'geteilte Zahlung',
};
