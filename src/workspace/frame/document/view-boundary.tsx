/** Keeps a view that fails, or that can't be loaded, from taking the window and everybody's unsaved work with it. */

import { Component, type ReactNode } from 'react';
import { Button } from '../../../ui/controls/button.tsx';
import { EmptyState } from '../../../ui/controls/empty-state.tsx';

interface ViewBoundaryProps {
  children: ReactNode;
  /** Closes what failed. */
  onClose: () => void;
}

export class ViewBoundary extends Component<ViewBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <div role="alert" className="grid h-full place-items-center p-6">
        <div className="flex flex-col items-center gap-4">
          <EmptyState title="Das ließ sich nicht anzeigen">Deine Dokumente sind davon nicht betroffen.</EmptyState>
          <Button onClick={this.props.onClose}>Schließen</Button>
        </div>
      </div>
    );
  }
}
