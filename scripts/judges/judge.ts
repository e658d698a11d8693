/**
 * Lets a program that we didn't write judge what ours writes: from Node tests, browser tests, walks and sweep steps
 * alike. Where the program is missing, the test is skipped with that reason, and fails in CI.
 */

import type { JUDGES } from './programs.mjs';

export type Judge = keyof typeof JUDGES;

export interface JudgeRequest {
  program: Judge;
  args: readonly string[];
  /** Base64, by name. */
  files: Record<string, string>;
}

export interface JudgeAnswer {
  status: number;
  stdout: string;
  stderr: string;
  /** Base64, by name. */
  files: Record<string, string>;
}

export interface Verdict extends Omit<JudgeAnswer, 'files'> {
  /** What the program wrote into its folder, by name. */
  files: Record<string, Uint8Array<ArrayBuffer>>;
}

/** The way from here to the programs; the test setup and the sweep's page each bring theirs. */
interface Connection {
  missing: readonly string[];
  ask(request: JudgeRequest): Promise<JudgeAnswer>;
  skip(reason: string): never;
}

let connection: Connection;

export function connectJudges(to: Connection): void {
  connection = to;
}

/** Only for a check that is one among several of its test; `runJudge` skips by itself. Always true in CI. */
export function hasJudge(program: Judge): boolean {
  return !connection.missing.includes(program);
}

function toBase64(content: Uint8Array | string): string {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content;
  if (typeof Buffer !== 'undefined') return Buffer.from(bytes).toString('base64');
  return (bytes as Uint8Array & { toBase64(): string }).toBase64();
}

function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  if (typeof Buffer !== 'undefined') return new Uint8Array(Buffer.from(text, 'base64'));
  return (Uint8Array as typeof Uint8Array & { fromBase64(text: string): Uint8Array<ArrayBuffer> }).fromBase64(text);
}

const mapValues = <From, To>(record: Record<string, From>, change: (value: From) => To) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value)]));

/** Runs the program in a fresh folder that holds `files`: `runJudge('pdftotext', ['a.pdf', '-'], { 'a.pdf': bytes })`. */
export async function runJudge(
  program: Judge,
  args: readonly string[],
  files: Record<string, Uint8Array | string> = {},
): Promise<Verdict> {
  if (!hasJudge(program)) connection.skip(`needs ${program}`);
  const answer = await connection.ask({ program, args, files: mapValues(files, toBase64) });
  return { ...answer, files: mapValues(answer.files, fromBase64) };
}
