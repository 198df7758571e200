import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function ProviderSelectionPage() {
  return <NotBuiltYet name="The selection of providers" />
}
