/*
 * Runs the shared screen tests in French.
 */
import { testScreens } from './everyScreen';

testScreens('fr');
