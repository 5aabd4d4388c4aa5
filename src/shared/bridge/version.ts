/** The version of the method list and the envelope, shared by the main process and the interface build. */
export const BRIDGE_VERSION = 6
