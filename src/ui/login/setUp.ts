/** The sign-in preferences: whose cases the app downloads, and whether it works on line. */
import { html } from 'lit-html';
import { pageFramework } from '../../core/pageFramework.ts';
import { onTap, type Page, pageHeader, type Screen } from '../page.ts';

const setUpPage: Page = {
  id: 'setUp',
  markup: html`
    ${pageHeader({
      title: html`<span class="lbl_sign_in_preferences">Sign In Preferences</span>`,
      back: 'backBtnSetUp',
    })}
    <div id="setUpScrollWrapper" class="content"></div>
  `,
};

export const setUpScreen: Screen = {
  pages: [setUpPage],
  setUp: () => onTap('backBtnSetUp', () => pageFramework.goBack()),
};
