import { NotBuiltYet } from '../foundation/kit/not-built-yet.tsx'

export default function SkillsPage() {
  return <NotBuiltYet name="Skills" />
}
