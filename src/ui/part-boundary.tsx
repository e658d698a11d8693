/** Keeps a part of the window that fails from taking the rest with it: the part goes, and a notice tells. */

import { Component, type ReactNode } from 'react';
import { notify } from './notify.ts';

interface PartBoundaryProps {
  children: ReactNode;
  /** Notes that the part is gone, so that it can be asked for again. */
  onGone?: () => void;
}

export class PartBoundary extends Component<PartBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch() {
    notify.error('Das ließ sich nicht anzeigen. Deine Dokumente sind davon nicht betroffen.');
    this.props.onGone?.();
  }

  override render() {
    return this.state.failed ? null : this.props.children;
  }
}
