import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function VoicesPage() {
  return <NotBuiltYet name="Voices" />
}
