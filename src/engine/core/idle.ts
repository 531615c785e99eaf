/**
 * Resolves when the graphics card has done what it was asked for so far. A question to it, as for the uniforms of a
 * program, would stop the page until then.
 */
export async function idle(gl: WebGL2RenderingContext) {
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  if (!fence) return
  gl.flush()
  while (gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.SIGNALED && !gl.isContextLost())
    await new Promise((resolve) => setTimeout(resolve, 5))
  gl.deleteSync(fence)
}
