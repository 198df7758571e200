import Image from 'lucide-react/icons/image'
import { useEffect, useState } from 'react'
import { onAppEvent } from '../../engine-client/app-event.ts'
import { type GeneratedImage, listGeneratedImages } from '../../engine-client/media/image-gen-client.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { MEDIA_LIMIT, MediaPage, useProgressiveList } from '../library/media-page.tsx'
import { ImageCard } from './image-card.tsx'
import { ImagePreview } from './image-preview.tsx'
import { imagesViewMessages as messages } from './messages.ts'

function useGeneratedImages() {
  const list = useRead(['images'], () => listGeneratedImages({ limit: MEDIA_LIMIT }), { onFocus: true })
  const { again } = list
  useEffect(() => onAppEvent('imagegen-image-created', again), [again])
  return { images: [], total: 0, ...list.data, ...list }
}

function ImagesGrid({ images, onOpen }: { images: GeneratedImage[]; onOpen: (id: string) => void }) {
  const drawn = useProgressiveList(images, 24)
  return (
    <ul data-testid="images-grid" className="grid grid-cols-[repeat(auto-fill,minmax(min(240px,100%),1fr))] gap-4">
      {drawn.map((image) => (
        <ImageCard key={image.id} image={image} onOpen={onOpen} />
      ))}
    </ul>
  )
}

export default function ImagesView() {
  const { images, total, ...list } = useGeneratedImages()
  const [chosenId, choose] = useState<string>()
  const chosen = images.find(({ id }) => id === chosenId)
  if (chosenId !== undefined && !chosen) choose(undefined)
  return (
    <>
      <MediaPage
        name="images"
        icon={<Image />}
        messages={messages}
        list={list}
        total={total}
        isEmpty={images.length === 0}
      >
        <ImagesGrid images={images} onOpen={choose} />
      </MediaPage>
      {chosen && <ImagePreview image={chosen} onClose={() => choose(undefined)} onDeleted={() => choose(undefined)} />}
    </>
  )
}
