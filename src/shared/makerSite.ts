/** Where the maker offers new versions to people. */
export const MAKER_SITE = 'velmora.example'
