import { createPlace } from '../foundation/places/create-place.ts'

export const supervisorTab = createPlace('The Supervisor tab, which the strip has only while this is filled')
export const toursCard = createPlace('The card of the guided tours in the App tab')
