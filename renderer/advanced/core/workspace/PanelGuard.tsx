import { Component } from 'react';
import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, EmptyState } from '../../../ui';

/** A fault while one panel is drawn leaves the others alone. */
export class PanelGuard extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError(): { failed: boolean } {
    return { failed: true };
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return (
      <EmptyState icon="warning" title={t('Something went wrong in this panel.')} text={t('Your work is still here.')}>
        <Button onClick={() => this.setState({ failed: false })}>{t('Try again')}</Button>
      </EmptyState>
    );
  }
}
