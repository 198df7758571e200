import { NotBuiltYet } from '../app/not-built-yet.tsx'

export default function SkillsPage() {
  return <NotBuiltYet name="Skills" />
}
