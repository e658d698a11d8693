/** The policy and a document's level under it, for the views that show them. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect } from 'react';
import { useLoaded } from '../../ui/use-loaded.ts';
import { policyStore } from './policy-store.ts';
import { readViewerProtectionLevel } from './protection-level.ts';

export function usePolicy() {
  useEffect(() => void policyStore.getState().load(), []);
  return policyStore();
}

export function useLevel(proxy: PDFDocumentProxy) {
  const { policy, error, loaded } = usePolicy();
  const { value: own, loading } = useLoaded(() => readViewerProtectionLevel(proxy), [proxy], { keep: true });
  const level = own ?? policy.standard;
  return {
    policy,
    /** What the document itself says; undefined when it has no level. */
    own,
    level,
    rule: policy.stufen[level],
    isKnown: loaded && !loading,
    policyError: error && `Die Richtlinie der Organisation ließ sich nicht lesen: ${error} Es gilt der Standard.`,
  };
}
