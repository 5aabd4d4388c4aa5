/** The maker's account service: where requests go, where people use it, and how its API keys begin. */
export const ACCOUNT_ORIGIN = 'https://account.velmora.example'
export const ACCOUNT_SITE = 'velmora.example'
export const API_KEY_PREFIX = 'vk_'
