import { useEffect } from 'react';
import { preferTheme, setAccent, setBrightness, setFontScale, setReducedMotion, setTooltips } from '../../ui';
import { useApp } from '../core/store/useApp';

/** Dresses the window as the preferences say, for as long as the editor is shown. */
export function useAppearance(): void {
  const { theme, brightness, highlightColor, fontScale, showToolTips, reducedMotion } = useApp((state) => state.prefs.appearance);
  // "system" leaves the theme that the window has.
  useEffect(() => { if (theme !== 'system') preferTheme(theme); }, [theme]);
  useEffect(() => () => preferTheme(null), []);
  useEffect(() => {
    setBrightness(0.8 + (brightness / 100) * 0.4);
    return () => setBrightness(1);
  }, [brightness]);
  useEffect(() => {
    setAccent(highlightColor || null);
    return () => setAccent(null);
  }, [highlightColor]);
  useEffect(() => {
    setFontScale(fontScale);
    return () => setFontScale(100);
  }, [fontScale]);
  useEffect(() => {
    setReducedMotion(reducedMotion);
    return () => setReducedMotion(false);
  }, [reducedMotion]);
  useEffect(() => {
    setTooltips(showToolTips);
    return () => setTooltips(true);
  }, [showToolTips]);
}
