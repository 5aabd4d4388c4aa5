/** The lock that goes with the mouse and keyboard. */
export const FOREGROUND_RESOURCE = 'desktop:input'
