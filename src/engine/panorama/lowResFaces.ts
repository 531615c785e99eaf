/**
 * Fragment shader of the low-resolution background. The faces are enlarged a lot, so each point is smoothed with five
 * samples; one sample would leave steps at slanted edges. Samples are addressed by direction, which also works across the
 * edges between faces.
 */
export const lowResFaces = `
  uniform samplerCube faces;
  uniform float side;
  varying vec3 vDirection;

  void main() {
    vec3 size = abs(vDirection);
    float longest = max(size.x, max(size.y, size.z));
    vec3 point = vDirection / longest;
    vec3 along = longest == size.x ? vec3(0, 0, 1) : vec3(1, 0, 0);
    vec3 across = longest == size.y ? vec3(0, 0, 1) : vec3(0, 1, 0);

    // Mitchell's filter over 4 x 4 pixels. The two middle pixels of a row are read with one sample between them. The
    // corner pixels are left out, because their weights are very small.
    vec2 place = (vec2(dot(point, along), dot(point, across)) * 0.5 + 0.5) * side - 0.5;
    vec2 f = fract(place);
    vec2 g = 1.0 - f;
    vec2 before = g * g * (7.0 * g - 6.0) / 18.0;
    vec2 after = f * f * (7.0 * f - 6.0) / 18.0;
    vec2 right = (16.0 - 36.0 * g * g + 21.0 * g * g * g) / 18.0;
    vec2 middle = 1.0 - before - after;
    vec2 center = right / middle;

    #define AT(X, Y) textureCube(faces, point + (along * (X - f.x) + across * (Y - f.y)) * (2.0 / side)).rgb
    vec3 sum = AT(center.x, center.y) * middle.x * middle.y
      + (AT(-1.0, center.y) * before.x + AT(2.0, center.y) * after.x) * middle.y
      + (AT(center.x, -1.0) * before.y + AT(center.x, 2.0) * after.y) * middle.x;
    float corners = (before.x + after.x) * (before.y + after.y);
    gl_FragColor = vec4(sum / (1.0 - corners), 1.0);
  }`
