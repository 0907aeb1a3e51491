/**
 * For tests in "en-XA" and "ar-XB", in which every translated text has accents: texts of the page without them, also where
 * one stands within a translated text. `names` are those of the film, of products and of codes. It also runs inside a page that
 * it was sent to, so it uses nothing from outside.
 */
export function untranslated(names: readonly string[]): string[] {
  const found = new Set<string>();
  const look = (text: string | null) => {
    const rest = names.reduce((left, name) => left.replaceAll(name, ''), text ?? '');
    // The letters that "en-XA" accents.
    if (/[a-pr-uwyzACDEINOSUY]{2}/.test(rest)) found.add(text!.trim());
  };
  for (const element of document.querySelectorAll('body *:not(style, script)')) {
    for (const node of element.childNodes) if (node.nodeType === Node.TEXT_NODE) look(node.nodeValue);
    for (const name of ['aria-label', 'aria-description', 'aria-valuetext', 'title', 'placeholder', 'alt', 'data-tip']) look(element.getAttribute(name));
  }
  return [...found];
}
