/** A moment of today as the system writes it. `at`: milliseconds since the epoch. */
export const timeOfDay = (at: number): string => new Date(at).toLocaleTimeString();
