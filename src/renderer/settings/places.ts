import { createPlace } from '../foundation/places/create-place.ts'

export const supervisorTab = createPlace('The Supervisor tab, which only appears if this place is filled')
export const toursCard = createPlace('The guided tours card on the App tab')
