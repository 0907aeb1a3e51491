import { tabbable } from './focus';

/** What differs by less is only rounded in another way. Pixels. */
const ROUNDING = 1;

/** For tests: controls whose focus ring somebody who works by keyboard doesn't see whole, since a box around them cuts it off. */
export function cutRings(within: Element = document.body): string[] {
  return tabbable(within).flatMap((control) => {
    control.focus({ focusVisible: true });
    const { outlineStyle, outlineWidth, outlineOffset } = getComputedStyle(control);
    if (outlineStyle === 'none') return [];
    const reach = Number.parseFloat(outlineWidth) + Number.parseFloat(outlineOffset);
    const ring = control.getBoundingClientRect();
    for (let around = control.parentElement; around; around = around.parentElement) {
      const { overflow, contain } = getComputedStyle(around);
      if (overflow === 'visible' && !/paint|strict|content/.test(contain)) continue;
      const box = around.getBoundingClientRect();
      const room = [ring.left - box.left, box.right - ring.right, ring.top - box.top, box.bottom - ring.bottom];
      // What is cut off itself, such as a clip that begins out of sight, shows the rest.
      if (Math.min(...room) > -ROUNDING && Math.min(...room) < reach - ROUNDING) return [`${control.ariaLabel ?? control.textContent} in ${around.className}`];
    }
    return [];
  });
}
