import { sampleFace, type FaceRequest } from './sampleFace'

/** Answers each request with one face. The pixels are transferred, not copied. */
self.onmessage = ({ data }: MessageEvent<FaceRequest>) => {
  const face = sampleFace(data)
  self.postMessage(face, { transfer: [face.data.buffer] })
}
