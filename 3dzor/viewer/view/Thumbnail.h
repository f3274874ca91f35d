#pragma once

class Bitmap;
class C3DScene;
struct _GlViewSettings;

/// A new picture of the whole scene on white, drawn at twice its size and shrunk; null when none can be drawn. The
/// settings may be null.
Bitmap* RenderThumbnail(C3DScene& scene, int width, int height, const _GlViewSettings* settings);
