import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function VoicesPage() {
  return <NotBuiltYet name="Voices" />
}
