/** The name of the application and of the assistant in it. */
export const ASSISTANT_DISPLAY_NAME = 'Vesk'
export const MAKER_NAME = 'Quorvane'
