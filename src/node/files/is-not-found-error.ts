/** Whether reading failed because the file or folder doesn't exist. */
export const isNotFoundError = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'
