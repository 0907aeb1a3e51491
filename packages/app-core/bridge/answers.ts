/** The element of a page that holds the answers to its first requests. */
export const ANSWERS = 'answers';
