/**
 * Apps that use so much memory on the Mac called Studio that the model for both Macs just doesn't fit. Reducing the
 * memory of these apps doesn't free enough, but a higher wired limit or a smaller reserve does.
 */
export const SHORT_STUDIO = {
  apps: [
    { bundleId: 'example.practice.video-editor', label: 'Video Editor', bytes: 25e9 },
    { bundleId: 'example.practice.browser', label: 'Browser', bytes: 3e9 },
  ],
}
