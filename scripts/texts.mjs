// Finds every text that the program shows: what reaches the translator, as a literal where it is written. Texts that a
// table keeps in English are marked there with `markMessage`, and shown through `translateValue`.
import { readdirSync, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { parseSync } from 'vite';
import { ROOT } from './setup.mjs';

const TRANSLATOR = 'packages/app-core/i18n/translator.ts';
/** Calls whose first argument is a text. Only `translateValue` takes one that is written elsewhere. */
const CALLS = new Set(['t', 'markMessage', 'translateValue']);

function* sources(folder) {
  for (const name of readdirSync(path.join(ROOT, folder)).sort()) {
    const file = `${folder}/${name}`;
    if (statSync(path.join(ROOT, file)).isDirectory()) yield* sources(file);
    else if (/\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name) && !name.endsWith('.d.ts') && file !== TRANSLATOR) yield file;
  }
}

/** The texts that an expression can be: one, or one for each branch of a choice. Undefined if any of it is computed. */
function literals(node) {
  switch (node.type) {
    case 'Literal': return typeof node.value === 'string' ? [node.value] : undefined;
    case 'TemplateLiteral': return node.expressions.length === 0 ? [node.quasis[0].value.cooked] : undefined;
    case 'ConditionalExpression': return both(node.consequent, node.alternate);
    case 'LogicalExpression': return both(node.left, node.right);
    case 'BinaryExpression': {
      const [left, right] = [literals(node.left), literals(node.right)];
      return node.operator === '+' && left?.length === 1 && right?.length === 1 ? [left[0] + right[0]] : undefined;
    }
    case 'TSAsExpression': case 'TSSatisfiesExpression': case 'TSNonNullExpression': case 'ParenthesizedExpression':
      return literals(node.expression);
    default: return undefined;
  }
}

function both(one, other) {
  const [first, second] = [literals(one), literals(other)];
  return first && second && [...first, ...second];
}

function* callsIn(node) {
  if (Array.isArray(node)) for (const part of node) yield* callsIn(part);
  else if (node && typeof node === 'object') {
    if (node.type === 'CallExpression' && node.callee.type === 'Identifier' && CALLS.has(node.callee.name)) yield node;
    for (const part of Object.values(node)) if (part && typeof part === 'object') yield* callsIn(part);
  }
}

/** Every text with the places where it stands, and the calls whose text is written nowhere. */
export function collectTexts() {
  const texts = new Map();
  const faults = [];
  for (const folder of ['src', 'packages', 'renderer']) {
    for (const file of sources(folder)) {
      if (file.startsWith('renderer/bench/')) continue;
      const code = readFileSync(path.join(ROOT, file), 'utf8');
      if (![...CALLS].some((name) => code.includes(`${name}(`))) continue;
      const { program, errors } = parseSync(file, code);
      if (errors.length) throw new Error(`${file}: ${errors[0].message}`);
      for (const call of callsIn(program)) {
        const place = `${file}:${code.slice(0, call.start).split('\n').length}`;
        const found = call.arguments[0] && literals(call.arguments[0]);
        if (found) for (const text of found) texts.set(text, [...texts.get(text) ?? [], place]);
        else if (call.callee.name !== 'translateValue') faults.push(`${place}: ${call.callee.name}(…) needs its text written there`);
      }
    }
  }
  return { texts, faults };
}
