/*
 * Holds the GLSL sources for meshes, wide lines and pictures as string constants. Vertices go from
 * the mesh vertex shader straight to the fragment shader, or with WIDE_LINES through the geometry
 * shader, which hands on position and colour under other names. Transparent surfaces take two
 * steps: TRANSPARENT writes weighted colours and weights to two outputs, and LAYERS turns their
 * sums into one picture. MIXED reads the same weights to place clouds before or behind the
 * surfaces. The stages of one program have to be made with the same macros, or their inputs and
 * outputs don't match.
 */
#pragma once

// The programs that run on the graphics card. Which lines of them count is decided by the macros that stand before
// them; `#version` and these are added when a program is made.
namespace shaders {

// Works in eye coordinates, so the clip planes must be given in them too; what has a negative
// distance is cut away. A corner without a value has a negative one, while 0 is a real value. The
// second part of vValue shows whether all corners had one: with 1, 1 and 0 it is about 0.67 in the
// middle of a triangle, and the fragment shader wants more than 0.999. The centroid qualifier
// keeps interpolation inside the covered part of a pixel, so that values don't run past those of
// the corners.
inline constexpr const char* meshVertex = R"(
layout(location = 0) in vec3 position;
layout(location = 1) in vec4 normal;
layout(location = 2) in vec4 colour;
layout(location = 3) in vec2 coordinates;
layout(location = 4) in float size;
layout(location = 5) in float value;
uniform mat4 modelView;
uniform mat4 projection;
uniform mat3 normalMatrix;
uniform vec4 clipPlane0;
uniform vec4 clipPlane1;
uniform float pointSize;
uniform bool hasSizes;
out vec3 vEye;
centroid out vec3 vNormal;
centroid out vec4 vColour;
centroid out vec2 vCoordinates;
centroid out vec2 vValue; // and how much of it there is: 1 where all corners have one
void main() {
    vec4 eye = modelView * vec4(position, 1.0);
    gl_Position = projection * eye;
#ifdef CLIPPED
    gl_ClipDistance[0] = dot(clipPlane0, eye);
    gl_ClipDistance[1] = dot(clipPlane1, eye);
#endif
    vEye = eye.xyz;
    vNormal = normalMatrix * normal.xyz;
    vColour = colour;
    vCoordinates = coordinates;
    vValue = value >= 0.0 ? vec2(value, 1.0) : vec2(0.0);
    gl_PointSize = hasSizes ? pointSize * size : pointSize;
}
)";

// Lines as upright rectangles in the window, of any width. Thick ones reach beyond their ends, so that polylines have
// no notches at their corners.
inline constexpr const char* lineGeometry = R"(
layout(lines) in;
layout(triangle_strip, max_vertices = 4) out;
uniform vec2 windowSize;
uniform float lineWidth;
uniform vec2 slack; // of lines along a clip plane
in vec3 vEye[];
centroid in vec4 vColour[];
out vec3 gEye;
centroid out vec4 gColour;
#ifdef CLIPPED
vec2 sides(int end) {
    return vec2(gl_in[end].gl_ClipDistance[0], gl_in[end].gl_ClipDistance[1]);
}
#endif
void corner(vec4 p, vec2 shift, int end) {
    gl_Position = vec4(p.xy + shift * p.w, p.zw);
#ifdef CLIPPED
    vec2 nearest = min(sides(0) + slack * gl_in[0].gl_Position.w, sides(1) + slack * gl_in[1].gl_Position.w);
    vec2 kept = mix(sides(end), vec2(0.0), greaterThanEqual(nearest, vec2(0.0)));
    gl_ClipDistance[0] = kept.x;
    gl_ClipDistance[1] = kept.y;
#endif
    gl_PrimitiveID = gl_PrimitiveIDIn;
    gEye = vEye[end];
    gColour = vColour[end];
    EmitVertex();
}
void main() {
    vec4 a = gl_in[0].gl_Position, b = gl_in[1].gl_Position;
    float da = a.z + a.w, db = b.z + b.w; // before the eye where positive
    if (da <= 0.0 && db <= 0.0)
        return;
    if (da <= 0.0)
        a = mix(a, b, da / (da - db) + 1e-5);
    if (db <= 0.0)
        b = mix(b, a, db / (db - da) + 1e-5);
    vec2 way = (b.xy / b.w - a.xy / a.w) * windowSize;
    float pixels = length(way);
    if (pixels < 1e-6)
        return;
    vec2 along = way / pixels * lineWidth, across = vec2(-along.y, along.x);
    vec2 reach = lineWidth > 1.5 ? 0.7 * along / windowSize : vec2(0.0);
    across /= windowSize;
    corner(a, across - reach, 0);
    corner(a, -across - reach, 0);
    corner(b, across + reach, 1);
    corner(b, -across + reach, 1);
    EndPrimitive();
}
)";

// gl_PrimitiveID starts at 0 with each draw call, so firstPrimitive is added to find the face in
// the buffers. A value picks the nearest entry of the colour table: 0.5 in a table of 256 gives
// int(127.5 + 0.5) = 128. In TRANSPARENT a layer one unit nearer counts 2^3 = 8 times as much. The
// weights hold the sum of shares and of share times depth, so MIXED compares with the average
// depth without dividing; part 2 keeps what is before it, part 1 what is behind, part 0
// everything.
inline constexpr const char* meshFragment = R"(
#ifdef WIDE_LINES
in vec3 gEye;
centroid in vec4 gColour;
#define vEye gEye
#define vColour gColour
#else
in vec3 vEye;
centroid in vec3 vNormal;
centroid in vec4 vColour;
centroid in vec2 vCoordinates;
centroid in vec2 vValue;
#endif
uniform int firstPrimitive;
uniform bool hasFaceNumbers;
uniform usamplerBuffer faceNumbers;
uniform samplerBuffer faceNormals;
uniform samplerBuffer faceColours;
uniform samplerBuffer colourTable;
uniform vec4 oneColour;
uniform mat3 normalMatrix;
uniform vec3 light;
uniform float shine;
uniform sampler2D picture;
uniform bool repeats;
#ifdef MIXED
uniform float thickness;
uniform int cloudPart;
uniform sampler2D weights;
#endif
layout(location = 0) out vec4 result;
layout(location = 1) out vec4 weight;

int faceNumber() {
    int primitive = gl_PrimitiveID + firstPrimitive;
    return hasFaceNumbers ? int(texelFetch(faceNumbers, primitive).r) : primitive;
}

// The normal, turned to the side of the face that is seen.
vec3 seenNormal() {
#if defined(WIDE_LINES)
    return vec3(0.0, 0.0, 1.0);
#else
#ifdef FACE_NORMALS
    vec3 n = normalMatrix * (2.0 * texelFetch(faceNormals, faceNumber()).xyz - 1.0);
#else
    vec3 n = vNormal;
#endif
    vec3 side = cross(dFdx(vEye), dFdy(vEye));
    n = dot(n, n) > 0.0 ? normalize(n) : vec3(0.0, 0.0, 1.0);
    return dot(n, side) < 0.0 ? -n : n;
#endif
}

void main() {
#if defined(FACE_COLOURS)
    vec4 colour = texelFetch(faceColours, faceNumber());
#elif defined(ONE_COLOUR)
    vec4 colour = oneColour;
#else
    vec4 colour = vColour;
#endif
#ifdef VALUES
    if (vValue.y > 0.999)
        colour.rgb = texelFetch(colourTable, int(clamp(vValue.x, 0.0, 1.0) * float(textureSize(colourTable) - 1) + 0.5)).rgb;
#endif
#ifdef POINTS
    float edge = length(gl_PointCoord - 0.5);
    if (edge > 0.5)
        discard;
#endif
#if defined(LIT) || defined(REFLECTED)
    vec3 n = seenNormal();
#endif
#ifdef TEXTURED
    vec2 place = vCoordinates;
#ifdef REFLECTED
    vec3 ray = vec3(2.0 * n.z * n.xy, 2.0 * n.z * n.z - 1.0);
    place = ray.xy / (2.0 * sqrt(max(dot(ray.xy, ray.xy) + (ray.z + 1.0) * (ray.z + 1.0), 1e-12))) + 0.5;
#endif
    vec4 texel = texture(picture, vec2(place.x, 1.0 - place.y));
    if (repeats || place == clamp(place, 0.0, 1.0)) // beside a single picture the colour stays
#ifdef OVERLAID
        colour.rgb = mix(colour.rgb, texel.rgb, texel.a);
#else
        colour *= texel;
#endif
#endif
#ifdef LIT
    float diffuse = max(dot(n, light), 0.0);
    colour.rgb *= 0.45 + 0.3 * max(n.z, 0.0) + 0.45 * diffuse;
#ifdef SPECULAR
    if (diffuse > 0.0)
        colour.rgb += shine * pow(max(dot(n, normalize(light + vec3(0.0, 0.0, 1.0))), 0.0), 100.0);
#endif
#endif
    colour = clamp(colour, 0.0, 1.0);
#ifdef TRANSPARENT
    // Layers are averaged, the nearer ones counting more, and cover what is behind them all together.
    float share = colour.a * exp2(3.0 * clamp(vEye.z, -3.0, 3.0));
    result = vec4(colour.rgb * share, colour.a);
    weight = vec4(share, share * vEye.z, 0.0, 0.0);
#elif defined(MIXED)
    vec4 surfaces = texelFetch(weights, ivec2(gl_FragCoord.xy), 0);
    if (cloudPart != 0 && (vEye.z * surfaces.r >= surfaces.g) != (cloudPart == 2))
        discard;
    result = vec4(colour.rgb, 1.0 - pow(1.0 - colour.a, thickness));
#else
    result = vec4(colour.rgb, 1.0);
#endif
}
)";

// A rectangle of the window with a picture, or with the average of all transparent layers.
inline constexpr const char* quadVertex = R"(
uniform vec4 rectangle; // left, bottom, right, top; -1 to 1
uniform float depth;
out vec2 place;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    place = corner;
    gl_Position = vec4(mix(rectangle.xy, rectangle.zw, corner), depth, 1.0);
}
)";

// With LAYERS the alpha of the picture is what the layers let through: 0.25 left means a cover of
// 0.75. The colour is the weighted average, already multiplied by that cover, and a pixel without
// layers gives zero instead of a division by zero. Both textures are read at the pixel's own
// place, so they must have the size of the target. A plain picture is turned over, so that its
// first row lands at the top. SOLID_ONLY discards rather than blends, which keeps thin pixels out
// of the depth buffer too.
inline constexpr const char* quadFragment = R"(
uniform sampler2D picture;
uniform sampler2D weights;
in vec2 place;
out vec4 result;
void main() {
#ifdef LAYERS
    ivec2 pixel = ivec2(gl_FragCoord.xy);
    vec4 sum = texelFetch(picture, pixel, 0);
    float share = texelFetch(weights, pixel, 0).r;
    float cover = 1.0 - sum.a;
    result = vec4(share > 0.0 ? sum.rgb / share * cover : vec3(0.0), cover);
#else
    result = texture(picture, vec2(place.x, 1.0 - place.y));
#ifdef SOLID_ONLY
    if (result.a < 0.5)
        discard;
#endif
#endif
}
)";

} // namespace shaders
