/** TODO */
export function addPictureLayer(_graphicId: string): void {}
