declare module 'smpte-timecode' {
  /** Reads as its text. */
  export default function Timecode(frames: number, rate: [num: number, den: number], dropFrame: boolean): object;
}
