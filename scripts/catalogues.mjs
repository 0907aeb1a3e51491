// Holds every catalogue of translations against the texts that the program shows. The terms of a language stand in
// scripts/languages: trade words with their one translation (a pattern, since words are inflected), and words that the
// language shares with English.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { ROOT } from './setup.mjs';
import { collectTexts } from './texts.mjs';

const CATALOGUES = path.join(ROOT, 'src/main/catalogues');
const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'));

/** The arguments of a message, `name` or `name, plural`, and for each plural the cases that it tells apart. */
function argumentsOf(message) {
  const names = new Set();
  const plurals = [];
  const words = [];
  const read = (text) => {
    let from = 0;
    for (let i = 0; i < text.length; i++) {
      if (text[i] !== '{') continue;
      let depth = 0;
      let end = i;
      for (; end < text.length; end++) {
        if (text[end] === '{') depth++;
        else if (text[end] === '}' && --depth === 0) break;
      }
      words.push(text.slice(from, i));
      const [, name, kind, cases] = /^\s*([^,]*?)\s*(?:,\s*(\w+)\s*,(.*))?$/s.exec(text.slice(i + 1, end));
      names.add(kind ? `${name}, ${kind}` : name);
      if (cases) {
        const found = [...cases.matchAll(/(\S+)\s*\{((?:[^{}]|\{[^{}]*\})*)\}/g)];
        if (kind === 'plural') plurals.push(found.map(([, key]) => key));
        for (const [, , part] of found) read(part);
      }
      from = i = end + 1;
      i--;
    }
    words.push(text.slice(from));
  };
  read(message);
  return { names: [...names].sort().join('; '), plurals, words: words.join(' ') };
}

const ends = (text) => [/^\s*/.exec(text)[0], /\s*$/.exec(text)[0], text.trimEnd().endsWith('…')].join('|');
const wordsOf = (text) => text.match(/\p{L}[\p{L}\p{N}'’-]*/gu) ?? [];

/** What is wrong with one translation, as sentences without the message itself. */
export function faultsOf(message, translation, language, { terms, same }) {
  const [english, own] = [argumentsOf(message), argumentsOf(translation)];
  const faults = [];
  if (english.names !== own.names) faults.push(`has the placeholders "${own.names}", not "${english.names}"`);
  if (ends(message) !== ends(translation)) faults.push('begins or ends with other blanks or another "…"');
  const categories = new Intl.PluralRules(language).resolvedOptions().pluralCategories;
  for (const cases of own.plurals) {
    const wrong = cases.filter((key) => !/^=\d+$/.test(key) && !categories.includes(key));
    const missing = ['one', 'other'].filter((key) => !cases.includes(key));
    if (wrong.length || missing.length) faults.push(`has the plural cases ${cases.join(', ')}`);
  }
  if (translation === message && !wordsOf(english.words).every((word) => same.has(word))) faults.push('is left in English');
  if (language === 'fr' && translation.includes("'")) faults.push('has a straight apostrophe');
  if (language === 'fr' && /« | [:;!?»]/.test(translation)) faults.push('has a plain blank beside « » : ; ! or ?, where a line could end');
  for (const { word, pattern, except } of terms) {
    if (word.test(english.words) && !pattern.test(own.words) && !except.has(message)) faults.push(`says "${word.exec(english.words)[0]}" otherwise than ${pattern}`);
  }
  return faults;
}

/** The rules of a language as {@link faultsOf} reads them. */
function readTerms(language) {
  const { terms, same } = readJson(path.join(ROOT, 'scripts/languages', `${language}.json`));
  return {
    same: new Set(same),
    terms: Object.entries(terms).map(([word, rule]) => {
      const [pattern, ...except] = [rule].flat();
      return { word: new RegExp(`\\b${word}s?\\b`, 'i'), pattern: new RegExp(pattern, 'iu'), except: new Set(except) };
    }),
  };
}

function checkCatalogues() {
  const { texts, faults } = collectTexts();
  for (const name of readdirSync(CATALOGUES).filter((file) => file.endsWith('.json'))) {
    const language = path.basename(name, '.json');
    const catalogue = readJson(path.join(CATALOGUES, name));
    const terms = readTerms(language);
    const fault = (message, what) => faults.push(`${name}: ${JSON.stringify(message)} ${what}`);
    for (const [message, places] of texts) if (!Object.hasOwn(catalogue, message)) fault(message, `is missing (${places[0]})`);
    for (const [message, translation] of Object.entries(catalogue)) {
      if (!texts.has(message)) fault(message, 'is shown nowhere');
      else for (const what of faultsOf(message, translation, language, terms)) fault(message, what);
    }
  }
  return faults;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const faults = checkCatalogues();
  for (const fault of faults) console.error(fault);
  if (faults.length) process.exitCode = 1;
}
