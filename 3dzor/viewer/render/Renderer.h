#pragma once

#include "3dzor/viewer/render/DrawScene.h"
#include "3dzor/viewer/render/ViewCamera.h"

#include <QImage>

#include <map>

class CGlContext;

/// One picture to draw.
struct CViewFrame {
    std::shared_ptr<const CDrawScene> scene; ///< may be null
    CViewCamera camera;
    QSize size;
    CRGBColor topColor, bottomColor; ///< of the background
    float edgeWidth = 0;             ///< in pixels, of the edges laid over the faces
    bool isAntialiased = true;
    bool showsMarks = true; ///< on the faces that are left out
};

/// Draws with OpenGL into memory, for windows and without them. The vertices and pictures of a scene are sent to the
/// graphics card once and stay there while the scene lives. One thread at a time may use it.
class CRenderer {
public:
    /// Null without OpenGL.
    static std::unique_ptr<CRenderer> Create();
    ~CRenderer();

    /// A null image when the graphics card can't hold the picture or the scene.
    QImage Draw(const CViewFrame& frame);
    /// Of all vertices and pictures so far.
    size_t GetSentBytes() const { return m_sentBytes; }

private:
    template <class Key> using CNames = std::map<std::weak_ptr<const Key>, unsigned, std::owner_less<>>;
    struct CTarget {
        unsigned frameBuffer = 0, color = 0, depth = 0;
        QSize size;
    };

    explicit CRenderer(std::unique_ptr<CGlContext> context);
    void FreeWhatIsGone();
    void Bind(CTarget& target, QSize size, int samples);
    void Bind(const std::shared_ptr<const CDrawScene>& scene);
    void Bind(const std::shared_ptr<const CDrawTexture>& texture);
    void DrawBackground(const CViewFrame& frame);
    void DrawScene(const CViewFrame& frame);

    std::unique_ptr<CGlContext> m_context;
    unsigned m_sceneProgram = 0, m_backgroundProgram = 0;
    CTarget m_plain, m_sampled;
    CNames<CDrawScene> m_buffers;
    CNames<CDrawTexture> m_textures;
    size_t m_sentBytes = 0;
};
