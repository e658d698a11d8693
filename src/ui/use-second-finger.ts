/** Two fingers zoom: what the first one has begun to drag is dropped. */

import { useEffect, useEffectEvent } from 'react';

export function useSecondFinger(isDragging: boolean, drop: () => void): void {
  const dropNow = useEffectEvent(drop);
  useEffect(() => {
    if (!isDragging) return;
    const press = ({ isPrimary, pointerType }: PointerEvent) => {
      if (pointerType === 'touch' && !isPrimary) dropNow();
    };
    window.addEventListener('pointerdown', press, true);
    return () => window.removeEventListener('pointerdown', press, true);
  }, [isDragging]);
}
