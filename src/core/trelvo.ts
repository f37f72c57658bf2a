/** Values that several modules read and change. */
export const trelvo = {
  /** The error of the last request. Empty if the request has succeeded, or if the error is already in the log. */
  lastAjaxErrorThrown: '',
};
