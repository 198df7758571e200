/**
 * Apps that leave Studio a little short for the model that needs both Macs.
 * Making room is then not enough, while a higher wired limit or a smaller reserve is.
 */
export const SHORT_STUDIO = {
  apps: [
    { bundleId: 'example.practice.video-editor', label: 'Video Editor', bytes: 25e9 },
    { bundleId: 'example.practice.browser', label: 'Browser', bytes: 3e9 },
  ],
}
