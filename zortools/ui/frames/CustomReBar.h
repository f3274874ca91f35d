#pragma once

#include "platform/core/Text.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QSplitter>

enum BandOptions : unsigned {
    BAND_SIZE_OF_CHILD = 0x1, ///< "the height" below is the child's present one, not the bar's
    BAND_MINIMUM_HEIGHT = 0x2,
    BAND_FULL_HEIGHT = 0x4, ///< starts with the height; else closed, where other bands take the room
    BAND_FIXED = 0x8,
    BAND_NO_GRIPPER = 0x10, ///< its upper edge cannot be dragged
};

/// A side pane that stacks windows, each under its caption. A click on a caption gives its band all the room, or passes
/// that on to the next band. Windows stay the bar's children after their band has gone.
class CCustomVReBar : public QWidget {
    Q_OBJECT
public:
    explicit CCustomVReBar(QWidget* parent = nullptr);
    bool Create(QWidget* parent, int width, unsigned id);

    /// Returns the new band's index.
    int AddNewBar(QWidget* child, const CString& caption, unsigned options);
    /// The same, but `GetBarCount` doesn't count it, and later bands come before it.
    void AddFixedSizeBar(QWidget* child, const CString& caption, unsigned options);
    bool RemoveBar(QWidget* child);
    /// −1 when no band holds the window.
    int FindBar(const QWidget* child) const;
    void ChangeName(int band, const CString& caption);
    int GetBarCount() const { return m_barCount; }
    /// Place and number for the window of a new band; returns the number.
    int GetBarCreationInfo(CRect& rect, int& id) const;
    int Width() const { return width(); }

    /// With the caption.
    int GetBandLength(int band) const { return m_bands->sizes().value(band); }
    /// The bands below give or take the difference, or else those above.
    void SetBandLength(int band, int length);
    void MaximizeBand(int band) { SetBandLength(band, QWIDGETSIZE_MAX); }
    void MinimizeBand(int band) { SetBandLength(band, 0); }

    /// No width without bands.
    QSize sizeHint() const override;

protected:
    enum Jump { JUMP_TO_NEXT = -1, JUMP_TO_ITSELF = -2 };
    /// To the next when the band is open and its neighbours are not.
    Jump GetBandToJumpId(int band) const;

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class CBand;
    CBand* GetBand(int band) const;
    void OnCaptionClicked(int band);

    QSplitter* m_bands;
    int m_barCount = 0, m_width = 250;
};

/// Windows side by side in a bar that is as high as the highest asks for.
class CCustomHReBar : public QSplitter {
    Q_OBJECT
public:
    explicit CCustomHReBar(QWidget* parent = nullptr);

    void AddBar(QWidget* child);
    /// Hides the window, which stays the bar's child; false when no band holds it.
    bool RemoveBar(QWidget* child);
};
