#pragma once

#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "bitmapzor/viewer/editing/PreviewSchedule.h"
#include "zortools/ui/controls/ZorCoord.h"

#include <QWidget>
#include <optional>

class CBitmapCommand;
class CBitmapDlg;

enum PreviewBitmapFlags : unsigned {
    PREVIEW_WHOLE_IMAGE = 0x1, ///< on a reduced copy, which can neither be zoomed nor moved
};

/// Shows what a command would make of a part of an image, which the user moves and zooms.
class CPreviewBitmapControl : public QWidget {
    Q_OBJECT

public:
    /// With `PREVIEW_WHOLE_IMAGE`, the parameters tell the command the size of the full image.
    static constexpr uint32_t kFullWidthKey = "PWWH"_4cc, kFullHeightKey = "PWHG"_4cc;

    explicit CPreviewBitmapControl(QWidget* parent = nullptr);

    /// Dialog and command are borrowed; the image, which may be null, is shared.
    void Init(CBitmapDlg* dialog, CBitmapCommand* command, const Bitmap* image);
    const Bitmap* GetSource() const { return m_source.Get(); }
    /// Before `Init`.
    void SetFlag(PreviewBitmapFlags flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }

    void EnablePreview(bool on);
    /// Takes the dialog's values.
    void ParametersModified();
    void InvalidatePreview() { m_schedule.Invalidate(); }
    /// The same, and shows the image as it is meanwhile.
    void UpdateBitmap();
    /// Computes if that is due.
    void UpdatePreview() { m_schedule.Update(); }

    CRect GetBitmapRect() const { return {0, 0, width() - 4, height() - 4}; }
    CRect GetZoomInRect() const { return GetIconRect(20); }
    CRect GetZoomOutRect() const { return GetIconRect(-20); }
    QSize minimumSizeHint() const override { return {240, 180}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* /*event*/) override { m_dragPoint.reset(); }

private:
    bool ShowsWholeImage() const { return m_flags & PREVIEW_WHOLE_IMAGE; }
    CRect GetIconRect(int offset) const { return {CPoint(width() - 20, height() / 2 + offset), CSize(16, 16)}; }
    void PlaceSource();
    void Compute();

    unsigned m_flags = 0;
    CBitmapDlg* m_dialog = nullptr;
    CBitmapCommand* m_command = nullptr;
    CRef<const Bitmap> m_source, m_shown; // the latter may be a reduced copy
    NTBitmap m_original, m_result;
    CZorCoord m_coord;
    CPreviewSchedule m_schedule;
    std::optional<CPoint> m_dragPoint;
};
