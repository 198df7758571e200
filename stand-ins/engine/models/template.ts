import { Template } from '@huggingface/jinja'

/** Fills in a Jinja2 text. What is not known stays empty. It runs no JavaScript, and throws for a text it cannot read. */
export const render = (template: string, values: Record<string, unknown>): string =>
  new Template(template).render(values)
