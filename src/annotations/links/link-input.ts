/** A link's target as it is typed in the dialog. */

import { type LinkInfo, type LinkTarget, withoutMailto } from './links.ts';

export type TypedKind = 'web' | 'mail' | 'page';

interface TypedTarget {
  kind: TypedKind;
  text: string;
}

export function targetAsTyped(target: LinkInfo['target'] | undefined): TypedTarget {
  if (target?.kind === 'page') return { kind: 'page', text: String(target.page + 1) };
  if (target?.kind !== 'uri') return { kind: 'web', text: '' };
  const text = withoutMailto(target.uri);
  return { kind: text === target.uri ? 'web' : 'mail', text };
}

/** Undefined while the text is no target of its kind. */
export function typedTarget({ kind, text }: TypedTarget, pages: number): LinkTarget | undefined {
  const trimmed = text.trim();
  if (kind === 'web') return trimmed.length > 3 ? { kind: 'uri', uri: trimmed } : undefined;
  if (kind === 'mail')
    return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(trimmed) ? { kind: 'uri', uri: `mailto:${trimmed}` } : undefined;
  const number = Number(trimmed);
  return Number.isInteger(number) && number >= 1 && number <= pages ? { kind: 'page', page: number - 1 } : undefined;
}
