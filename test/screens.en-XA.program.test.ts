/*
 * Runs the shared screen tests for "en-XA", a language for testing.
 */
import { testScreens } from './everyScreen';

testScreens('en-XA');
