/*
 * Converts points, sizes, rectangles and colours between the program's types and Qt's, with ToQt
 * for one direction and FromQt for the other.
 */
#pragma once

#include "zortools/foundation/graphics/RGBColor.h"
#include "zortools/foundation/graphics/Rect.h"

#include <QColor>
#include <QRect>

// Geometry and colours between our code and Qt.

class QPainter;
using CDC = QPainter;

inline QPoint ToQt(const CPoint& p) { return {p.x, p.y}; }
inline QSize ToQt(const CSize& s) { return {s.cx, s.cy}; }
// Passes width and height, not the far corner: QRect::right() is left + width - 1, so 1919 for a
// screen 1920 wide that starts at 0.
inline QRect ToQt(const CRect& r) { return {r.left, r.top, r.Width(), r.Height()}; }
inline QColor ToQt(const CRGBColor& c) { return {c.r, c.g, c.b, c.a}; }
inline QColor ToQColor(COLORREF color) { return ToQt(CRGBColor(color)); }

inline CPoint FromQt(const QPoint& p) { return {p.x(), p.y()}; }
inline CSize FromQt(const QSize& s) { return {s.width(), s.height()}; }
inline CRect FromQt(const QRect& r) { return {FromQt(r.topLeft()), FromQt(r.size())}; }
inline CRGBColor FromQt(const QColor& c) { return {c.red(), c.green(), c.blue(), c.alpha()}; }
inline COLORREF ToColorRef(const QColor& color) { return COLORREF(FromQt(color)); }
