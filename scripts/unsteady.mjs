import { writeFileSync } from 'node:fs';

/** A reporter of vitest: names the tests that passed only when they were tried again, and the files that failed in the end. */
export default class Unsteady {
  onTestRunEnd(modules) {
    const names = modules.flatMap((module) => [...module.children.allTests('passed')])
      .filter((test) => test.diagnostic()?.flaky).map((test) => `${test.module.relativeModuleId}: ${test.fullName}`);
    if (names.length > 0) console.warn(`\nUnsteady, passed only at a second try:\n  ${names.join('\n  ')}`);
    if (process.env.FAILED_TESTS) {
      writeFileSync(process.env.FAILED_TESTS, JSON.stringify(modules.filter((module) => !module.ok()).map((module) => module.relativeModuleId)));
    }
  }
}
