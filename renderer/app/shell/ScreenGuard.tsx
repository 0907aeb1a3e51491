import { Component } from 'react';
import type { ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { Button, EmptyState } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import { goHome } from './editors';

interface State {
  failed: boolean;
}

/** A fault while a screen is drawn would leave an empty window. The project lives in the store, out of its reach. */
export class ScreenGuard extends Component<{ children: ReactNode }, State> {
  override state: State = { failed: false };

  static getDerivedStateFromError(): State {
    return { failed: true };
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    const drawAgain = () => this.setState({ failed: false });
    return (
      <EmptyState icon="warning" title={t('Something went wrong on this screen.')} text={t('Your work is still here.')}>
        <Button variant="primary" onClick={drawAgain}>{t('Try again')}</Button>
        {simpleStore.get().screen === 'editor' && (
          <Button variant="ghost" onClick={() => { void goHome(); drawAgain(); }}>{t('Back to projects')}</Button>
        )}
      </EmptyState>
    );
  }
}
