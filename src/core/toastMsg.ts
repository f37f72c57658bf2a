/** Shows toasts: short messages near the foot of the page that disappear after a few seconds. */
import type { Id } from './id.ts';
import { label } from './labels.ts';
import { drawToasts } from './overlays.ts';

const usualDuration = 5000;

interface Toast {
  readonly text: string;
}

let toasts: readonly Toast[] = [];

function show(next: readonly Toast[]): void {
  toasts = next;
  drawToasts(toasts.map(({ text }) => text));
}

function showMsg(text: string, duration = usualDuration): void {
  const toast = { text };
  // A toast with the same text is replaced.
  show([...toasts.filter((other) => other.text !== text), toast]);
  setTimeout(() => show(toasts.filter((other) => other !== toast)), duration);
}

export const toastMsg = {
  showMsg,
  /** Removes the toast with this text, because the text is no longer true. */
  withdraw: (text: string) => show(toasts.filter((toast) => toast.text !== text)),
  selected: (name: string) => showMsg(`${name} ${label('txt_selected')}`, 2000),
  caseUpdated: (caseId: Id) =>
    showMsg(`${label('lbl_case_number')}${caseId} ${label('txt_CaseUpdatedSuccessfully')}`),
  casePosted: (caseId: Id) =>
    showMsg(`${label('lbl_case_number')}${caseId} ${label('txt_CasePostedSuccessfully')}`),
  productSystemKitFamilyLink: (productSystem: string) =>
    showMsg(`${label('txt_NoKitFamilyLinkedTo')} ${productSystem}`),
  preferenceMsgDisplayOnCaseStatus: () => showMsg(label('lbl_preference_case_status')),
  noTrackingInfo: () => showMsg(label('msgNoTrackingInfoAvailable')),
  caseCheckedInStatusSelectUsageScr: () => showMsg(label('lbl_CaseStatusAsCheckedIn')),
  showVersionNumber: (build: { readonly buildNumber: string }) =>
    showMsg(`App version: ${build.buildNumber}`),
};
