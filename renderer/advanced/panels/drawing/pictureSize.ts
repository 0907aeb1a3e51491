/** A monitor's picture on the screen, in its pixels. */
export interface PictureSize {
  width: number;
  height: number;
}
