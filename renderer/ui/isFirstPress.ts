import type { KeyboardEvent, MouseEvent } from 'react';

/**
 * False for the second press of a double one. What does something at once leaves that alone: who is used to open things that way means it
 * once, and something else may lie there by then.
 */
export const isFirstPress = ({ detail }: MouseEvent | KeyboardEvent): boolean => detail <= 1;
