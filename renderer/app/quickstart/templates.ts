import { t } from '../../../packages/app-core/i18n/translator';
import type { ShapeId } from '../../../src/core/model/project';

/** A title of a template: one of the text styles with its words. */
export interface TemplateTitle {
  style: string;
  text: string;
}

/** A ready start: how the person's own pictures become a film. */
export interface ProjectTemplate {
  id: string;
  name: string;
  text: string;
  shape: ShapeId;
  /** Of the looks. */
  look: string;
  /** Of the simple transitions. */
  transition: string;
  intro: TemplateTitle;
  outro?: TemplateTitle;
  photoSeconds: number;
  /** Photos zoom and drift slowly. */
  kenBurns: boolean;
  /** Pictures of another shape lie over a blurred copy of themselves. */
  blurBars?: boolean;
  /** Shots follow the beats when there is music. */
  beat?: boolean;
}

export const TEMPLATES: readonly ProjectTemplate[] = [
  {
    id: 'holiday', name: t('Holiday recap'), text: t('Warm colours, soft dissolves, a title to open and close.'),
    shape: '16:9', look: 'warm', transition: 'dissolve', photoSeconds: 4, kenBurns: true,
    intro: { style: 'title-clean', text: t('Our holiday') }, outro: { style: 'title-serif', text: t('Until next time') },
  },
  {
    id: 'travel-vertical', name: t('Travel story'), text: t('Vertical for Shorts and Reels, blurred bars, quick cuts.'),
    shape: '9:16', look: 'vivid', transition: 'slide-up', photoSeconds: 2.5, kenBurns: true, blurBars: true, beat: true,
    intro: { style: 'title-bold', text: t('Where to next?') },
  },
  {
    id: 'birthday', name: t('Birthday'), text: t('Bright, playful titles that pop in.'),
    shape: '16:9', look: 'bright', transition: 'zoom', photoSeconds: 3, kenBurns: true,
    intro: { style: 'title-marker', text: t('Happy birthday!') }, outro: { style: 'title-bold', text: t('Make a wish') },
  },
  {
    id: 'wedding', name: t('Wedding'), text: t('Faded film, elegant titles, long dissolves.'),
    shape: '16:9', look: 'faded', transition: 'white', photoSeconds: 5, kenBurns: true,
    intro: { style: 'title-serif', text: t('Anna and Sam') }, outro: { style: 'title-serif', text: t('Forever') },
  },
  {
    id: 'year-review', name: t('Year in review'), text: t('Month titles, punchy cuts to the music.'),
    shape: '16:9', look: 'teal', transition: 'push', photoSeconds: 2, kenBurns: true, beat: true,
    intro: { style: 'title-bold', text: t('Our year') }, outro: { style: 'title-clean', text: t('Here is to next year') },
  },
  {
    id: 'sports', name: t('Sports highlights'), text: t('Vivid colour and fast cuts on the beat.'),
    shape: '16:9', look: 'vivid', transition: 'wipe', photoSeconds: 1.5, kenBurns: false, beat: true,
    intro: { style: 'title-bold', text: t('Game day') },
  },
  {
    id: 'product', name: t('Product showcase'), text: t('Square for posts, clean titles, calm moves.'),
    shape: '1:1', look: 'bright', transition: 'dissolve', photoSeconds: 3, kenBurns: true,
    intro: { style: 'title-clean', text: t('Meet the new') }, outro: { style: 'lower-simple', text: t('Available now') },
  },
  {
    id: 'recipe', name: t('Recipe'), text: t('Step titles at the bottom of the picture.'),
    shape: '4:5', look: 'warm', transition: 'dissolve', photoSeconds: 4, kenBurns: true,
    intro: { style: 'title-type', text: t('Tonight we cook') },
  },
  {
    id: 'home-tour', name: t('Home tour'), text: t('Slow moves through every room, place and date.'),
    shape: '16:9', look: 'bright', transition: 'slide-left', photoSeconds: 5, kenBurns: true,
    intro: { style: 'title-serif', text: t('Welcome home') }, outro: { style: 'lower-place', text: t('Book a viewing') },
  },
  {
    id: 'tutorial', name: t('How-to'), text: t('Plain look, subtitles style for each step.'),
    shape: '16:9', look: 'none', transition: 'black', photoSeconds: 4, kenBurns: false,
    intro: { style: 'title-clean', text: t('How to') },
  },
  {
    id: 'story', name: t('Instagram story'), text: t('Vertical, big words, a beat for every shot.'),
    shape: '9:16', look: 'moody', transition: 'spin', photoSeconds: 2, kenBurns: true, blurBars: true, beat: true,
    intro: { style: 'cap-big', text: t('Today') },
  },
  {
    id: 'memories', name: t('Memories slideshow'), text: t('Photos with slow moves and vintage colour.'),
    shape: '16:9', look: 'vintage', transition: 'dissolve', photoSeconds: 5, kenBurns: true,
    intro: { style: 'title-serif', text: t('Memories') }, outro: { style: 'title-serif', text: t('With love') },
  },
];
