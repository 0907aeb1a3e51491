/**
 * Tooltips for the whole page. An element asks for one with `data-tip="text"`; a text that was cut with an ellipsis
 * (class `mv-cut`) gets its own words as a tooltip.
 */

/** How long the pointer or the focus rests before a tooltip shows, in ms; right after another one, its neighbour's comes at once. */
const DELAY = 500;
const AGAIN = 300;
/** Pixels between a tooltip and its element, and to the window's edges. */
const GAP = 6;

let tip: HTMLElement | undefined;
let owner: Element | null = null;
let timer = 0;
let hiddenAt = -Infinity;
let wanted = true;
/** From a drop until the pointer moves, the browser takes it for where the drag began. */
let isLost = false;
/** Of the pointer, in pixels from the window's left edge. */
let pointerX = 0;

/** Whether tooltips show at all; a preference. */
export function setTooltips(shown: boolean): void {
  wanted = shown;
  if (!shown) hide();
}

function listen(): void {
  document.addEventListener('pointerover', (event) => { if (!isLost) rest(event.target); });
  window.addEventListener('dragend', () => { isLost = true; }, true);
  window.addEventListener('pointermove', (event) => {
    pointerX = event.clientX;
    if (isLost) rest(event.target);
    isLost = false;
  }, { capture: true, passive: true });
  document.addEventListener('focusin', (event) => {
    if (event.target instanceof Element && event.target.matches(':focus-visible')) rest(event.target);
  });
  for (const type of ['pointerdown', 'keydown', 'focusout', 'dragstart'] as const) {
    window.addEventListener(type, hide, { capture: true, passive: true });
  }
  window.addEventListener('wheel', () => {
    hide();
    // Whatever scrolls past the pointer is nobody's neighbour.
    hiddenAt = -Infinity;
  }, { capture: true, passive: true });
  document.addEventListener('pointerleave', () => rest(null));
}

/** What has the tooltip of an element. The words of a select never are a target themselves. */
function ownerOf(target: EventTarget | null): Element | null {
  if (!(target instanceof Element)) return null;
  return target.closest('[data-tip], .mv-cut') ?? (target instanceof HTMLSelectElement ? target.querySelector('.mv-cut') : null);
}

function rest(target: EventTarget | null): void {
  const next = ownerOf(target);
  if (next === owner) return;
  hide();
  owner = next;
  if (next && wanted) timer = window.setTimeout(() => show(next), performance.now() - hiddenAt < AGAIN ? 0 : DELAY);
}

function hide(): void {
  clearTimeout(timer);
  if (!tip) return;
  if (owner?.getAttribute('aria-describedby') === tip.id) owner.removeAttribute('aria-describedby');
  tip.remove();
  tip = undefined;
  hiddenAt = performance.now();
}

function show(element: Element): void {
  const text = element.getAttribute('data-tip') ?? (element.scrollWidth > element.clientWidth ? element.textContent : '');
  if (!text || !element.isConnected) return;
  tip = Object.assign(document.createElement('div'), { className: 'mv-tip', id: 'mv-tip', role: 'tooltip', textContent: text });
  document.body.append(tip);
  const around = element.getBoundingClientRect();
  const { width, height } = tip.getBoundingClientRect();
  const middle = (Math.max(0, around.left) + Math.min(window.innerWidth, around.right)) / 2;
  // Something long, such as a clip, has it where the pointer is.
  const center = element.matches(':hover') ? Math.max(pointerX - width / 2, Math.min(pointerX + width / 2, middle)) : middle;
  const left = Math.min(center - width / 2, window.innerWidth - width - GAP);
  const below = around.bottom + GAP;
  tip.style.left = `${Math.max(GAP, left)}px`;
  tip.style.top = `${below + height + GAP > window.innerHeight ? around.top - GAP - height : below}px`;
  const named = element.getAttribute('aria-label') === text;
  if (!named && !element.hasAttribute('aria-describedby')) element.setAttribute('aria-describedby', tip.id);
}

if (typeof document !== 'undefined') listen();
