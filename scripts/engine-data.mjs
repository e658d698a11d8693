/**
 * Copies what the rendering engine reads while it runs to `public/engine`: its worker, character maps, standard fonts, colour
 * profiles, image decoders, annotation icons, and the German texts of its controls. The recognition engine and its
 * languages go to `public/ocr`.
 */

import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { minifySync } from 'vite';
import { withAllAttachments } from './engine-attachments.mjs';
import { withoutHiddenBlanks, withSpacedWords } from './engine-blanks.mjs';
import { WORD_LIST, withoutBrotliWords } from './engine-brotli.mjs';
import { withFramedTexts } from './engine-callouts.mjs';
import { withNamedComments } from './engine-comments.mjs';
import { withoutStruckLetters } from './engine-doubles.mjs';
import {
  withBuiltInCodes,
  withFullTables,
  withUnknownBases,
  withWindowsCodes,
  withWindowsNames,
} from './engine-encodings.mjs';
import {
  withCompleteFormData,
  withEntryKinds,
  withFormattedEntries,
  withPasswordFields,
  withTypedNumbers,
} from './engine-form-data.mjs';
import { withFormParts } from './engine-form-parts.mjs';
import { withFormRows } from './engine-form-rows.mjs';
import { withForeignValues, withUndrawnButtons, withUndrawnEntries } from './engine-form-values.mjs';
import { withNamedGlyphs } from './engine-glyphs.mjs';
import { withHiddenObjects } from './engine-hidden.mjs';
import { withKeysInBytes } from './engine-keys.mjs';
import { LATE_PARTS, withoutLateParts } from './engine-late-parts.mjs';
import { TEX_LETTERS, withLetterVariants, withTexLetters } from './engine-letters.mjs';
import { withLigatureLetters } from './engine-ligatures.mjs';
import { withPicturesInTurn, withReadyPictures } from './engine-pictures.mjs';
import { withLateLetters, withUnnamedParts } from './engine-places.mjs';
import { withFittingProfiles } from './engine-profiles.mjs';
import { withoutLostLocks, withWrongGenerations } from './engine-references.mjs';
import { withAppendedOnly, withShortRequests } from './engine-saving.mjs';
import { SIGN_NAMES, withDingbats, withSignNames, withSymbolCodes } from './engine-signs.mjs';
import { withClosedPolygons, withClouds, withLineEnds, withNamedStamps, withShapeLines } from './engine-stamps.mjs';
import { withDamageNoted, withOpenEndedStreams, withWholeInlinePictures } from './engine-streams.mjs';
import { withFirstLines } from './engine-text-boxes.mjs';
import { withTileSteps } from './engine-tilings.mjs';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');

/**
 * Paths within the engine's package. Only the last part of each is kept in the target, so
 * `web/images` becomes `images`.
 */
const FOLDERS = ['cmaps', 'standard_fonts', 'iccs', 'wasm', 'web/images'];

/** In one step, because a server that runs may be reading the file. */
function replaceFile(file, content) {
  // The process number keeps two runs at once from writing to the same temporary file. It lies
  // beside the target because a rename replaces a file in one step only within one file system.
  const next = `${file}.${process.pid}`;
  writeFileSync(next, content);
  renameSync(next, file);
}

/** Smaller by a little than what the library's own minifier leaves. */
function minified(script) {
  const { code, errors } = minifySync('worker.mjs', script, { module: true });
  // A patch that leaves broken syntax behind stops here, before its script is written.
  if (errors.length) throw new Error(`The rendering engine's worker can't be read: ${errors[0].message}`);
  return code;
}

/**
 * Does the costly work only when the engine's version or one of the patches has changed, which
 * `version.txt` tells by a hash. The German texts are copied before that check, so a change to
 * them arrives on every run.
 */
function copyRenderingData() {
  const source = join(ROOT, 'node_modules/pdfjs-dist');
  const target = join(ROOT, 'public/engine');
  const stamp = join(target, 'version.txt');
  const { version } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'));
  mkdirSync(join(target, 'l10n'), { recursive: true });
  cpSync(join(ROOT, 'data/l10n'), join(target, 'l10n'), { recursive: true });
  writeFileSync(join(target, 'l10n/index.json'), JSON.stringify({ de: 'de/viewer.ftl' }));

  // This script matches the pattern as well, so a new order of the patches below also changes the
  // hash. The names are sorted because the order of a folder's listing isn't guaranteed.
  const patches = readdirSync(import.meta.dirname).filter((file) => /^engine-.*\.mjs$/.test(file));
  const scripts = patches.sort().map((file) => readFileSync(join(import.meta.dirname, file), 'utf8'));
  const all = [version, ...scripts, JSON.stringify([SIGN_NAMES, TEX_LETTERS])];
  const state = createHash('sha256').update(all.join('\n')).digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  for (const folder of FOLDERS) {
    cpSync(join(source, folder), join(target, basename(folder)), { recursive: true });
  }
  const worker = readFileSync(join(source, 'build/pdf.worker.min.mjs'), 'utf8');
  // The innermost call runs first, here `mendedWorker`, and each patch searches the text that the
  // ones before it have left. Whoever moves or adds one must check that its patterns still match
  // at that place.
  const withEntries = withPasswordFields(withCompleteFormData(withFormattedEntries(mendedWorker(worker))));
  const withForms = withFormRows(withFormParts(withEntryKinds(withTypedNumbers(withEntries))));
  const signs = withSignNames(withLigatureLetters(withTexLetters(withLetterVariants(withForeignValues(withForms)))));
  const mended = withDingbats(withSymbolCodes(signs));
  const lettered = withNamedGlyphs(
    withUnknownBases(withWindowsNames(withFullTables(withWindowsCodes(withBuiltInCodes(mended))))),
  );
  const shaped = withShapeLines(withNamedStamps(withTileSteps(lettered)));
  const drawn = withPicturesInTurn(
    withReadyPictures(withFittingProfiles(withUndrawnButtons(withUndrawnEntries(shaped)))),
  );
  const commented = withNamedComments(withFramedTexts(withClouds(withLineEnds(withClosedPolygons(drawn)))));
  const streams = withWholeInlinePictures(withOpenEndedStreams(withDamageNoted(withFirstLines(commented))));
  const opened = withHiddenObjects(
    withAllAttachments(withKeysInBytes(withoutLostLocks(withWrongGenerations(streams)))),
  );
  // This patch comes last because it gives an object with the script and the word list, while the
  // others take and give plain text.
  const { worker: script, words } = withoutBrotliWords(
    withAppendedOnly(
      withShortRequests(
        withUnnamedParts(withLateLetters(withSpacedWords(withoutHiddenBlanks(withoutStruckLetters(opened))))),
      ),
    ),
  );
  // The worker looks for the list beside itself, so both must lie in the same folder.
  replaceFile(join(target, WORD_LIST), words);
  const { early, late, lateName } = withoutLateParts(script);
  // Late parts under another name are left from earlier runs. The one with the current name stays
  // until it is replaced in one step, so it is never missing in between.
  for (const file of readdirSync(target)) if (LATE_PARTS.test(file) && file !== lateName) rmSync(join(target, file));
  replaceFile(join(target, lateName), minified(late));
  // Written after the word list and the late part, so that a new worker doesn't appear before the
  // files cut out of it.
  replaceFile(join(target, `worker-${version}.mjs`), minified(early));
  // The stamp comes last: if anything above fails, the old one stays, and the next run does the
  // work again.
  replaceFile(stamp, state);
}

function copyRecognitionData() {
  const target = join(ROOT, 'public/ocr');
  const inPackage = (...path) => join(ROOT, 'node_modules', ...path);
  // Each language package that is installed counts, so adding one to the dependencies is enough to
  // have it copied.
  const languages = readdirSync(inPackage('@tesseract.js-data'));
  const packages = ['tesseract.js', 'tesseract.js-core', ...languages.map((code) => `@tesseract.js-data/${code}`)];
  const versionOf = (name) => JSON.parse(readFileSync(inPackage(name, 'package.json'), 'utf8')).version;
  // One line for each package with its version. A language that is added or removed changes this
  // text as well, and so leads to a new copy.
  const state = packages.map((name) => `${name} ${versionOf(name)}`).join('\n');
  const stamp = join(target, 'version.txt');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  const files = [
    'tesseract.js/dist/worker.min.js',
    // The worker picks the one that the processor can run.
    ...['', '-simd', '-relaxedsimd'].map((kind) => `tesseract.js-core/tesseract-core${kind}-lstm.wasm.js`),
    ...languages.map((code) => `@tesseract.js-data/${code}/4.0.0_best_int/${code}.traineddata.gz`),
  ];
  // All files land side by side under their bare names, which differ by the kind of core or the
  // language code. A missing file throws, and the stamp below isn't written.
  for (const file of files) cpSync(inPackage(file), join(target, basename(file)));
  writeFileSync(stamp, state);
}

/**
 * The engine draws a text box without an appearance in a made-up font, and keeps a reference into the first such
 * document for all later ones of its worker. There, and after every edit, the box would stay empty.
 */
function mendedWorker(code) {
  // Whatever short name the class has before `._fontDescriptorRef`, the reference now hangs on the
  // document's own `xref`, so each document gets its own. This must run only once on a script: a
  // second pass would match `xref._fontDescriptorRef` and turn it into
  // `this.this.xref._fontDescriptorRef`.
  const mended = code.replace(/[\w$]+\._fontDescriptorRef\b/g, 'this.xref._fontDescriptorRef');
  // `replace` gives the same text back when nothing matches, which would otherwise pass unnoticed.
  if (mended === code) throw new Error('The rendering engine no longer has _fontDescriptorRef');
  return mended;
}

/**
 * Each of the two has its own folder and stamp, so a new version of one engine doesn't cause the
 * other to be copied again.
 */
export function copyEngineData() {
  copyRenderingData();
  copyRecognitionData();
}
