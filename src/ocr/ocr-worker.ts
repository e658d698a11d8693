/**
 * The recognition engine in its worker, with all its files from the program's own address. The worker is spoken to
 * directly: the engine's own client hands it out only once it is ready, so one that fails or is cancelled while
 * starting could never be ended.
 */

import { OCR_LANGUAGES } from './languages.ts';
import type { Recognition } from './words/words.ts';

/** Filled by `scripts/engine-data.mjs`. */
const OCR_PATH = '/ocr';
const LSTM_ONLY = 1;
/**
 * The Greek data asks for Ancient Greek, over which the engine loses the language chosen after it; the Italian data asks
 * for a list of words that doesn't come with it.
 */
const NO_FURTHER_FILES = 'tessedit_load_sublangs \nuser_words_suffix \n';
/**
 * Of the pictures, in dots per inch. Left to guess, the engine takes the lines of a table for parts of a drawing, and
 * reads nothing in it.
 */
export const PICTURE_DPI = 300;
/** Tells ink from paper by what surrounds it within so many inches, so that shadows and coloured paper hide no text. */
const BY_SURROUNDINGS = { thresholding_method: '2', thresholding_window_size: '0.08' };
const SEGMENTATION = { page: '3', line: '7' };

export const OCR_FAILURE = 'Die Texterkennung hat nicht geklappt. Lade die Seite neu und versuche es noch einmal.';

/** A file of the engine couldn't be fetched; reloading the page won't help. */
export class OcrLoadError extends Error {
  constructor(what: string, cause?: unknown) {
    super(`${what} ließ sich nicht laden. Beim ersten Gebrauch ist dafür eine Internetverbindung nötig.`, { cause });
  }
}

export interface OcrWorker {
  languages: readonly string[];
  /** One picture file at a time. Its bytes are handed over. */
  recognize(image: Uint8Array<ArrayBuffer>, shows: keyof typeof SEGMENTATION): Promise<Recognition>;
}

interface EngineMessage {
  status: 'resolve' | 'reject' | 'progress';
  data: unknown;
}

/**
 * Packed, or unpacked on the way, when it begins with the number of its parts. The desktop host and many servers answer
 * for a missing file with the start page, and the engine would take that too and then find no word.
 */
function isTrainedData([first, second]: Uint8Array): boolean {
  return (first === 0x1f && second === 0x8b) || (first === 24 && second === 0);
}

async function fetchLanguage(code: string, signal: AbortSignal) {
  try {
    const response = await fetch(`${OCR_PATH}/${code}.traineddata.gz`, { signal });
    const data = new Uint8Array(await response.arrayBuffer());
    if (!response.ok || !isTrainedData(data)) throw new Error(`No trained data, status ${response.status}`);
    return { code, data };
  } catch (error) {
    signal.throwIfAborted();
    const label = OCR_LANGUAGES.find((language) => language.code === code)?.label ?? code;
    throw new OcrLoadError(`Die Sprache „${label}“`, error);
  }
}

/** `onProgress` gets 0 to 1 for the page being recognised. The signal ends the worker, also while it starts. */
export async function createOcrWorker(
  languages: readonly string[],
  onProgress?: (fraction: number) => void,
  signal?: AbortSignal,
): Promise<OcrWorker> {
  signal?.throwIfAborted();
  const worker = new Worker(`${OCR_PATH}/worker.min.js`);
  const life = new AbortController();
  let waiting: { resolve(data: unknown): void; reject(reason: unknown): void } | undefined;
  let isPage = true;
  const end = (reason?: unknown) => {
    life.abort(reason);
    worker.terminate();
    waiting?.reject(life.signal.reason);
  };
  signal?.addEventListener('abort', () => end(signal.reason), { signal: life.signal });
  worker.onerror = (cause) => end(new Error(OCR_FAILURE, { cause }));
  worker.onmessage = ({ data: { status, data } }: MessageEvent<EngineMessage>) => {
    if (status === 'resolve') waiting?.resolve(data);
    else if (status === 'reject') end(new Error(OCR_FAILURE, { cause: data }));
    else {
      const stage = data as { status: string; progress: number };
      if (isPage && stage.status === 'recognizing text') onProgress?.(stage.progress);
    }
  };
  const ask = (action: string, payload: object, transfer: Transferable[] = []) =>
    new Promise((resolve, reject) => {
      life.signal.throwIfAborted();
      waiting = { resolve, reject };
      worker.postMessage({ workerId: 'ocr', jobId: action, action, payload }, transfer);
    });

  try {
    const [langs] = await Promise.all([
      Promise.all(languages.map((code) => fetchLanguage(code, life.signal))),
      ask('load', { options: { lstmOnly: true, corePath: OCR_PATH } }).catch((error) => {
        throw new OcrLoadError('Die Texterkennung', error);
      }),
    ]);
    const buffers = langs.map(({ data }) => data.buffer);
    await ask('loadLanguage', { langs, options: { cacheMethod: 'none', lstmOnly: true } }, buffers);
    await ask('initialize', { langs: languages.join('+'), oem: LSTM_ONLY, config: NO_FURTHER_FILES });
    await ask('setParameters', {
      // Without a file for them, the engine's remarks on every page land in the console as errors.
      params: {
        preserve_interword_spaces: '1',
        user_defined_dpi: String(PICTURE_DPI),
        ...BY_SURROUNDINGS,
        debug_file: '/dev/null',
      },
    });
  } catch (error) {
    end(error);
    signal?.throwIfAborted();
    // A worker whose script didn't load also calls off the fetching of the languages.
    throw error instanceof Error && error.cause instanceof Event ? new OcrLoadError('Die Texterkennung', error) : error;
  }
  return {
    languages,
    recognize(image, shows) {
      isPage = shows === 'page';
      const options = { tessedit_pageseg_mode: SEGMENTATION[shows] };
      const output = { text: false, blocks: true, hocr: isPage && languages.length > 1 };
      return ask('recognize', { image, options, output }, [image.buffer]) as Promise<Recognition>;
    },
  };
}
