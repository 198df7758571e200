/** Asked before a benchmark is stopped that is no series. */
export const CANCEL_QUESTION = {
  title: 'Cancel this benchmark run?',
  message:
    'The engine, the vendor sim and the scorer are all stopped. No result is published. Saved build files and earlier scoring evidence are preserved.',
  confirm: 'Cancel the run',
  keep: 'Keep running',
}
