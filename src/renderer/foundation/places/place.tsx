import { type ComponentType, type ReactNode, Suspense } from 'react'
import { type Given, type PlaceOf, partOf, usePlace, type Wrapper } from './create-place.ts'

/** Draws what stands in a place, each part as soon as it is there: neither the frame nor another part waits for it. */
export const Place = ({ of }: { of: PlaceOf<ComponentType> }) =>
  of.given().map((given, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list is the same as long as the page lives
    <Suspense key={at}>
      <Standing given={given} />
    </Suspense>
  ))

function Standing({ given }: { given: Given<ComponentType> }) {
  const Part = partOf(given)
  return <Part />
}

/** Draws its children inside the parts of a place, of which the first is the outermost. */
export const Within = ({ place, children }: { place: PlaceOf<Wrapper>; children: ReactNode }) =>
  // biome-ignore lint/correctness/useJsxKeyInIterable: they stand inside each other, not in a list
  usePlace(place).reduceRight((inner, Around) => <Around>{inner}</Around>, children)
