import CreditCard from 'lucide-react/icons/credit-card'
import Hammer from 'lucide-react/icons/hammer'
import type { BenchmarkFamily } from '../../../shared/benchmark/families.ts'

/**
 * Each icon shows what the models of a benchmark family build: a payments desk, or an app for a third-party platform.
 */
export const familyIcons = { sb: CreditCard, forge: Hammer } satisfies Record<BenchmarkFamily, unknown>
