import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function ImagesPage() {
  return <NotBuiltYet name="Images" />
}
