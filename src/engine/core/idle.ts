/**
 * Resolves when the GPU has finished all commands sent so far. Calls that wait for a result, such as reading a shader
 * program's uniforms, would block the page until then.
 */
export async function idle(gl: WebGL2RenderingContext) {
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0)
  if (!fence) return
  gl.flush()
  while (gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.SIGNALED && !gl.isContextLost())
    await new Promise((resolve) => setTimeout(resolve, 5))
  gl.deleteSync(fence)
}
