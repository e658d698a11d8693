/**
 * The programs that judge what ours writes, and how one is run. Tests and the sweep call them through `judge.ts`.
 * Started by itself, this prints the Debian packages of those that are missing; with `--names`, all programs.
 */

import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

/** Each program with the Debian package that brings it; `npm` is installed as `.ci/run` does it. */
export const JUDGES = {
  qpdf: 'qpdf',
  pdfdetach: 'poppler-utils',
  pdffonts: 'poppler-utils',
  pdfimages: 'poppler-utils',
  pdfinfo: 'poppler-utils',
  pdfsig: 'poppler-utils',
  pdftoppm: 'poppler-utils',
  pdftotext: 'poppler-utils',
  mutool: 'mupdf-tools',
  pdftk: 'pdftk-java',
  gs: 'ghostscript',
  openssl: 'openssl',
  tiffinfo: 'libtiff-tools',
  jing: 'jing',
  xmllint: 'libxml2-utils',
  tesseract: 'tesseract-ocr-deu',
  'ooxml-validator': 'npm',
};

const OWN_PROGRAMS = fileURLToPath(new URL('../../node_modules/.bin', import.meta.url));
const TIMEOUT = 300_000;

function pathOf(program) {
  const folders = [OWN_PROGRAMS, ...(process.env.PATH ?? '').split(delimiter)];
  return folders.map((folder) => join(folder, program)).find(existsSync);
}

/** In CI none counts as missing: there a check that can't run fails. */
export function missingJudges() {
  return process.env.CI ? [] : Object.keys(JUDGES).filter((program) => !pathOf(program));
}

async function writtenFiles(folder, given) {
  const files = {};
  for (const name of await readdir(folder, { recursive: true })) {
    const path = join(folder, name);
    if (!(name in given) && (await stat(path)).isFile()) files[name] = await readFile(path, 'base64');
  }
  return files;
}

/**
 * Runs a program in a fresh folder that holds `files`. Files travel as base64, since most callers are in a browser.
 * @param {import('./judge.ts').JudgeRequest} request
 * @returns {Promise<import('./judge.ts').JudgeAnswer>}
 */
export async function answerJudgeRequest({ program, args, files }) {
  const path = program in JUDGES && pathOf(program);
  if (!path) throw new Error(`${program} is not installed (package ${JUDGES[program]})`);
  const folder = await mkdtemp(join(tmpdir(), 'parvela-judge-'));
  try {
    for (const [name, content] of Object.entries(files)) {
      await mkdir(dirname(join(folder, name)), { recursive: true });
      await writeFile(join(folder, name), content, 'base64');
    }
    // Tesseract's threads wait for each other by spinning, which takes minutes on a busy machine.
    const env = { ...process.env, OMP_THREAD_LIMIT: '1' };
    const options = { cwd: folder, env, timeout: TIMEOUT, maxBuffer: 2 ** 28 };
    const output = await new Promise((resolve, reject) => {
      const child = execFile(path, args, options, (error, stdout, stderr) => {
        if (error && typeof error.code !== 'number') reject(new Error(`${program} didn't finish: ${error.message}`));
        else resolve({ status: error?.code ?? 0, stdout, stderr });
      });
      child.stdin.end();
    });
    return { ...output, files: await writtenFiles(folder, files) };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const packages = Object.entries(JUDGES).flatMap(([program, name]) => (pathOf(program) || name === 'npm' ? [] : name));
  console.log((process.argv[2] === '--names' ? Object.keys(JUDGES) : [...new Set(packages)]).join(' '));
}
