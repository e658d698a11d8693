/**
 * Safari forgets a signal made by `AbortSignal.any` once nobody holds it, even if listeners are to end with it. They then
 * go on for good, such as those of the engine that follow a drag. It keeps a signal whose own end is listened for.
 */
export function keepCombinedSignals(): void {
  const combine = AbortSignal.any.bind(AbortSignal);
  AbortSignal.any = (signals) => {
    const combined = combine(signals);
    combined.addEventListener('abort', () => {}, { once: true });
    return combined;
  };
}
