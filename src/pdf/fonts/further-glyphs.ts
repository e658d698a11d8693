/**
 * The names of rarer letters and of signs in fonts for text: a number starts a run, and each name that follows is for the
 * next code point.
 */

const NAMES =
  '0108 Ccircumflex ccircumflex Cdot cdot 0110 Dcroat dcroat 0116 Edot edot 011C Gcircumflex gcircumflex 0120 Gdot ' +
  'gdot 0124 Hcircumflex hcircumflex Hbar hbar Itilde itilde 0132 IJ ij Jcircumflex jcircumflex 0138 kgreenlandic ' +
  '013F Ldot 013F Ldotaccent ldot 0140 ldotaccent 014A Eng eng 0150 Odblacute odblacute 015C Scircumflex ' +
  'scircumflex 0166 Tbar tbar Utilde utilde 0170 Udblacute udblacute 0174 Wcircumflex wcircumflex Ycircumflex ' +
  'ycircumflex 017B Zdot zdot 017F longs 01FA Aringacute aringacute AEacute aeacute Oslashacute 01FE Ostrokeacute ' +
  'oslashacute 01FF ostrokeacute 02D2 ringhalfrightcentered ringhalfleftcentered 0384 tonos dialytikatonos 0385 ' +
  'dieresistonos Alphatonos anoteleia Epsilontonos Etatonos Iotatonos 038C Omicrontonos 038E Upsilontonos ' +
  'Omegatonos iotadieresistonos 03C2 sigmafinal 03CA iotadieresis upsilondieresis omicrontonos upsilontonos ' +
  'omegatonos 03D1 theta1 Upsilon1 03D2 Upsilonhooksymbol 03D5 phi1 omega1 1E80 Wgrave wgrave 1E84 Wdieresis ' +
  'wdieresis 1EF2 Ygrave ygrave 2002 enspace 200B zerowidthspace afii61664 200C zerowidthnonjoiner 2012 figuredash ' +
  '2015 afii00208 2015 horizontalbar dblverticalbar dbllowline 2017 underscoredbl 201B quoteleftreversed 201B ' +
  'quotereversed 2024 onedotenleader twodotenleader 2025 twodotleader 202C afii61573 afii61574 afii61575 2032 ' +
  'minute second 2035 primereversed 203B referencemark exclamdbl 203E overline 2042 asterism 2070 zerosuperior 2074 ' +
  'foursuperior fivesuperior sixsuperior sevensuperior eightsuperior ninesuperior plussuperior 207C equalsuperior ' +
  'parenleftsuperior parenrightsuperior nsuperior zeroinferior oneinferior twoinferior threeinferior fourinferior ' +
  'fiveinferior sixinferior seveninferior eightinferior nineinferior 208D parenleftinferior parenrightinferior 20A1 ' +
  'colonmonetary 20A1 colonsign cruzeiro franc afii08941 20A4 lira 20A7 peseta 20A9 won afii57636 20AA ' +
  'newsheqelsign 20AA sheqel dong euro 2103 centigrade 2105 afii61248 2105 careof 2109 fahrenheit 2111 Ifraktur ' +
  '2113 afii61289 2113 lsquare 2116 afii61352 2116 numero 2118 weierstrass 211C Rfraktur 211E prescription 2121 ' +
  'telephone 2126 Ohm 212B angstrom 212E estimated 2135 aleph 2153 onethird twothirds 215B oneeighth threeeighths ' +
  'fiveeighths seveneighths 2190 arrowleft arrowup arrowright arrowdown arrowboth arrowupdn arrowupleft ' +
  'arrowupright arrowdownright arrowdownleft 21A8 arrowupdnbse 21A8 arrowupdownbase 21B5 carriagereturn 21BC ' +
  'harpoonleftbarbup 21C0 harpoonrightbarbup 21C4 arrowrightoverleft arrowupleftofdown arrowleftoverright 21CD ' +
  'arrowleftdblstroke 21CF arrowrightdblstroke arrowdblleft 21D0 arrowleftdbl arrowdblup arrowdblright 21D2 ' +
  'dblarrowright arrowdbldown arrowdblboth 21D4 dblarrowleft 21DE pageup pagedown arrowdashleft arrowdashup ' +
  'arrowdashright arrowdashdown arrowtableft arrowtabright arrowleftwhite arrowupwhite arrowrightwhite ' +
  'arrowdownwhite capslock 2200 forall 2200 universal 2202 partialdiff existential 2203 thereexists 2205 emptyset ' +
  'increment gradient 2207 nabla element notelement 2209 notelementof 220B suchthat notcontains 220F product 2211 ' +
  'summation 2213 minusplus 2215 divisionslash 2217 asteriskmath 2219 bulletoperator radical 221D proportional ' +
  'infinity orthogonal 221F rightangle angle 2223 divides 2225 parallel notparallel logicaland logicalor ' +
  'intersection union integral dblintegral 222E contourintegral 2234 therefore because ratio proportion 223C ' +
  'similar 223C tildeoperator reversedtilde 2245 approximatelyequal 2245 congruent 2248 approxequal 224C allequal ' +
  '2250 approaches geometricallyequal approxequalorimage imageorapproximatelyequal 2260 notequal equivalence ' +
  'notidentical 2264 lessequal greaterequal lessoverequal 2282 propersubset 2282 subset propersuperset 2283 ' +
  'superset notsubset notsuperset reflexsubset 2286 subsetorequal reflexsuperset 2287 supersetorequal 2295 ' +
  'circleplus 2295 pluscircle minuscircle circlemultiply 2297 timescircle 2299 circleot 22A5 perpendicular 22C5 ' +
  'dotmath 2302 house control 2305 projective 2310 logicalnotreversed 2310 revlogicalnot 2312 arc 2318 propellor ' +
  '2320 integraltop 2320 integraltp integralbottom 2321 integralbt 2325 option deleteright clear 2329 angleleft ' +
  'angleright 2500 SF100000 2502 SF110000 250C SF010000 2510 SF030000 2514 SF020000 2518 SF040000 251C SF080000 ' +
  '2524 SF090000 252C SF060000 2534 SF070000 253C SF050000 2550 SF430000 SF240000 SF510000 SF520000 SF390000 ' +
  'SF220000 SF210000 SF250000 SF500000 SF490000 SF380000 SF280000 SF270000 SF260000 SF360000 SF370000 SF420000 ' +
  'SF190000 SF200000 SF230000 SF470000 SF480000 SF410000 SF450000 SF460000 SF400000 SF540000 SF530000 SF440000 2580 ' +
  'upblock 2584 dnblock 2588 block 258C lfblock 2590 rtblock ltshade 2591 shadelight shade 2592 shademedium dkshade ' +
  '2593 shadedark 25A0 filledbox H22073 25A3 squarewhitewithsmallblack squarehorizontalfill squareverticalfill 25A7 ' +
  'squareupperlefttolowerrightfill squareupperrighttolowerleftfill squarediagonalcrosshatchfill H18543 H18551 ' +
  'filledrect 25B2 triagup 25BA triagrt 25BC triagdn 25C4 triaglf 25C6 blackdiamond whitediamond 25C9 fisheye ' +
  'lozenge circle 25CB whitecircle dottedcircle 25CE bullseye H18533 25CF blackcircle circlewithlefthalfblack ' +
  'circlewithrighthalfblack 25D8 bulletinverse 25D8 invbullet invcircle 25E2 blacklowerrighttriangle ' +
  'blacklowerlefttriangle blackupperlefttriangle blackupperrighttriangle openbullet 25E6 whitebullet 25EF ' +
  'largecircle 260E telephoneblack 261C pointingindexleftwhite pointingindexupwhite pointingindexrightwhite ' +
  'pointingindexdownwhite 262F yinyang 263A smileface 263A whitesmilingface blacksmilingface 263B invsmileface ' +
  'compass 263C sun 2640 female 2640 venus earth male 2642 mars 2660 spade 2660 spadesuitblack heartsuitwhite ' +
  'diamondsuitwhite club 2663 clubsuitblack spadesuitwhite heart 2665 heartsuitblack diamond clubsuitwhite ' +
  'hotsprings quarternote musicalnote eighthnotebeamed 266B musicalnotedbl beamedsixteenthnotes musicflatsign 266F ' +
  'musicsharpsign 2713 checkmark FB00 ff FB03 ffi ffl';

/**
 * Built once, when the module loads. The call can stand above readRuns because function
 * declarations are hoisted, but NAMES is a const and has to be set before this line runs.
 * glyphCodePoint asks this map only after GLYPH_CODE_POINTS and accentedLetter have found nothing,
 * so an entry here can't override a name that either of those resolves.
 */
export const FURTHER_CODE_POINTS: ReadonlyMap<string, number> = readRuns(NAMES);

/**
 * Walks the words in order with a counter that a number sets and a name uses up. "0108 Ccircumflex
 * ccircumflex Cdot cdot 0110 Dcroat dcroat" gives 0x108 to 0x10B to the first four names, then
 * jumps to 0x110, so dcroat gets 0x111. Repeating a number gives one character several names: in
 * "013F Ldot 013F Ldotaccent ldot 0140 ldotaccent" the first two share 0x13F and the last two
 * 0x140. Order therefore matters: a name put into the middle of a run moves all names after it, up
 * to the next number.
 */
function readRuns(runs: string): Map<string, number> {
  // Keyed by name, since several names may share a code point but a name can have only one. If a
  // name came twice, the later code point would replace the earlier one without an error.
  const codePoints = new Map<string, number>();
  // The code point for the next name, kept from word to word. The 0 would count only for names
  // ahead of the first number, and the list opens with a number.
  let next = 0;
  // Words must be parted by exactly one space, also where two pieces of the string are joined. A
  // double space would yield an empty word, which takes a code point like a name and shifts the
  // rest of its run; a missing one would fuse two words into one. There is no dot for a gap as in
  // the tables of glyph-tables.ts: skipping a code point takes a new number.
  for (const word of runs.split(' ')) {
    // Only four digits, with capital letters, count as a number. The anchors keep names such as
    // SF100000 or H22073 from being read as one. A code point written with small letters or with
    // five digits would be stored as a name, so runs can't start above FFFF.
    if (/^[\dA-F]{4}$/.test(word)) next = Number.parseInt(word, 16);
    else codePoints.set(word, next++);
  }
  return codePoints;
}
