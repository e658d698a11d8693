/**
 * The questions that stop a task until the person answers: a document's password, a choice, a certificate file.
 * Callers await the answer; the dialogs show what is pending here and give exactly one answer through `resolve`.
 */

import type { ButtonVariant } from './controls/button.tsx';
import { createStore } from './create-store.ts';

export interface PasswordPrompt {
  /** The document's name. */
  name: string;
  /** The last password was wrong. */
  wrong: boolean;
  resolve: (password: string | null) => void;
}

export interface ConfirmChoice {
  /** Given back when chosen. */
  key: string;
  label: string;
  /** `secondary` when absent. */
  variant?: ButtonVariant;
}

export interface ConfirmPrompt {
  title: string;
  body: string;
  choices: ConfirmChoice[];
  resolve: (key: string | null) => void;
}

interface CertificateAnswer {
  file: Uint8Array;
  fileName: string;
  password: string;
}

export interface CertificatePrompt {
  /** The document's name. */
  name: string;
  /** Why the last try failed. */
  error?: string;
  resolve: (answer: CertificateAnswer | null) => void;
}

/** A PIN or a one-time password that was refused. */
export interface SecretPrompt {
  title: string;
  label: string;
  error: string;
  resolve: (secret: string | null) => void;
}

interface PromptState {
  secret: SecretPrompt | null;
  password: PasswordPrompt | null;
  confirm: ConfirmPrompt | null;
  certificate: CertificatePrompt | null;
}

export const promptStore = createStore<PromptState>(() => ({
  secret: null,
  password: null,
  confirm: null,
  certificate: null,
}));

/** Each kind asks one question at a time. The first of a list is on the screen, the others wait for its answer. */
const questions: Record<keyof PromptState, object[]> = { secret: [], password: [], confirm: [], certificate: [] };

function ask<Answer>(kind: keyof PromptState, question: object, signal?: AbortSignal): Promise<Answer | null> {
  const queue = questions[kind];
  const showFirst = () => promptStore.setState({ [kind]: queue[0] });
  return new Promise((answer) => {
    const prompt = {
      ...question,
      resolve: (value: Answer | null) => {
        // A dialog may answer twice, for instance when Escape follows a press on its button.
        if (promptStore.getState()[kind] !== prompt) return;
        promptStore.setState({ [kind]: null });
        queue.shift();
        // The pause lets the answered dialog leave the screen, so that the next one starts with empty fields.
        if (queue.length > 0) setTimeout(showFirst);
        answer(value);
      },
    };
    signal?.addEventListener('abort', () => prompt.resolve(null));
    queue.push(prompt);
    if (queue.length === 1) showFirst();
  });
}

/** The typed password, or null when the person cancels. */
export function askPassword(name: string, wrong = false): Promise<string | null> {
  return ask('password', { name, wrong });
}

/** What was typed, or null when the person cancels. */
export function askSecret(question: Omit<SecretPrompt, 'resolve'>): Promise<string | null> {
  return ask('secret', question);
}

/** The key of the chosen button, or null when the question is closed without a choice, as `signal` does. */
export function askConfirm(
  title: string,
  body: string,
  choices: ConfirmChoice[],
  signal?: AbortSignal,
): Promise<string | null> {
  return ask('confirm', { title, body, choices }, signal);
}

/** A certificate file with its password, or null when the person cancels. */
export function askCertificate(name: string, error?: string): Promise<CertificateAnswer | null> {
  return ask('certificate', { name, error });
}
