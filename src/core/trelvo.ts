/** The few values that belong to the app as a whole and to no single module. */
export const trelvo = {
  /** Why the last request did not get through; written to the log with the next error message. */
  lastAjaxErrorThrown: '',
};
