import type { MainContext, Services } from '../context';

/** Joins the areas of requests. */
export function createServices(_context: MainContext): Services {
  return { handlers: {}, isBusy: () => Promise.resolve(false), dispose: () => Promise.resolve() };
}
