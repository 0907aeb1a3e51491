/*
 * Runs the shared screen tests for "ar-XB", a language for testing.
 */
import { testScreens } from './everyScreen';

testScreens('ar-XB');
