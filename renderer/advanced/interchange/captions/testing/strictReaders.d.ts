declare module 'webvtt-parser' {
  export interface VttNode {
    value?: string;
    children?: VttNode[];
  }

  const webvtt: {
    WebVTTParser: new (entities: Readonly<Record<string, string>>) => {
      parse(text: string, mode: 'subtitles'): {
        cues: { startTime: number; endTime: number; alignment: string; textPosition: unknown; linePosition: unknown; tree: VttNode }[];
        errors: { line: number; message: string }[];
      };
    };
  };
  export default webvtt;
}

declare module 'imsc/src/main/js/doc.js' {
  const imscDoc: { fromXML(text: string, reporter: object): { getMediaTimeEvents(): number[] } };
  export default imscDoc;
}

declare module 'imsc/src/main/js/isd.js' {
  export interface ShownNode {
    kind?: string;
    text?: string;
    contents?: ShownNode[];
  }

  const imscISD: { generateISD(document: object, seconds: number, reporter: object): ShownNode };
  export default imscISD;
}
