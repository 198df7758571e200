import CreditCard from 'lucide-react/icons/credit-card'
import Hammer from 'lucide-react/icons/hammer'
import type { BenchmarkFamily } from '../../../shared/benchmark/families.ts'

/** What each family's models build: a payments desk, and an app for somebody else's platform. */
export const familyIcons = { sb: CreditCard, forge: Hammer } satisfies Record<BenchmarkFamily, unknown>
