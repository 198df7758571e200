/** In bytes. */
export const MAX_RECIPE_FILE_BYTES = 1024 * 1024
