/*
 * Runs the shared screen tests in Spanish.
 */
import { testScreens } from './everyScreen';

testScreens('es');
