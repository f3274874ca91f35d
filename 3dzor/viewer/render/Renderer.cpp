/*
 * Draws a view frame into an off-screen target and reads it back as an image. Draw first frees the
 * buffers and textures whose owners are gone, then binds the targets, draws the background and the
 * scene over it, resolves the samples and reads the pixels. Vertices and pictures are sent when
 * they are first bound and found again later by weak keys. All of it shares the state of one
 * OpenGL context, which must be current, so each step sets what an earlier one or the last picture
 * may have changed.
 */
#include "3dzor/viewer/render/Renderer.h"

#include "3dzor/viewer/render/GlContext.h"
#include "3dzor/viewer/render/Shaders.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>

#include <utility>

namespace {

constexpr int kSamples = 4; // which every OpenGL 3.3 has

/// 0 when the driver refuses it.
GLuint MakeProgram(const char* vertexSource, const char* fragmentSource) {
    const GLuint program = glCreateProgram();
    for (const auto& [kind, source] :
         {std::pair{GL_VERTEX_SHADER, vertexSource}, {GL_FRAGMENT_SHADER, fragmentSource}}) {
        const GLuint shader = glCreateShader(kind);
        glShaderSource(shader, 1, &source, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        // Only marks the shader for deletion; it lives on while it is attached to the program.
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    // A shader that didn't compile makes linking fail too, so this one check covers both.
    GLint isLinked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &isLinked);
    return isLinked ? program : 0;
}

void SetMatrix(GLint location, const C4x4TMatrix<float>& matrix) {
    // GL_TRUE transposes: the matrices lie in memory row by row, with the translation in the last
    // column, while OpenGL stores columns.
    glUniformMatrix4fv(location, 1, GL_TRUE, matrix[0]);
}

void SetAttribute(GLuint index, GLint size, GLenum type, bool normalized, size_t offset) {
    glEnableVertexAttribArray(index);
    glVertexAttribPointer(index, size, type, normalized, sizeof(CDrawScene::Vertex), reinterpret_cast<void*>(offset));
}

/// What lets light through is drawn after what lies behind it.
enum Pass { OPAQUE, CUT_OUT, GLASS };

Pass GetPass(const CDrawScene::Material& material) {
    // The material's own alpha is tested first, so one of 0.5 with a cut-out picture is GLASS, not
    // CUT_OUT.
    return material.diffuse[3] < 1 ? GLASS : material.texture && material.texture->hasAlpha ? CUT_OUT : OPAQUE;
}

}

std::unique_ptr<CRenderer> CRenderer::Create() {
    std::unique_ptr<CGlContext> context = CGlContext::Create();
    if (!context) return nullptr;
    std::unique_ptr<CRenderer> renderer(new CRenderer(std::move(context)));
    // The constructor can't report a failure, so a program that the driver refused shows up here
    // as 0.
    return renderer->m_sceneProgram && renderer->m_backgroundProgram ? std::move(renderer) : nullptr;
}

CRenderer::CRenderer(std::unique_ptr<CGlContext> context) : m_context(std::move(context)) {
    const CGlContext::CUse use(*m_context);
    m_sceneProgram = MakeProgram(kSceneVertexShader, kSceneFragmentShader);
    m_backgroundProgram = MakeProgram(kBackgroundVertexShader, kBackgroundFragmentShader);
    // A core context doesn't draw without a bound vertex array. This one stays bound for good, so
    // its name need not be kept.
    GLuint vertexArray;
    glGenVertexArrays(1, &vertexArray);
    glBindVertexArray(vertexArray);
    // Colours mix by the alpha of what is drawn, while the target keeps the alpha it had.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
    for (CTarget* const target : {&m_plain, &m_sampled}) {
        glGenFramebuffers(1, &target->frameBuffer);
        glGenRenderbuffers(1, &target->color);
        glGenRenderbuffers(1, &target->depth);
    }
}

// Stands here because the unique_ptr needs the whole CGlContext to delete it, and the header only
// declares it.
CRenderer::~CRenderer() = default;

QImage CRenderer::Draw(const CViewFrame& frame) {
    QImage image(frame.size, QImage::Format_RGB32);
    if (image.isNull()) return {};
    const CGlContext::CUse use(*m_context);
    const int width = image.width(), height = image.height();
    FreeWhatIsGone();
    // The target bound last is the one drawn into, so the sampled one must come second. The plain
    // one is bound in either case, as the samples are resolved into it and it needs the right
    // size.
    Bind(m_plain, frame.size, 0);
    if (frame.isAntialiased) Bind(m_sampled, frame.size, kSamples);
    glViewport(0, 0, width, height);
    DrawBackground(frame);
    if (frame.scene) DrawScene(frame);
    if (frame.isAntialiased) {
        // Only the drawing side changes, so the blit reads from m_sampled and merges its samples.
        // Then m_plain is bound for reading as well, since glReadPixels can't read a multisampled
        // target.
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_plain.frameBuffer);
        glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
        glBindFramebuffer(GL_FRAMEBUFFER, m_plain.frameBuffer);
    }
    // This format and type give 0xAARRGGBB in each 32-bit word, as Format_RGB32 wants, and with
    // four bytes a pixel the rows have no gaps.
    glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, image.bits());

    // Errors stay recorded until they are read, so the loop empties them all; one left over would
    // spoil the next picture.
    bool hasFailed = false;
    while (glGetError() != GL_NO_ERROR) hasFailed = true;
    if (!hasFailed) return image;
    // If the entries stayed, the next Draw would take them for sent and never fill them. Now it
    // sends the vertices again.
    for (const auto& [scene, name] : std::exchange(m_buffers, {})) glDeleteBuffers(1, &name); // one may be empty
    return {};
}

void CRenderer::FreeWhatIsGone() {
    // Weak keys ordered by owner keep their place in the map after the object has died, so expired
    // entries can still be found. The name is deleted just before its entry goes, which needs the
    // context to be current.
    const auto free = [](auto& names, void (*remove)(GLsizei, const GLuint*)) {
        std::erase_if(names,
                      [&](const auto& entry) { return entry.first.expired() && (remove(1, &entry.second), true); });
    };
    free(m_buffers, glDeleteBuffers);
    free(m_textures, glDeleteTextures);
}

void CRenderer::Bind(CTarget& target, QSize size, int samples) {
    glBindFramebuffer(GL_FRAMEBUFFER, target.frameBuffer);
    // New storage is made only when the size changes; the first time it does, as a default QSize
    // is invalid. The number of samples isn't compared, so a target must be bound with the same
    // one each time.
    if (std::exchange(target.size, size) == size) return;
    const auto attach = [&](GLuint buffer, GLenum format, GLenum attachment) {
        glBindRenderbuffer(GL_RENDERBUFFER, buffer);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, size.width(), size.height());
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer);
    };
    attach(target.color, GL_RGBA8, GL_COLOR_ATTACHMENT0);
    attach(target.depth, GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT);
}

void CRenderer::Bind(const std::shared_ptr<const CDrawScene>& scene) {
    using Vertex = CDrawScene::Vertex;
    const auto [entry, isNew] = m_buffers.try_emplace(scene);
    if (isNew) glGenBuffers(1, &entry->second);
    glBindBuffer(GL_ARRAY_BUFFER, entry->second);
    if (isNew) {
        const size_t bytes = scene->vertices.size() * sizeof(Vertex);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes), scene->vertices.data(), GL_STATIC_DRAW);
        m_sentBytes += bytes;
    }
    SetAttribute(0, 3, GL_FLOAT, false, offsetof(Vertex, position));
    // Not normalized, so that the two bits of marks arrive as a whole number. The normal's length
    // doesn't matter, as the shader normalizes it.
    SetAttribute(1, 4, GL_INT_2_10_10_10_REV, false, offsetof(Vertex, normalAndMarks));
    SetAttribute(2, 2, GL_FLOAT, false, offsetof(Vertex, texture));
    SetAttribute(3, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
}

void CRenderer::Bind(const std::shared_ptr<const CDrawTexture>& texture) {
    const auto [entry, isNew] = m_textures.try_emplace(texture);
    if (isNew) glGenTextures(1, &entry->second);
    glBindTexture(GL_TEXTURE_2D, entry->second);
    if (!isNew) return;
    glTexImage2D(GL_TEXTURE_2D, 0, texture->hasAlpha ? GL_RGBA8 : GL_RGB8, texture->width, texture->height, 0, GL_RGBA,
                 GL_UNSIGNED_BYTE, texture->pixels.data());
    glGenerateMipmap(GL_TEXTURE_2D);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    m_sentBytes += texture->pixels.size() * sizeof(CRGBColor);
}

void CRenderer::DrawBackground(const CViewFrame& frame) {
    glUseProgram(m_backgroundProgram);
    for (const auto& [name, color] : {std::pair{"topColor", frame.topColor}, {"bottomColor", frame.bottomColor}})
        glUniform3f(glGetUniformLocation(m_backgroundProgram, name), color.r / 255.f, color.g / 255.f, color.b / 255.f);
    // The corners come from gl_VertexID alone. Attributes left on by the last scene would still
    // point into its buffer, which may have been deleted by now.
    for (GLuint attribute = 0; attribute < 4; attribute++) glDisableVertexAttribArray(attribute);
    // The strip covers the whole picture, so the colours need no clearing, and without the depth
    // test no depth is written either.
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

void CRenderer::DrawScene(const CViewFrame& frame) {
    const CDrawScene& scene = *frame.scene;
    const auto uniform = [&](const char* name) { return glGetUniformLocation(m_sceneProgram, name); };
    const GLint toEye = uniform("toEye"), diffuse = uniform("diffuse"), specular = uniform("specular"),
                hasPicture = uniform("hasPicture"), textureMatrix = uniform("textureMatrix");
    const C4x4TMatrix<float> view = frame.camera.GetViewMatrix();
    glUseProgram(m_sceneProgram);
    SetMatrix(uniform("toClip"), frame.camera.GetProjection(double(frame.size.width()) / frame.size.height()));
    glUniform1f(uniform("edgeWidth"), frame.edgeWidth);
    glUniform1f(uniform("markStrength"), frame.showsMarks ? 0.55f : 0);
    Bind(frame.scene);
    glEnable(GL_DEPTH_TEST);
    // Must come before the clear, which obeys the mask: the GLASS pass of the last picture left it
    // off.
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);

    for (const Pass pass : {OPAQUE, CUT_OUT, GLASS}) {
        // Blending stays on for GLASS as well, and is turned off again by the next background.
        if (pass == CUT_OUT) glEnable(GL_BLEND);
        // Glass is still hidden by the solid faces in front of it but writes no depth, so a pane
        // drawn early doesn't suppress one behind it that comes later.
        if (pass == GLASS) glDepthMask(GL_FALSE);
        for (const CDrawScene::Batch& batch : scene.batches) {
            const CDrawScene::Material& material = scene.materials[batch.material];
            if (GetPass(material) != pass) continue;
            if (batch.hasColors) // they stand for the material's colour
                glUniform4f(diffuse, 1, 1, 1, material.diffuse[3]);
            else
                glUniform4fv(diffuse, 1, material.diffuse);
            glUniform3fv(specular, 1, material.specular);
            glUniform1i(hasPicture, bool(material.texture));
            SetMatrix(textureMatrix, material.textureMatrix);
            // Without a picture the last texture stays bound, and hasPicture keeps the shader from
            // using it.
            if (material.texture) Bind(material.texture);
            for (const C4x4TMatrix<float>& matrix : scene.placings[batch.placing]) {
                // Vertices are multiplied from the right, so the placing applies first and the
                // view second.
                SetMatrix(toEye, view * matrix);
                glDrawArrays(GL_TRIANGLES, GLint(batch.firstVertex), GLsizei(batch.vertexCount));
            }
        }
    }
}
