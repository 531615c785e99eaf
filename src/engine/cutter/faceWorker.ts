import { sampleFace, type FaceRequest } from './sampleFace'

/** One face for each request; the pixels go back without a copy. */
self.onmessage = ({ data }: MessageEvent<FaceRequest>) => {
  const face = sampleFace(data)
  self.postMessage(face, { transfer: [face.data.buffer] })
}
