/** In bytes. */
export const LARGEST_RECIPE_FILE = 1024 * 1024
