import { expect, test } from 'vitest';
import type { ProjectItem } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import { addItemToBin } from '../timeline/items';
import { binPath, contentsOf, foundItems, itemsByName, shownBin, sortItems } from './listedItems';

const project = createProject('Film');
const add = (fields: Partial<ProjectItem> & { id: string }, binId?: string) => {
  const item: ProjectItem = { kind: 'media', name: fields.id, parentId: null, createdAt: 0, ...fields };
  addItemToBin({ project }, item, binId);
  return item;
};
const day = add({ id: 'Day 1', kind: 'bin', children: [] });
const takes = add({ id: 'takes', kind: 'bin', children: [] }, day.id);
for (const name of ['take 10', 'take 2', 'Take 1']) add({ id: name, rating: name.length % 3 }, takes.id);
add({ id: 'nested', kind: 'sequence', name: 'Take it all' });
const search = add({ id: 'Search', kind: 'search-bin', searchQuery: 'TAKE', children: ['take 2'] });
const names = (items: readonly ProjectItem[]) => items.map(({ name }) => name);

test('a search bin finds items of every bin but no bins, and the search field narrows that', () => {
  expect(names(contentsOf(project, search)).sort()).toEqual(['Take 1', 'Take it all', 'take 10', 'take 2']);
  project.items['take 2']!.comment = 'Best LIGHT';
  expect(names(foundItems(contentsOf(project, search), 'light'))).toEqual(['take 2']);
  expect(names(foundItems(contentsOf(project, takes), '1'))).toEqual(['take 10', 'Take 1']);
});

test('a search bin finds labels by their names, comments and log notes too', () => {
  const film = createProject('Film');
  const fields = { plain: {}, noted: { logNote: 'Rosebud' }, commented: { comment: 'A rose' }, labelled: { label: 'rose' }, other: { label: 'teal' } };
  for (const [id, more] of Object.entries(fields)) addItemToBin({ project: film }, { id, kind: 'media', name: id, parentId: null, createdAt: 0, ...more });
  expect(names(contentsOf(film, { ...search, searchQuery: 'Rose' }))).toEqual(['noted', 'commented', 'labelled']);
});

test('a bin that has gone gives way to the project, and damaged parents end the way to it', () => {
  expect(shownBin(project, 'gone')?.id).toBe(project.rootBinId);
  expect(names(binPath(project, takes))).toEqual(['Film', 'Day 1', 'takes']);
  const circle = { ...project, items: { a: { ...takes, id: 'a', name: 'a', parentId: 'b' }, b: { ...takes, id: 'b', name: 'b', parentId: 'a' } } };
  expect(names(binPath(circle, circle.items.a))).toEqual(['b', 'a']);
});

test('bins come first and empty cells last in either direction, and equal ones by name', () => {
  const items = itemsByName([...contentsOf(project, takes), day, takes]);
  const rating = ({ rating: stars }: ProjectItem) => (stars ? String(stars) : '');
  const name = (item: ProjectItem) => item.name;
  expect(names(sortItems(items, name, true))).toEqual(['Day 1', 'takes', 'Take 1', 'take 2', 'take 10']);
  expect(names(sortItems(items, name, false))).toEqual(['takes', 'Day 1', 'take 10', 'take 2', 'Take 1']);
  project.items['Take 1']!.rating = 3;
  project.items['take 10']!.rating = 1;
  project.items['take 2']!.rating = 0;
  expect(names(sortItems(items, rating, true))).toEqual(['Day 1', 'takes', 'take 10', 'Take 1', 'take 2']);
  expect(names(sortItems(items, rating, false))).toEqual(['Day 1', 'takes', 'Take 1', 'take 10', 'take 2']);
});
