/** Asked before a benchmark is stopped that is no series. */
export const CANCEL_QUESTION = {
  title: 'Cancel this benchmark run?',
  message:
    'The engine, the vendor sim and the scorer are all stopped. No result is published. Saved build files and earlier scoring evidence are preserved.',
  confirm: 'Cancel the run',
  keep: 'Keep running',
}

/** The same for a series, where no page is there to ask in the person's language. */
export const CANCEL_SERIES_QUESTION = {
  ...CANCEL_QUESTION,
  title: 'Cancel this two-build benchmark?',
  message:
    'Stops the active build and prevents the next build from starting. Completed scores and evidence are preserved; nothing is published by cancelling.',
}
