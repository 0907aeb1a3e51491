/** The event families that pages may subscribe to, each optionally followed by a colon and a name. */
const EVENT_NAME = /^(progress|settings|notify|update)(:[a-z.-]+)?$/;

export const isEventName = (name: string): boolean => EVENT_NAME.test(name);
