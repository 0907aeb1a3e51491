/**
 * One area of requests: name → handler. A handler takes one payload from the window, checks it, and answers one result
 * or throws an error whose message is fit to show.
 */
export type RequestHandlers = Record<string, (payload: unknown) => unknown>;
