/** The few values that belong to the whole app and not to a single module. */
export const trelvo = {
  /** The error of the last request, if it failed. It is written to the log with the next error message. */
  lastAjaxErrorThrown: '',
};
