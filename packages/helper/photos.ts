/** Still pictures, told by their file ending as the window does. */
export const isPhoto = (file: string): boolean => /\.(jpe?g|jfif|png|webp|bmp|tiff?|jp2|dpx|exr|tga|psd|hei[cf]|avif)$/i.test(file);
