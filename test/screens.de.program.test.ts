/*
 * Runs the shared screen tests in German.
 */
import { testScreens } from './everyScreen';

testScreens('de');
