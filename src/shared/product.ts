/** The name of the application and of the assistant in it. */
export const ASSISTANT_DISPLAY_NAME = 'Vesk'
export const MAKER_NAME = 'Quorvane'

/** What the application is called in texts of any version, for expressions that read them. */
export const PRODUCT_NAMES = '(?:marlo|Quorvane Vevev|Vesk)'
