import { type ComponentType, type ReactNode, Suspense } from 'react'
import { type PlaceOf, usePlace, type Wrapper } from './create-place.ts'

/** Draws what stands in a place. The frame does not wait for it, nor does one part for another that is `lazy`. */
export const Place = ({ of }: { of: PlaceOf<ComponentType> }) => (
  <Suspense>
    <Parts of={of} />
  </Suspense>
)

const Parts = ({ of }: { of: PlaceOf<ComponentType> }) =>
  usePlace(of).map((Part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list is the same as long as the page lives
    <Suspense key={at}>
      <Part />
    </Suspense>
  ))

/** Draws its children inside the parts of a place, of which the first is the outermost. */
export const Within = ({ place, children }: { place: PlaceOf<Wrapper>; children: ReactNode }) =>
  // biome-ignore lint/correctness/useJsxKeyInIterable: they stand inside each other, not in a list
  usePlace(place).reduceRight((inner, Around) => <Around>{inner}</Around>, children)
