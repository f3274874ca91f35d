#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>
#include <QWidget>

class QTextDocument;

enum ToolTipFlags : unsigned {
    TOOLTIP_WATCH_CONTROLS = 0x2, ///< shows for each of the owner's controls the text that has its number
    TOOLTIP_INSIDE_OWNER = 0x4,
    TOOLTIP_RICH_TEXT = 0x8, ///< allows `SetRTFText`
};

/// `CLR_NONE` stands for the desktop's colour, or for no gradient.
struct CToolTipInfo {
    bool roundedCorners = true;
    COLORREF fillColor = CLR_NONE, gradientColor = CLR_NONE, borderColor = CLR_NONE;
    int gradientAngle = 90; ///< in degrees; 90 runs from top to bottom
    bool drawSeparator = false;
};

/// A tip with a title and a body in markup (see `EnhancedText.h`). Its owner sets the text whenever the pointer comes
/// to something new; the tip appears once the pointer rests, and leaves when it moves on.
class CCustomToolTip : public QWidget {
    Q_OBJECT
public:
    static constexpr unsigned kNoText = ~0u;
    /// May rewrite every text before it is taken.
    using Callback = void (*)(unsigned id, CString& title, CString& body);

    /// The owner, given here or to `Create`, deletes the tip.
    explicit CCustomToolTip(CWnd* owner = nullptr, unsigned flags = 0);
    bool Create(CWnd* owner, unsigned flags);

    /// Nothing happens when `id` is that of the current text; empty texts hide the tip.
    void SetText(unsigned id, CString title, CString body);
    /// The title is what stands before the first <br>.
    void SetText(unsigned id, const CString& text, std::same_as<bool> auto boldTitle) { Split(id, text, boldTitle); }
    /// The numbered text, if there is one.
    void SetText(unsigned textId, bool boldTitle);
    /// Only with `TOOLTIP_RICH_TEXT`.
    void SetRTFText(unsigned id, const CStringA& rtf);
    unsigned GetTextId() const { return m_id; }
    /// Also forgets the text, so that it can come again.
    void Hide();

    void SetDelayTime(int milliseconds) { m_delay = milliseconds; }
    /// Where the text wraps.
    void SetWidth(unsigned pixels) { m_width = static_cast<int>(pixels); }
    void SetBackgroundColor(COLORREF color) { m_params.fillColor = color; }
    /// Null brings the defaults back.
    void SetParams(const CToolTipInfo* params) { m_params = params ? *params : CToolTipInfo(); }
    const CToolTipInfo& GetParams() const { return m_params; }

    static void SetGlobalCallback(Callback callback);
    /// The user's setting for all tips.
    static bool IsTooltipsEnabled();
    static void EnableTooltips(bool enable);

protected:
    virtual CSize GetIconSize() { return {}; }
    /// May change the colours in which text and border follow.
    virtual void OnFillBackground(CDC* dc, const CRect& rect, COLORREF& textColor, COLORREF& borderColor);
    virtual void OnDrawBorder(CDC* dc, const CRect& rect, COLORREF color);
    virtual void OnDrawSeparator(CDC* dc, int x1, int x2, int y);

    /// Hides the tip but keeps its text's number: it stays away until another text was set.
    void RemoveTooltip();
    /// The size of the box.
    CSize GetSize();
    int GetTooltipWidth();

    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* /*event*/) override { RemoveTooltip(); }

private:
    void Split(unsigned id, const CString& text, bool boldTitle);
    void Announce(bool hasContent);
    void WatchControls();
    void FollowPointer();
    bool IsOwnerInFront() const;
    void ShowAt(const QPoint& pointer);
    /// Draws unless the painter is null, and returns the content's size.
    CSize DrawContent(CDC* dc);

    unsigned m_flags = 0, m_id = kNoText;
    CString m_title, m_body;
    QTextDocument* m_richText = nullptr; // shown while title and body are empty
    CToolTipInfo m_params;
    int m_delay = 750, m_width = 300;
    bool m_pending = false;
    QPoint m_restPoint, m_shownAt;
    QElapsedTimer m_resting;
    QTimer m_pointerTimer, m_watchTimer;
    QPointer<QWidget> m_watchedControl;
};
