/*
 * Holds the GLSL sources that CRenderer links into two programs. The background pair makes its
 * four corners from gl_VertexID; the scene pair takes the attributes at locations 0 to 3 and
 * lights, tints and outlines the faces in eye space. The renderer finds uniforms by name and
 * attributes by number, so both must change there too when they change here.
 */
#pragma once

// The programs of the renderer. Pictures are drawn upside down, so that their top row is read first.

inline constexpr char kBackgroundVertexShader[] = R"(#version 330 core
uniform vec3 topColor, bottomColor;
out vec3 color;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    color = mix(topColor, bottomColor, corner.y);
    gl_Position = vec4(2 * corner - 1, 0, 1);
})";

inline constexpr char kBackgroundFragmentShader[] = R"(#version 330 core
in vec3 color;
out vec4 result;
void main() { result = vec4(color, 1); })";

// Normals go through the cross products of the matrix's columns, which keeps them at right angles
// to the face under uneven scaling without an inverse. The marks are a signed two-bit number: 3
// arrives as −1, which still has both bits set. Edge distances need separate triangles drawn
// without indices: vertex 4 is corner 1 of its triangle and gets (0, 1, 0).
inline constexpr char kSceneVertexShader[] = R"(#version 330 core
layout(location = 0) in vec3 position;
layout(location = 1) in vec4 normalAndMarks;
layout(location = 2) in vec2 coordinates;
layout(location = 3) in vec3 color;
uniform mat4 toEye, toClip, textureMatrix;
uniform float markStrength;
out vec3 place, normal, vertexColor, edgeDistances;
out vec2 texturePlace;
flat out float tint;
void main() {
    int marks = int(normalAndMarks.w);
    place = (toEye * vec4(position, 1)).xyz;
    mat3 m = mat3(toEye);
    m /= max(length(m[0]), max(length(m[1]), length(m[2])));
    normal = mat3(cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1])) * normalAndMarks.xyz;
    vertexColor = color;
    texturePlace = (textureMatrix * vec4(coordinates, 0, 1)).xy;
    // Each corner tells the distance from its opposite edge; the sign says that it is not drawn.
    edgeDistances = vec3(equal(ivec3(gl_VertexID % 3), ivec3(0, 1, 2))) * ((marks & 1) != 0 ? -1 : 1);
    tint = (marks & 2) != 0 ? markStrength : 0;
    gl_Position = toClip * vec4(place, 1) * vec4(1, -1, 1, 1);
})";

// A vertex normal of zero gives way to the face's own, taken from the derivatives of the place, so
// such faces look flat. For edges, fwidth turns the distances into pixels: with a width of 1 the
// line has full strength on the edge, half of it half a pixel away and none from one pixel on.
// Negative distances become 1e9 and so draw no line. Nearly clear pixels are discarded, so the
// holes of cut-out pictures leave no depth behind.
inline constexpr char kSceneFragmentShader[] = R"(#version 330 core
in vec3 place, normal, vertexColor, edgeDistances;
in vec2 texturePlace;
flat in float tint;
uniform vec4 diffuse;
uniform vec3 specular;
uniform sampler2D picture;
uniform bool hasPicture;
uniform float edgeWidth;
out vec4 result;
const vec3 keyLight = normalize(vec3(-0.45, 0.6, 0.66)), fillLight = normalize(vec3(0.7, -0.1, 0.5));
const vec3 tintColor = vec3(0.25, 0.6, 1);
void main() {
    vec4 base = diffuse * vec4(vertexColor, 1);
    if (hasPicture) base *= texture(picture, texturePlace);
    // Dark colours are lifted, so that the shape of what is black shows too.
    float darkness = 1 - max(base.r, max(base.g, base.b));
    base.rgb += 0.12 * darkness * darkness * darkness;
    // Hatched, so that it shows on what is blue by itself.
    float stripe = step(9, mod(gl_FragCoord.x + gl_FragCoord.y, 12));
    base.rgb = mix(base.rgb, mix(tintColor, vec3(0.7, 0.88, 1), stripe), tint);

    // Both sides of a face are lit.
    vec3 toViewer = normalize(-place), faceNormal = normalize(cross(normalize(dFdx(place)), normalize(dFdy(place))));
    faceNormal = faceforward(faceNormal, place, faceNormal);
    vec3 n = dot(normal, normal) > 0 ? normalize(dot(normal, faceNormal) < 0 ? -normal : normal) : faceNormal;
    float light = 0.38 + 0.06 * n.y + 0.62 * max(dot(n, keyLight), 0) + 0.26 * max(dot(n, fillLight), 0);
    float shine = pow(max(dot(n, normalize(keyLight + toViewer)), 0), 48);
    result = vec4(base.rgb * light + (0.04 + 0.4 * specular) * shine, base.a);

    if (edgeWidth > 0) {
        vec3 pixels = abs(edgeDistances) / max(fwidth(edgeDistances), 1e-9);
        pixels = mix(pixels, vec3(1e9), lessThan(edgeDistances, vec3(0)));
        float line = clamp(0.5 + 0.5 * edgeWidth - min(pixels.x, min(pixels.y, pixels.z)), 0, 1);
        result.rgb = mix(result.rgb, vec3(dot(base.rgb, vec3(0.3, 0.6, 0.1)) < 0.2 ? 0.7 : 0.05), 0.7 * line);
    }
    if (result.a < 0.02) discard;
})";
