import { displayName } from '../../shared/product.ts'

export {
  COMMUNITY_CHAT_URL,
  MAKER_CONTACT_EMAIL,
  MAKER_CONTACT_URL,
  MAKER_OVERVIEW_URL,
  PRODUCT_PAGE_URL,
} from '../../shared/addresses.ts'

export const ASSISTANT_DISPLAY_NAME = displayName
export const MAKER_NAME = 'Quorvane'
