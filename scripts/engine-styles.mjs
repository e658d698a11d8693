/** The changes to the rendering engine's style sheet, made while it is bundled. */

/** "In a box that has this picture, the input": the picture always stands before the input, so `~` says the same. */
const INPUT_BELOW_HAS = /:has\(\s*(\[data-canvas-name="\w+"\])\s*\)\s+input/g;

/** Where the engine's own window has its dialogs, bars and lists. It builds none of them on a page. */
const OWN_WINDOW = /^(#|\.(dialog|messageBar|popupMenu|toggle-button|treeView)\b)/;

/**
 * With `input` behind a `:has()`, the browser works out the style of every field again whenever an element moves on a
 * page. The engine moves one on each page three times for every key, so typing in a long form would lag.
 */
export function engineStyles() {
  return {
    postcssPlugin: 'engine-styles',
    Once(root) {
      let isEngineSheet = false;
      let isChanged = false;
      root.walkRules(/\.buttonWidgetAnnotation/, (rule) => {
        const selector = rule.selector.replace(INPUT_BELOW_HAS, ' $1 ~ input');
        isEngineSheet ||= /pdf_viewer\.css$/.test(rule.source?.input.file ?? '');
        isChanged ||= selector !== rule.selector;
        rule.selector = selector;
      });
      // Before its first page a document waits for these styles too.
      if (isEngineSheet) {
        root.walkRules((rule) => {
          const inRule = rule.parent.type === 'rule';
          if (!inRule && rule.selectors.every((selector) => OWN_WINDOW.test(selector))) rule.remove();
        });
      }
      // The engine lets the whole window follow the system: fields and scrollbars would leave the chosen colour scheme.
      if (isEngineSheet) root.walkRules(':root', (rule) => rule.walkDecls('color-scheme', (entry) => entry.remove()));
      if (isEngineSheet && !isChanged) throw new Error('The rendering engine no longer has the rule that is replaced');
    },
  };
}
