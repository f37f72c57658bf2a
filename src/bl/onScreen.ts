/**
 * What the logic asks of the screens, which it does not know. Whoever can do it puts its own operation here when the
 * screens are set up; until then, and under test, nothing happens.
 */
export const onScreen = {
  /** Starts the app again, after a reset. */
  restart: async (): Promise<void> => {},

  /** Nobody touched the app for too long: back to the sign-in page. The number stands in the message. */
  showTimeOut: (_number: number): void => {},

  /** The server has no labels for the user's locale: the sign-in begins anew, with the customer. */
  askForCustomer: (): void => {},

  /** Another bundle of labels is active. */
  showLabels: (): void => {},

  /** The download list has changed. */
  showDownloads: (): void => {},

  /** `caseMark` has another answer for some page. */
  showCaseMarks: (): void => {},
};
