/** "scaleAttributeTimes" is "Scale Attribute Times". For tables of facts and options whose fields say it all. */
export const fieldTitle = (field: string): string =>
  field.replace(/^./, (first) => first.toUpperCase()).replace(/(?!^)([A-Z])/g, ' $1');
