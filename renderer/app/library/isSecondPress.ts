import type { KeyboardEvent, MouseEvent } from 'react';

/** Whether an event is the second press of a double one. Who is used to open things that way means one addition. */
export const isSecondPress = ({ detail }: MouseEvent | KeyboardEvent): boolean => detail > 1;
