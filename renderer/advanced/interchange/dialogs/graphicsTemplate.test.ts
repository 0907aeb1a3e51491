/*
 * Takes a title out of one project as template text and installs it in another, then feeds the
 * parser text that it has to refuse. Every case starts from the same template, whose JSON is
 * changed by replacing strings. These replacements depend on how the text is laid out, such as the
 * one space after a colon.
 */
import { expect, test } from 'vitest';
import { createProject } from '../../../../src/core/model/project';
import { rational } from '../../../../src/core/time/rational';
import { itemDurationFrames } from '../../../model/timeline/items';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { addTitleItem } from '../../../model/titles/placeTitle';
import { saveTextStyle } from '../../../model/titles/textStyles';
import { titleRate } from '../../../model/titles/titleMoment';
import { graphicsTemplateText, installGraphicsTemplate, parseGraphicsTemplate } from './graphicsTemplate';

/** Ten seconds at another rate than films usually have. */
const LONG = { duration: 500, timebase: rational(50) };

/**
 * The title's item is added before the text is made, because the duration and rate in the file are
 * taken from that item.
 */
function template() {
  const project = createProject('From');
  const graphic = createGraphic('Lower third');
  graphic.layers.push(createLayer('text'));
  const style = saveTextStyle(project, graphic.layers[0]!, 'Names');
  addTitleItem(project, graphic, { name: 'Lower third', ...LONG });
  return { graphic, style, text: graphicsTemplateText(project, graphic.id, 'Names in gold', project.textStyles) };
}

test('a title goes into another project, each time anew, and its styles replace those with their ids', () => {
  const { graphic, style, text } = template();
  const project = createProject('To');
  // An older style under the same id, which the installing has to replace.
  project.textStyles[style.id] = { ...style, name: 'Older' };
  // Version 7 is accepted like 1: the parser looks at the kind and the content, not at the
  // version.
  for (const version of [1, 7]) installGraphicsTemplate(project, parseGraphicsTemplate(text.replace('"version": 1', `"version": ${version}`))!, project.rootBinId);
  const items = project.items[project.rootBinId]!.children!.map((id) => project.items[id]!);
  // The name is that of the template, not Lower third, as the graphic in it is called.
  expect(items.map(({ kind, name }) => [kind, name])).toEqual([['graphic', 'Names in gold'], ['graphic', 'Names in gold']]);
  // Its keyframes reach as far as they did, and run as fast.
  expect(items.map((item) => itemDurationFrames(project, item, rational(25)))).toEqual([250, 250]);
  // The title keeps counting at 50 although it is asked about for 25. That is why its 500 frames
  // were 250 above: ten seconds both times.
  expect(items.map((item) => titleRate(item, rational(25)))).toEqual([rational(50), rational(50)]);
  const graphics = items.map(({ graphicId }) => project.graphics[graphicId!]!);
  // A set drops duplicates, so 3 means that both copies have ids of their own, different from the
  // original's.
  expect(new Set([graphic.id, ...graphics.map(({ id }) => id)]).size).toBe(3);
  for (const installed of graphics) expect(installed).toEqual({ ...graphic, id: installed.id });
  // One entry, the style from the file: the older one is gone and nothing was added beside it.
  expect(project.textStyles).toEqual({ [style.id]: style });
});

test('files of other kinds are no templates, and damaged ones are refused with the reason', () => {
  const { text } = template();
  // In turn: no kind, no object at all, another kind, and no document.
  for (const other of ['{}', '7', text.replace('corvel-graphics-template', 'preset'), text.replace('"document"', '"other"')]) {
    expect(parseGraphicsTemplate(other)).toBeUndefined();
  }
  // The old array moves to a key x, so the text stays valid JSON and only the type of layers is
  // wrong.
  expect(() => parseGraphicsTemplate(text.replace('"layers": [', '"layers": 5, "x": ['))).toThrow('document.layers');
  expect(() => parseGraphicsTemplate(text.replaceAll('"appearance"', '"looks"'))).toThrow('document.layers.0.appearance');
  // Text that is cut off fails in JSON.parse already, so the message is the engine's own.
  expect(() => parseGraphicsTemplate(text.slice(0, 100))).toThrow('JSON');
});
