/**
 * The texts of alerts, questions and progress lines. They come from the active label bundle; those that can show
 * before the first bundle is loaded have an English text here.
 */
import { label } from './labels.ts';
import { format } from './text.ts';

const fallbacks: Record<string, string> = {
  msgLoginFailure: 'Invalid user name or password.',
  msgVersionWarning: 'You are not using the latest version of this application.  Upgrading is recommended.',
  msgVersionRequired: 'You must update to the newest mobile version to log in.',
  msgVersionRequiredStrikeOne:
    'Your mobile version is not up to date. You are required to update to the newest version.',
  msgErrorDeviceOfflineInLogin:
    'It looks like your device is currently not connected to the network. Would you like to Sign In using Off-Line mode?',
  msgErrorLoginSave:
    'Trelvo encountered an internal error. Click OK to Reset Everything and Restart. If this does not resolve the problem, please delete and reinstall the app.',
  msgErrorLanguageFiles:
    'Could not find language files for your settings. Please correct this issue in web UI.',
  msgResetDataThenReboot:
    'Are you sure you want to reset and restart the app? All locally saved data will be removed.',
  msgResetPassword: 'Your password will expire soon. Tap OK to reset it.',
  msgPasswordExpired: 'Your password is expired. Tap OK to reset it.',
  msgPasswordNotStrong: 'Your password must be reset. Tap OK to reset it.',
  msgSignInWithoutCaseSync: 'Are you sure you want to Sign In without Case Sync?',
  msgSyncReminder: 'Local Data needs to be updated. It might take a while. Do you want to do it now?',
  msgLoginOfflineFirstTime: 'Online sign in required.',
  msgInvalidLoginRole: 'Login not allowed. You must be a Sales Rep or Tech Rep.',
  msgCustomerRequired: 'Customer is required',
  msgErrorDownloadingMfgr: 'There was a problem loading manufacturer info from the server.',
  userNamePasswordRequired: 'User Name and Password are required',
  trelvoMsgId: 'Trelvo Message ID ',
  // The loading overlay can outlast its time during the first sign-in of all.
  activityTimeout: 'This activity is taking longer than expected. Thank you for your patience.',
  activitySupportMsg:
    'This activity took longer than expected and has timed out. Please try again in a few minutes. We have notified the support team.',
};

/** The values take the places of "{0}", "{1}" and so on. */
export function message(key: string, ...values: readonly unknown[]): string {
  return format(label(key) || (fallbacks[key] ?? ''), ...values);
}
