#pragma once

#include <memory>

/// An OpenGL 3.3 context that needs neither a window nor a display. What was made in it goes with it.
class CGlContext {
public:
    /// Null where there is no such OpenGL.
    static std::unique_ptr<CGlContext> Create();
    ~CGlContext();
    CGlContext(const CGlContext&) = delete;
    CGlContext& operator=(const CGlContext&) = delete;

    /// OpenGL calls of this thread go to the context while the object lives.
    class CUse {
    public:
        explicit CUse(const CGlContext& context);
        ~CUse();
        CUse(const CUse&) = delete;
        CUse& operator=(const CUse&) = delete;

    private:
        void* m_display;
    };

private:
    CGlContext(void* display, void* context) : m_display(display), m_context(context) {}

    void* m_display;
    void* m_context;
};
