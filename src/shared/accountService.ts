/** The maker's account service, and how its API keys begin. Empty until there is one: nobody can sign in then. */
export const ACCOUNT_ORIGIN: string = ''
export const API_KEY_PREFIX = 'vk_'
