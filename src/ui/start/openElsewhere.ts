/** Shown instead of the app in a second tab, because only one tab can open the local databases. */
import { html, render } from 'lit-html';

export function showOpenElsewhere(pages: HTMLElement): void {
  pages.className = 'notice';
  render(
    html`
      <img src="/logo.svg" alt="Trelvo" width="114" height="32" />
      <h1>Trelvo is already open</h1>
      <p>It is running in another tab or window of this browser. Go on there, or close it and try again here.</p>
      <button class="primary" type="button" @click=${() => location.reload()}>Try again</button>
    `,
    pages,
  );
}
